#pragma once
#include <string>
#include <vector>

namespace pvw {

class SocialHub;

// What riders have deleted on this PC and the service may still show to others. It waits in a small file
// until the rider whose it was is signed in and the service has answered. Main thread.
class Withdrawals {
 public:
  void read(const std::string& folder);  // "": nothing is kept, as in captures
  // owner: the account's id; "" when nobody noted it: then whoever was signed in last.
  void add(const std::string& shareId, const std::string& owner);
  void step(SocialHub& hub);  // once a frame

 private:
  struct Share {
    std::string id, owner;
  };
  void takeAnswer(SocialHub& hub, const std::string& shareId, int status);
  void write() const;

  std::string file_;
  std::string lastRider_;
  std::vector<Share> shares_;
  bool signedIn_ = false, asking_ = false;
  double askedAt_ = 0;  // seconds
  int lost_ = 0;        // tries in a row without success
};

}  // namespace pvw
