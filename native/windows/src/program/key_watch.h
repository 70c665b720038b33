#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace platform {
struct WindowEvent;
}

namespace pvw {

struct App;

// Notices a key that should have typed into the focused text field and did not. Every one is counted, the
// first few are described for the session's log, never with what was typed. Main thread.
class KeyWatch {
 public:
  // What the rider types into.
  struct Field {
    const std::string* text = nullptr;  // null: none; remembered for comparison only
    bool secret = false;                // passwords are not watched
    bool full = false;                  // takes no further character
  };

  // After the key has had its handling. printable: it types a character when pressed alone.
  void keyDown(const platform::WindowEvent& key, const Field& field, bool printable);
  void character() { characterSeen_ = true; }  // before it reaches the field
  void settle(const std::string* field);       // the last key's fate, at the end of a batch of events

  std::vector<pv::Json> takeRecords();
  int dropped() const { return dropped_; }  // in the whole run

 private:
  bool pending_ = false, characterSeen_ = false;
  int key_ = 0, scanCode_ = 0, flags_ = 0;
  Field field_;
  std::size_t lengthBefore_ = 0;
  int dropped_ = 0, described_ = 0;
  std::vector<pv::Json> records_;
};

void watchKey(App& app, const platform::WindowEvent& event);  // a key or a character
void reportDroppedKeys(App& app);                             // once a turn of the loop

}  // namespace pvw
