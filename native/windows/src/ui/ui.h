#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas.h"
#include "ui/outcomes.h"

namespace pvw {

// Listed in ui_numbers.h, for the sources that name one: a new one builds only these.
enum class Page : std::int32_t;
enum class Sheet : std::int32_t;
enum class Action : std::int32_t;

struct UiFrame;
struct Registry;
const Registry& allScreens();

// What a screen asks the application to do. May hold a password: never print or log one whole.
struct UiAction {
  Action kind = {};
  std::string id = {};    // of what was clicked: the list may have changed since it was drawn
  std::string text = {};  // for many kinds a command word: "open", "save"
  std::string text2 = {};
  std::string text3 = {};
  std::int32_t index = -1;
  double value = 0;
  RequestNumber request = 0;  // given when it is posted
};
void wipe(std::vector<UiAction>& actions);  // overwrites the texts, then empties the list

// Where the rider is on a page, or was when he left it.
struct Place {
  std::string id = {};  // what it is about: a world, a road; of the start page the chosen card
  float scroll = 0;
  std::int32_t focus = 0;
  Page from = {};  // the page on which it was opened
};

// The interface: pages and the sheets above them, drawn anew every frame. It never changes the application's
// state, but queues actions. Main thread only.
//
// A frame of the application: input calls, then frame(), then takeActions(). Screens get this object, its Impl
// (ui_impl.h: widgets and drawing) and the UiFrame, and are listed in the registry (registry.h).
class Ui {
 public:
  struct Impl;

  // Without a canvas it makes the one on the GPU. Tests hand in a recording one, and screens of their own.
  explicit Ui(std::unique_ptr<platform::Canvas> canvas = nullptr, const Registry& screens = allScreens());
  ~Ui();
  Ui(const Ui&) = delete;
  Ui& operator=(const Ui&) = delete;

  // --- for the application ---

  // False on failure; error then says why, and the program goes on without the interface. Frames are recorded into
  // the commands, behind what is there.
  [[nodiscard]] bool createDevice(const platform::gpu::Device& device, platform::gpu::Commands& commands);
  [[nodiscard]] bool bindTarget(const platform::gpu::Texture& target, int width, int height);
  void releaseTarget();

  enum class Background { Keep, Clear };  // Keep: the world was drawn underneath
  void frame(UiFrame& frame, double dt, Background background);
  std::vector<UiAction> takeActions();

  void pointerMove(float x, float y);
  void pointerButton(bool down, float x, float y);  // the left one
  void pointerLeave();
  void wheel(float notches);          // positive away from the rider
  void character(char16_t codeUnit);  // after its key
  // False: not for the interface, the application may use it. Keys are those of platform/keys.h.
  bool key(int key, bool repeat, bool shift, bool control);

  bool cursorHidden() const;
  // From the press until a frame has seen what came of it: meanwhile the screen must stay as the rider saw it, or the
  // click is for what has moved below the pointer.
  bool clicking() const;

  // RGBA, premultiplied. The number goes into view records; -1 when the picture cannot be made.
  std::int32_t addBitmap(const std::uint8_t* rgba, int width, int height);
  std::int32_t addBitmap(const platform::gpu::Texture& texture);  // alpha is ignored
  std::int32_t replaceBitmap(std::int32_t index, const std::uint8_t* rgba, int width, int height);

  std::size_t textCacheSize() const;
  std::string* editTarget(bool* masked = nullptr) const;  // what the rider types into, null when nothing
  const platform::Rect* typingPlace() const;              // where that stands

  // For what no screen waits for: a line of its own, after those that are there already. Over a sheet it would hide
  // what the rider reads there: only what can't wait for its end is told there too.
  enum class Told { WhereItFits, OverSheetsToo };
  void tell(std::string text, Told where = Told::WhereItFits);

  // --- navigation, for screens too. A screen returns at once after a call of these ---

  bool hasPage(Page number) const;  // somebody has registered it; else leave out what leads there
  bool hasSheet(Sheet number) const;
  Sheet topSheet() const { return sheets.empty() ? Sheet() : sheets.back(); }

  void showPage(Page number);
  void goHome() { showPage({}); }
  void open(Page number, std::string_view id = {});  // with what it is about

  // What the page does when the first comes and the last has gone stands in its record.
  void openSheet(Sheet number);
  void closeSheets();             // all of them
  void popSheet();                // the top one
  void stackSheet(Sheet number);  // on top, whatever the page
  void leaveSheet();              // by the way out that belongs to the top sheet: Esc and "Cancel" call it
  void leavePage();               // to where the page belongs: Esc and "Back" call it

  // Whether what the rider didn't ask for here may take the page or open a sheet. Not over a sheet, on a page with
  // work in it, or on one with keys of its own.
  bool mayInterrupt() const;

  // --- actions ---

  // post(Action::Pause), post(Action::Camera, 2), post({.kind = Action::Pace, .text = "open", .index = 4})
  void post(UiAction action);
  void post(Action kind, std::int32_t index = -1, double value = 0);
  // The same for a screen that waits for what becomes of it: it keeps the number, and the rider's work until
  // then.
  [[nodiscard]] RequestNumber ask(UiAction action);
  const Outcome& answerTo(RequestNumber request);  // valid until the frame's end

  // For whoever ends the work, once. A text that no screen asks for is told as a notice.
  void answer(RequestNumber request, Outcome outcome);
  void done(RequestNumber request, std::string text = {}, std::string made = {});
  void refuse(RequestNumber request, std::string reason);

  // --- state that the application reads and sets ---

  bool hudHidden = false;    // the rider wants a 3D view alone: neither figures nor notices over it
  bool showReadout = false;  // the line about graphics over it
  std::string error;         // the first failure of the canvas; empty while all is well
  std::string fontName;
  double drawMs = 0;  // of the last frame

  Page page = {};             // Home
  std::vector<Sheet> sheets;  // the last one is on top
  std::vector<UiAction> actions;

  Place& at(Page number) { return places_[number]; }
  const std::string& about(Page number) const;

  const std::unique_ptr<Impl> impl;

 private:
  std::map<Page, Place> places_;
};

}  // namespace pvw
