#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas.h"
#include "platform/text.h"
#include "ui/kit/route_drawing.h"
#include "ui/notices.h"
#include "ui/palette.h"
#include "ui/registry.h"
#include "ui/text_cache.h"

// What screens draw with. A widget draws itself and answers in the same call what the rider did to it.
//
// Places and sizes are pixels of the window; a screen writes them as multiples of scale, which is 1 in a
// window of 1560 x 1080. Ready pieces made of these widgets are in ui/kit: look there first.
namespace pvw {

using UiRect = platform::Rect;
using platform::Point;
using platform::TextStyle;

// The left and the top edge belong to the rectangle.
inline bool contains(const UiRect& rect, float x, float y) {
  return x >= rect.x && x < rect.x + rect.w && y >= rect.y && y < rect.y + rect.h;
}
// Larger on every side by as much.
inline UiRect grown(const UiRect& rect, float by) {
  return {rect.x - by, rect.y - by, rect.w + 2 * by, rect.h + 2 * by};
}

enum class Align { Left, Centre, Right };
enum class ButtonStyle {
  Primary,  // the one thing to do here
  Secondary,
  Quiet,  // over the world and in bars
  Row,    // a settings row: label at the left, detail at the right
  Card,
};

struct ButtonOptions {
  std::string_view detail = {};  // of a Row
  bool focusable = true;         // reached by Tab and the arrows
  bool enabled = true;           // a disabled one keeps its place in the order of Tab
  // Enter was pressed in the text field that it is for: the same as a click. When set at all, the field keeps
  // the keyboard also after a click: the answer may be a refusal.
  std::optional<bool> entered = {};
  bool cycles = false;  // its label is the value that each click changes, however fast they come
  bool once = false;    // a double click does it once: the next row comes below it, or it makes something
};

struct TextFieldOptions {
  bool masked = false;  // a password
  int limit = 200;      // bytes
  int characters = 0;   // a second limit; 0 for none
};

// What pointer and keys did to a widget in this frame.
struct Interaction {
  bool hovered = false;
  bool focused = false;
  bool pressed = false;  // the button is down on it
  bool clicked = false;
  bool highlighted = false;  // focused, or hovered when it cannot be focused
};

enum class SliderResult { None, Changed, Released };

// The place of a list that scrolls. One for each list, kept by its screen.
struct ScrollState {
  float position = 0;  // as drawn
  float target = 0;    // where it goes
  bool jump = false;   // go there at once
  int lastFocus = -1;  // the list follows the focus only when that moves
};

struct Ui::Impl {
  Impl(Ui& owner, std::unique_ptr<platform::Canvas> canvas, const Registry& registry);
  ~Impl();

  Ui& ui;
  std::unique_ptr<platform::Canvas> canvas;
  const Registry& registry;

  float width = 0, height = 0;  // of the window
  float scale = 1;
  double time = 0;  // seconds; starts anew with every typed character, so that the caret is seen

  // --- widgets ---

  bool button(std::string_view label, const UiRect& rect, ButtonStyle style,
              const ButtonOptions& options = {});
  // A focusable card for lists; the caller draws its content on top.
  bool listRow(const UiRect& rect, float radius);
  // Edits the text in place: it must stay where it is for as long as the field is shown. The caption stands
  // above the box. True when Enter was pressed in it: for the button that the text is for (ButtonOptions::entered).
  // When no button takes it, the typing ends.
  bool textField(std::string_view caption, std::string* value, const UiRect& box,
                 const TextFieldOptions& options = {});
  // The id is the screen's own, one for each slider; controlId in ui/kit/texts.h makes one from a text.
  SliderResult slider(int id, double* value, double min, double max, const UiRect& track);
  void spinner(float x, float y, float radius, Colour colour);
  // Scrim and panel of a sheet, at most as large as the window allows. Answers the panel.
  UiRect sheet(float wantedWidth, float wantedHeight);

  // The rule for everything that can be clicked, for widgets that draw themselves. The focus follows the
  // pointer; from a text field that the rider types into only a press takes it, unless that leaves it there.
  enum class Keyboard { taken, left };
  Interaction interact(const UiRect& rect, bool focusable, bool enabled = true,
                       Keyboard press = Keyboard::taken);
  // A focusable widget out of sight that isn't drawn: it keeps its place in the order of Tab, and its list
  // follows when the focus comes there.
  void skipFocus(const UiRect& rect);
  bool clicked(const UiRect& rect);  // a click on it ended in this frame; takes no focus
  bool hovers(const UiRect& rect) const;

  // --- texts ---

  // Laid out once and kept; valid until the frame's end.
  const TextEntry& text(std::string_view text, const TextStyle& style);
  void drawText(const TextEntry& entry, float x, float y, Colour colour, Align align = Align::Left);
  // One line whose capitals stand in the middle between above and below: for buttons, rows and pills.
  void drawMiddle(const TextEntry& entry, float x, float middleY, Colour colour, Align align = Align::Left);
  // One line with its top at y, or with its baseline there. Both answer the text's width.
  float label(std::string_view text, float x, float y, const TextStyle& style, Colour colour,
              Align align = Align::Left);
  float baselineLabel(std::string_view text, float x, float baselineY, const TextStyle& style, Colour colour,
                      Align align = Align::Left);
  // A small heading in capitals, on a baseline.
  float sectionLabel(std::string_view text, float x, float baselineY, Colour colour,
                     Align align = Align::Left);
  // Wrapped; answers its height.
  float paragraph(std::string_view text, float x, float y, float maxWidth, float size, Colour colour);
  // A word in a tinted pill 24 units high.
  float badge(std::string_view text, float x, float y, Colour colour);

  // --- shapes ---

