#pragma once
#include <optional>
#include <string_view>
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
// and add the line FAMILY(roadScreens) to program/families.inc. A sheet that nobody describes is not opened. What
// sets a page apart from others stands in its record, and nowhere else.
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
using LeaveScreen = void (*)(Ui& ui, Ui::Impl& impl);

// What happens when the condition does not hold.
enum class Otherwise {
  DrawNothing,
  Leave,  // a page makes room for the home page, a sheet closes with all others
};

// The ways to another page differ in what the new page starts with.
enum class Way {
  Open,  // showPage
  Journey,
  Tab,  // a tab of the top bar, or a page that belongs to one
  Road,
  View,         // a page with a 3D view
  HomeTop,      // back to the home page, at its top
  HomeCard,     // back to the home page, at the world that was open
  JourneyBack,  // back to the journey page, where it was left
};

struct PageRecord {
  Page number = {};
  DrawScreen draw = nullptr;
  ScreenCondition shownWhen = nullptr;  // null: always
  Otherwise otherwise = Otherwise::DrawNothing;
  ScreenKeys keys = nullptr;
  LeaveScreen leave = nullptr;    // what Esc, Backspace and "Back" do; null: nothing
  std::optional<Page> tab = {};   // to which it belongs; none: to that of the page before
  std::string_view tabText = {};  // of a page that is a tab of the top bar itself
  int tabPlace = 0;               // there, from 1; Ctrl and this number go to it
  Way way = Way::Open;            // on which Ui::open comes here

  // Keys that mean the same on several pages.
  bool scrolls = false;   // Page Up and Page Down
  bool hasFirst = false;  // Home goes to the first widget
  bool switchesUnits = false;
  bool opensFiles = false;

  bool ownKeys = false;       // hears no others: neither the focus nor the tabs are moved from here
  bool holdsWork = false;     // as with ownKeys, only the rider's own wish takes him away
  bool noticesAbove = false;  // figures or tools stand at its lower edge
  bool hidesCursor = false;   // when it isn't moved

  void (*opened)(Ui& ui, std::string_view about) = nullptr;  // by Ui::open, or as a tab
  void (*covered)(Ui& ui, Sheet first) = nullptr;            // before the first sheet comes over it
  void (*uncovered)(Ui& ui) = nullptr;                       // after Ui::closeSheets
};

struct SheetRecord {
  Sheet number = {};
  DrawScreen draw = nullptr;
  ScreenCondition shownWhen = nullptr;
  Otherwise otherwise = Otherwise::DrawNothing;
  ScreenKeys keys = nullptr;
  // What Esc and closeButton do. Null: the sheet is taken away. Give one where something would be lost: "Discard this
  // workout?"
  LeaveScreen leave = nullptr;
  bool backspaceLeaves = false;
  bool noticesBeside = false;  // they are seen at its left; over others they wait
  bool ofCommunity = false;    // see ScreenFamily
  // For one on which the rider makes something: whether that is only here. The program doesn't end at his wish before
  // he was asked (kit/draft.h); when it ends all the same, keep posts the work to whoever can keep it.
  bool (*unsaved)(Ui::Impl& impl) = nullptr;
  LeaveScreen keep = nullptr;
};

// For the records of several families.
bool escapeLeaves(Ui& ui, Ui::Impl& impl, const KeyPress& press);  // the only key of pages with a 3D view
void leaveToHome(Ui& ui, Ui::Impl& impl);
void leaveToHomeTab(Ui& ui, Ui::Impl& impl);
void leaveAllSheets(Ui& ui, Ui::Impl& impl);

struct ScreenFamily {
  std::vector<PageRecord> pages = {};
  std::vector<SheetRecord> sheets = {};
  std::vector<DrawScreen> steps = {};  // called every frame before anything is drawn; they draw nothing
  // Its sheets are about what riders do together: Backspace closes them, the tabs' keys leave them, and what the
  // community answers stands in them.
  bool ofCommunity = false;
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
