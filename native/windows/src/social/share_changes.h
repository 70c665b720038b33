#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "toolbox/due.h"

namespace pvw {

class SocialClient;
class SocialHub;
class YourRoads;

// What riders have deleted or changed on this PC and the service may still show to others as it was. It waits in a small
// file until the rider whose it is is signed in and the service has taken or refused it. Main thread.
class ShareChanges {
 public:
  explicit ShareChanges(YourRoads& roads) : roads_(roads) {}  // told what isn't withdrawn yet
  void read(const std::string& folder);                      // "": nothing is kept, as in captures
  // owner: the account's id; "" when nobody noted it: then whoever was signed in last.
  void withdrawn(const std::string& shareId, const std::string& owner);
  void changed(const std::string& id);  // of a road, workout or plan here, which may never have been shared
  void step(SocialHub& hub);            // once a frame

 private:
  struct Share {
    std::string id, owner;
    int change = 0;  // its number: it may be changed again while the service is told. 0: it is withdrawn
    bool operator==(const Share&) const = default;
  };
  struct Request {
    Share share;
    std::string path;
    pv::Json creation;  // as it is now
  };
  struct Answer {
    Share share;
    Reply reply;
  };
  static Request requestFor(const SocialHub& hub, const Share& share);
  static Reply send(SocialClient& client, const std::string& session, const Request& request);
  void takeAnswers(SocialHub& hub, const std::vector<Answer>& answers, const TurnEnd& end);
  void tellRoads() const;
  void write() const;

  YourRoads& roads_;
  std::string file_;
  std::string rider_, lastRider_;  // who is signed in, and who was last
  std::vector<Share> shares_;
  int changes_ = 0;
  Due due_{ridesPause};
};

}  // namespace pvw