  void fillRoundRect(const UiRect& rect, float radius, Colour colour);
  void strokeInside(const UiRect& rect, float radius, Colour colour, float strokeWidth);
  void circle(float x, float y, float radius, Colour colour);
  void polyline(std::span<const Point> points, Colour colour, float lineWidth);
  void fillUnderLine(std::span<const Point> points, float baselineY, Colour colour);
  // The panel colour, fading from the edge with the larger alpha to the other.
  void shade(const UiRect& rect, float topAlpha, float bottomAlpha);
  // Fills the rectangle with the middle of the picture. False when there is no such picture.
  bool image(std::int32_t index, const UiRect& rect, float radius, float opacity = 1);
  void sampleBanner();  // over captures that show made-up data

  // --- routes (route_drawing.h) ---

  enum class MapShows { Nearby, Whole };
  void miniMap(RouteShapeCache& cache, const std::vector<Point>* points, double progress, const UiRect& rect,
               MapShows shows = MapShows::Nearby);
  // progress below 0: none. Sweep lets a highlight run along the route.
  enum class Sweep { No, Yes };
  void routeOutline(RouteShapeCache& cache, const std::vector<Point>* points, const UiRect& rect,
                    double progress, Sweep sweep = Sweep::No);

  // --- a screen's own state: any record, made on first use and kept with the interface ---

  template <typename State>
  State& state() {
    static const char key = 0;
    std::shared_ptr<void>& kept = stateFor(&key);
    if (!kept) kept = std::make_shared<State>();
    return *static_cast<State*>(kept.get());
  }

  // --- input, as widgets read it ---

  float pointerX = -1, pointerY = -1, pressX = -1, pressY = -1;
  float wheelNotches = 0;
  bool pointerInside = false, pointerDown = false;
  bool pointerPressed = false, pointerReleased = false, pointerMoved = false;  // since the last frame
  // What took the press: what moves below a held button is not clicked by its release. By the order of drawing,
  // as long as there is as much to click.
  std::vector<int> held;
  int nextClickable = 0, heldAmong = 0;
  double idleTime = 0;
  double touchedAt = 0;  // the last press, release or key, on the clock of platform/clock.h

  // The second press of a double click, or of Enter pressed twice, is for the button that took the first one, never for
  // what has taken its place: nobody has read that. Buttons go by their labels; cycles and once are for the exceptions.
  bool takesPress();  // notes one; false when it is a second one, and what the first one hit has gone
  bool isFor(std::string_view label);
  // What was pressed has gone, or stands elsewhere: neither press is for what lies there now.
  void forgetPress();
  bool doubled = false;  // the last press was a second one
  double sincePress = 1;
  float lastPressX = 0, lastPressY = 0;
  bool hitGone = false;            // since the first press
  std::optional<std::string> hit;  // the label of what that was for

  bool interactive = false;  // the layer being drawn takes input
  // Widgets take focus numbers in drawing order, from 0 in the page and again in the sheet.
  std::int32_t focusId = 0, nextId = 0, lastIdCount = 0;
  bool activate = false;              // Enter or Space: the focused widget acts
  bool focusVisible = true;           // the ring is shown
  bool keyboardNav = false;           // the focus was last moved by keys
  std::optional<UiRect> hitArea;      // inside a list's clip: hits count only there
  std::optional<UiRect> focusedArea;  // where the focused widget was drawn in this frame
  void moveFocus(int delta);
  void resetFocus();  // to the first widget of what has just come

  // What the sheet on top has asked and waits for, a literal; "": nothing. It lives as long as its dialog: whatever
  // opens, closes or covers one forgets it, or a later click would answer a question that nobody remembers.
  std::string_view asked;

  // --- the page's scroll, and what pages remember ---

  float scroll = 0, scrollTarget = 0;
  float foot = 0;  // what the page has drawn over its lower edge, in this frame: notices stand above it
  bool scrollJump = true;   // the page's next draw goes straight to the target and clears this
  bool sliderDrag = false;  // a drag of the page holds the pointer
  std::vector<const PageRecord*>
      tabs;  // of the top bar, in their order; without those that have nothing to show

  // --- text editing (text_field.cpp) ---

  std::string* editTarget = nullptr;  // had the keyboard in the last frame, and still has
  std::string* editDrawn = nullptr;
  UiRect editArea;
  TextFieldOptions editOptions;
  std::size_t caret = 0, anchor = 0;  // bytes; the selection lies between them
  bool selecting = false;
  float editScroll = 0;
  std::string* editScrollOwner = nullptr;
  char16_t pendingHighSurrogate = 0;
  std::vector<std::int32_t> fieldIds, fieldIdsDrawn;
  bool enter = false;                        // pressed in the field with the focus
  const std::string* typingEnded = nullptr;  // the focused field's text, after an Enter that no button took
  void insertText(std::string_view utf8);
  bool editKey(const KeyPress& press);
  // Tests put their own in place of the desktop's.
  std::string (*readClipboard)();
  void (*writeClipboard)(const std::string& text);

  // --- the frame's own ---

  Notices notices;
  Outcomes outcomes;

  TextCache texts;
  std::uint32_t frameNumber = 0;
  std::int32_t sliderHeld = -1;
  bool sliderHeldDrawn = false;
  platform::Gradient accentGradient, accentSheen, shadeGradient;
  platform::Path riderArrow;
  struct Picture {
    int number = -1;  // the canvas's
    std::int32_t width = 0, height = 0;
  };
  std::vector<Picture> images;
  std::string readClipboardLine() const;
  std::string readClipboardFlat() const;

 private:
  std::shared_ptr<void>& stateFor(const void* key);
  std::vector<std::pair<const void*, std::shared_ptr<void>>> states_;
};

}  // namespace pvw
