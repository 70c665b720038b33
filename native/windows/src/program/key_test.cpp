#include "program/key_test.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "home/screens/road_screens.h"
#include "platform/clock.h"
#include "platform/keyboard.h"
#include "platform/keys.h"
#include "program/app.h"
#include "program/leave.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/base/text.h"
#include "pv/base/version.h"
#include "social/screens/social_screens.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr double longestSeconds = 300;

void openRoadName(App& app) {
  if (app.roads.all().empty()) return;
  app.ui.open(Page::Road, app.roads.all().front().id);
  openRenameSheet(app.ui, *app.ui.impl, app.roads.all().front());
}

template <Sheet sheet>
void openForm(App& app) {
  app.ui.openSheet(sheet);
}

void openGroupName(App& app) {
  openNewGroup(app.ui);
}

struct KeyTestField {
  const char* name;
  void (*open)(App& app);
  int tabs;  // from the page's first focus to the field
  bool secret;
};
constexpr KeyTestField keyTestFields[] = {{"signin-email", openForm<Sheet::SignIn>, 0, false},
                                          {"signin-password", openForm<Sheet::SignIn>, 1, true},
                                          {"signup-email", openForm<Sheet::CreateAccount>, 1, false},
                                          {"forgot-email", openForm<Sheet::ResetPassword>, 0, false},
                                          {"create-community-name", openGroupName, 0, false},
                                          {"gpx-rename", openRoadName, 0, false}};

std::vector<int> typingKeys() {
  std::vector<int> keys;
  for (int key = 'A'; key <= 'Z'; ++key) keys.push_back(key);
  for (int key = '0'; key <= '9'; ++key) keys.push_back(key);
  using namespace platform;
  for (const int key : {keySpace, keyGrave, keyMinus, keyPlus, keyLeftBracket, keyRightBracket, keyBackslash,
                        keySemicolon, keyQuote, keyComma, keyPoint, keySlash})
    keys.push_back(key);
  return keys;
}

}  // namespace

bool KeyTest::waited(int frames) {
  return ++frames_ >= frames;
}

void KeyTest::begin() {
  start_ = platform::nowSeconds();
  for (const bool shift : {false, true}) {
    for (const int key : typingKeys()) {
      const platform::TypedCharacter typed = platform::characterOf(key, shift);
      if (typed.character < ' ' || typed.dead) continue;
      cases_.push_back({key, shift, ""});
      pv::appendUtf8(cases_.back().expected, typed.character);
    }
  }
  const std::string layout = platform::keyboardLayoutId();
  document_.set("layout", layout).set("cases", cases_.size());
  if (layout != "00000409")
    document_.set(
        "note", "the keyboard layout is not US English: the expected characters come from the active layout");
  say(pv::formatString("key test: %zu keys per field, layout %s", cases_.size(), layout.c_str()));
}

void KeyTest::step(App& app) {
  if (start_ == 0) begin();
  if (finished_) return;
  if (cases_.empty() || platform::nowSeconds() - start_ > longestSeconds) {
    document_.set("error", cases_.empty() ? "the keyboard layout types nothing" : "timed out after 300 s");
    status_ = 2;
    finished_ = true;
    return requestQuit(app);
  }
  const KeyTestField& field = keyTestFields[field_];
  constexpr int framesToSettle = 4;
  switch (stage_) {
    case Stage::open:
      app.ui.closeSheets();
      app.ui.showPage(Page::Home);
      field.open(app);
      stage_ = Stage::focus;
      frames_ = 0;
      return;
    case Stage::focus:
      if (!waited(framesToSettle)) return;
      for (int i = 0; i < field.tabs; ++i) app.ui.key(platform::keyTab, false, false, false);
      stage_ = Stage::check;
      frames_ = 0;
      return;
    case Stage::check:
      if (waited(framesToSettle)) check(app);
      return;
    case Stage::type:
      return type(app);
    case Stage::observe:
      return observe(app);
  }
}

void KeyTest::check(App& app) {
  bool secret = false;
  std::string* text = app.ui.editTarget(&secret);
  if (text && secret == keyTestFields[field_].secret) {
    text->clear();
    key_ = 0;
    stage_ = Stage::type;
    return;
  }
  fieldDone(text ? "the focused field is not the one expected" : "no text field holds the keyboard");
  nextField(app);
}

void KeyTest::type(App& app) {
  constexpr std::size_t almostFull = 60;  // bytes; some fields take fewer characters than there are keys
  std::string* text = app.ui.editTarget();
  if (!text) {
    fieldDone("the field lost the keyboard while typing");
    return nextField(app);
  }
  if (text->size() >= almostFull) text->clear();
  lengthBefore_ = text->size();
  const KeyCase& next = cases_[key_];
  if (method_ == Method::queue) {
    platform::queueKey(next.key, next.shift);
  } else {
    const platform::NativeWindow window = app.window->native();
    if (!app.window->inFront()) platform::takeKeyboardFocus(window);
    (platform::typeKey(window, next.key, next.shift) ? callsTaken_ : callsRefused_)++;
  }
  stage_ = Stage::observe;
  frames_ = 0;
}

