#pragma once
#include <set>
#include <stop_token>
#include <string>

namespace pvw {

// Who fetches what now, in the whole process: the pages, the world that loads and the next stage may want the
// same file at the same time, and would write into one partial file. Holding one of these is the right to it.
class PartialFileUse {
 public:
  // Waits while another thread holds the file; a stop ends the wait without the right.
  PartialFileUse(std::string partialPath, std::stop_token stop);
  ~PartialFileUse();
  PartialFileUse(const PartialFileUse&) = delete;

  bool held() const { return held_; }
  bool waited() const { return waited_; }  // so another thread may just have fetched it

 private:
  std::string path_;
  bool held_ = false, waited_ = false;
};

// The names of the partial files in use: a sweep of the cache leaves them alone.
std::set<std::string> partialKeysInUse();

}  // namespace pvw
