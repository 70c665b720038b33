#pragma once
#include <string>
#include <vector>

#include "toolbox/due.h"

namespace pvw {

class SocialHub;
class YourRoads;

// What riders have deleted on this PC and the service may still show to others. It waits in a small file
// until the rider whose it was is signed in and the service has taken or refused it. Main thread.
class Withdrawals {
 public:
  explicit Withdrawals(YourRoads& roads) : roads_(roads) {}  // told what isn't withdrawn yet
  void read(const std::string& folder);                      // "": nothing is kept, as in captures
  // owner: the account's id; "" when nobody noted it: then whoever was signed in last.
  void add(const std::string& shareId, const std::string& owner);
  void step(SocialHub& hub);  // once a frame

 private:
  struct Share {
    std::string id, owner;
  };
  struct Answer {
    std::string id;
    Reply reply;
  };
  void takeAnswers(SocialHub& hub, const std::vector<Answer>& answers, const TurnEnd& end);
  void tellRoads() const;
  void write() const;

  YourRoads& roads_;
  std::string file_;
  std::string rider_, lastRider_;  // who is signed in, and who was last
  std::vector<Share> shares_;
  Due due_{ridesPause};
};

}  // namespace pvw
