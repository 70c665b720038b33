#pragma once
#include "ui/ui_impl.h"

namespace pvw {

// The ways to another page differ in what the new page starts with.
enum class Way {
  Open,  // showPage
  Journey,
  Tab,  // a tab of the top bar, or a social page
  Road,
  View,         // a page with a 3D view
  HomeTop,      // back to the home page, at its top
  HomeCard,     // back to the home page, at the world that was open
  JourneyBack,  // back to the journey page, where it was left
};
void go(Ui& ui, Page page, Way way);

// Before the program ends. What screens do when they are left is among the actions then.
void leaveSheets(Ui& ui, UiFrame& frame);

// A "route", "workout" or "program" of the rider's own, shared with his groups.
bool canShareToGroups(const Ui& ui, const UiFrame& frame);
void openShareToGroups(Ui& ui, const std::string& kind, const std::string& id, const std::string& title);

bool isSocialSheet(Sheet number);  // Backspace closes them, Ctrl+1 to 4 leave them

}  // namespace pvw
