#pragma once
#include <vector>

#include "ui/ui.h"

// Which function draws which page or sheet.
//
// To add screens: write them in the screens/ of their subject, describe them in one function there
//
//   ScreenFamily roadScreens() {
//     return {.pages = {{.number = Page::Road, .draw = drawRoad}},
//             .sheets = {{.number = Sheet::DeleteRoad, .draw = drawDeleteRoad}}};
//   }
//
// and add the line FAMILY(roadScreens) to program/families.inc. A sheet that nobody describes is not opened.
namespace pvw {

struct KeyPress {
  int key = 0;  // platform/keys.h
  bool repeat = false, shift = false, control = false;
};

using DrawScreen = void (*)(Ui& ui, Ui::Impl& impl, UiFrame& frame);
// True when the frame holds what the screen draws.
using ScreenCondition = bool (*)(const UiFrame& frame);
// A screen's own keys, asked before the general ones while it is on top and no text field wants the key. True
// when the key is used up.
using ScreenKeys = bool (*)(Ui& ui, Ui::Impl& impl, const KeyPress& press);
using LeaveSheet = void (*)(Ui& ui, Ui::Impl& impl);

// What happens when the condition does not hold.
enum class Otherwise {
  DrawNothing,
  Leave,  // a page makes room for the home page, a sheet closes with all others
};

struct PageRecord {
  Page number = {};
  DrawScreen draw = nullptr;
  ScreenCondition shownWhen = nullptr;  // null: always
  Otherwise otherwise = Otherwise::DrawNothing;
  ScreenKeys keys = nullptr;
};

struct SheetRecord {
  Sheet number = {};
  DrawScreen draw = nullptr;
  ScreenCondition shownWhen = nullptr;
  Otherwise otherwise = Otherwise::DrawNothing;
  ScreenKeys keys = nullptr;
  // What Esc and closeButton do. Null: the sheet is taken away, or what its number asks for (the pause menu
  // goes on with the ride). Give one where something would be lost: "Discard this workout?"
  LeaveSheet leave = nullptr;
};

bool trainingLoaded(const UiFrame& frame);  // the condition of most training and account screens

struct ScreenFamily {
  std::vector<PageRecord> pages = {};
  std::vector<SheetRecord> sheets = {};
  std::vector<DrawScreen> steps = {};  // called every frame before anything is drawn; they draw nothing
};

// All screens of a program. allScreens() joins the families.
struct Registry {
  explicit Registry(const std::vector<ScreenFamily>& families);
  const PageRecord* find(Page number) const;
  const SheetRecord* find(Sheet number) const;

  std::vector<PageRecord> pages;
  std::vector<SheetRecord> sheets;
  std::vector<DrawScreen> steps;
};

}  // namespace pvw
