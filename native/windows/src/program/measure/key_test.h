#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

struct App;

// Types every key of the layout into the program's text fields, as a keyboard does and as the system reports
// keys, and writes down what did not arrive. One step a frame, while the start page is shown. Main thread.
class KeyTest {
 public:
  void step(App& app);
  // Writes the result. result: the run's own exit code; answers the process's.
  int finish(const App& app, int result);
  void noteDropped(const pv::Json& record) { dropped_.push(record); }  // of the watch

 private:
  struct KeyCase {
    int key = 0;
    bool shift = false;
    std::string expected;
  };
  enum class Method { keyboard, queue };
  enum class Stage { open, focus, check, type, observe };

  void begin();
  void check(App& app);
  void type(App& app);
  void observe(App& app);
  void judge(const std::string& arrived);
  void takePicture(App& app) const;  // of the window, beside the result
  void fieldDone(const char* error = "");
  void nextField(App& app);
  void methodDone(App& app);
  bool waited(int frames);
  const char* methodName() const { return method_ == Method::keyboard ? "sendinput" : "post"; }
  bool unreachable() const { return method_ == Method::keyboard && !keyboardReaches_; }

  std::vector<KeyCase> cases_;  // empty: not begun
  double start_ = 0;            // seconds
  bool finished_ = false;
  int status_ = 0;  // 1: keys are missing or wrong; 2: a field or the run failed

  Method method_ = Method::keyboard;
  std::size_t field_ = 0, key_ = 0;
  Stage stage_ = Stage::open;
  int frames_ = 0;  // in this stage
  std::size_t lengthBefore_ = 0;
  bool keyboardReaches_ = true;
  int callsTaken_ = 0, callsRefused_ = 0;

  // of the field
  int arrived_ = 0;
  std::string typed_, wanted_;
  pv::Json missing_ = pv::Json::array(), wrong_ = pv::Json::array();

  pv::Json document_ = pv::Json::object(), methods_ = pv::Json::object(), fields_ = pv::Json::object();
  pv::Json dropped_ = pv::Json::array();
};

}  // namespace pvw
