#pragma once
#include <string>

namespace pvw {

struct Options;

// Where the rider streams to and how, kept in two files: the key lies sealed in one of its own. What the
// command line gives holds for this run. Main thread.
class StreamSettings {
 public:
  StreamSettings();

  // rider: his account's id. Nobody's ride goes to another one's channel; "": what is kept goes to the next who signs in.
  void load(const std::string& folder, const Options& options, const std::string& rider = {});

  const std::string& key() const {
    return givenKey_.empty() ? savedKey_ : givenKey_;
  }  // "" when there is none
  const std::string& server() const { return givenServer_.empty() ? savedServer_ : givenServer_; }
  bool fullHd() const { return fullHd_; }
  bool autoStart() const { return autoStart_; }

  // An empty text keeps what is there. False with a text for the rider, and then nothing has changed.
  [[nodiscard]] bool save(const std::string& key, const std::string& server, std::string& error);
  [[nodiscard]] bool clearKey();
  void setFullHd(bool on);
  void setAutoStart(bool on);

 private:
  void read();
  bool write() const;
  std::string file(const std::string& name) const;

  std::string folder_;  // empty: nothing is kept
  std::string rider_;
  std::string savedKey_, givenKey_;
  std::string savedServer_, givenServer_;
  bool savedFullHd_ = false, savedAutoStart_ = false;  // as in the file
  bool fullHd_ = false, autoStart_ = false;
};

}  // namespace pvw