void KeyTest::observe(App& app) {
  const std::string* text = app.ui.editTarget();
  const bool arrived = text && text->size() > lengthBefore_;
  if (!arrived && !waited(method_ == Method::keyboard ? 20 : 6)) return;
  judge(arrived ? text->substr(lengthBefore_) : "");

  constexpr std::size_t enoughToKnow = 2;  // when three keys got nowhere, none will
  if (method_ == Method::keyboard && field_ == 0 && key_ == enoughToKnow && arrived_ == 0) {
    keyboardReaches_ = false;
    missing_ = pv::Json::array();
    key_ = cases_.size() - 1;
  }
  stage_ = Stage::type;
  if (++key_ < cases_.size()) return;
  if (field_ == 0) takePicture(app);
  fieldDone();
  nextField(app);
}

void KeyTest::takePicture(App& app) const {
  const std::string& result = app.options.keyTestPath;
  const std::string path = result.substr(0, result.rfind('.')) + "-" + methodName() + ".png";
  const platform::gpu::Texture& shown = app.graphics.device.surface.backBuffer();
  std::vector<std::uint8_t> rgba;
  pv::makeParentDirs(path);
  if (!app.graphics.readBack(shown, rgba) ||
      !pv::writePng(path, static_cast<int>(shown->width), static_cast<int>(shown->height), rgba.data()))
    say("note: no picture " + path);
}

void KeyTest::judge(const std::string& arrived) {
  const KeyCase& typed = cases_[key_];
  const bool secret = keyTestFields[field_].secret;
  pv::Json record = pv::Json::object().set("vk", typed.key).set("scan", platform::scanCodeOf(typed.key));
  record.set("shift", typed.shift);
  if (!secret) record.set("want", typed.expected);
  wanted_ += typed.expected;
  typed_ += arrived;
  if (arrived.empty()) {
    missing_.push(record);
    return;
  }
  ++arrived_;
  if (arrived == typed.expected) return;
  if (!secret) record.set("got", arrived);
  wrong_.push(record);
}

void KeyTest::fieldDone(const char* error) {
  const KeyTestField& field = keyTestFields[field_];
  const bool lost = missing_.size() + wrong_.size() > 0;
  pv::Json record = pv::Json::object().set("arrived", arrived_).set("expected", cases_.size());
  record.set("missing", missing_).set("wrong", wrong_);
  if (!field.secret) record.set("typed", typed_).set("wanted", wanted_);
  if (*error) {
    record.set("error", error);
    status_ = 2;
  }
  if (unreachable())
    record.set(
        "skipped",
        "SendInput reached no window (no interactive desktop, or the window is not in the foreground)");
  else if (lost)
    status_ = std::max(status_, 1);
  fields_.set(field.name, record);
  say(pv::formatString("key test %-9s %-22s %3d / %3zu%s%s", methodName(), field.name, arrived_,
                       cases_.size(), lost ? "  MISSING/WRONG " : "", error));
  missing_ = pv::Json::array();
  wrong_ = pv::Json::array();
  typed_.clear();
  wanted_.clear();
  arrived_ = 0;
}

void KeyTest::nextField(App& app) {
  stage_ = Stage::open;
  if (++field_ == std::size(keyTestFields) || unreachable()) methodDone(app);
}

void KeyTest::methodDone(App& app) {
  pv::Json record = pv::Json::object().set("available", !unreachable()).set("fields", fields_);
  if (method_ == Method::keyboard) {
    record.set("sendInputCalls", pv::Json::object().set("ok", callsTaken_).set("failed", callsRefused_));
    record.set("foreground", app.window->inFront());
  }
  methods_.set(methodName(), record);
  fields_ = pv::Json::object();
  field_ = 0;
  if (std::exchange(method_, Method::queue) == Method::keyboard) return;
  finished_ = true;
  app.ui.closeSheets();
  app.ui.showPage(Page::Home);
  requestQuit(app);
}

int KeyTest::finish(const App& app, int result) {
  if (!finished_) {
    document_.set("error", "the test did not finish (the window closed or the start screen never came)");
    status_ = 2;
  }
  if (result == 0 && !app.errors.empty()) result = 1;
  const double seconds = start_ > 0 ? platform::nowSeconds() - start_ : 0;
  document_.set("format", "pelvantir-key-test/1").set("version", pv::appVersion);
  document_.set("seconds", std::round(seconds * 10) / 10)
      .set("methods", methods_)
      .set("keyDropped", dropped_);
  pv::Json errors = pv::Json::array();
  for (const std::string& text : app.errors.all()) errors.push(text);
  document_.set("appErrors", errors).set("keyDroppedSeen", app.keyWatch.dropped());
  document_.set("ok", result == 0 && status_ == 0);
  const std::string& path = app.options.keyTestPath;
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, document_.dump(2))) status_ = 2;
  say(status_ == 0 ? "key test passed: " + path : "key test FAILED (see " + path + ")");
  return status_ != 0 ? status_ : result;
}

}  // namespace pvw
