#pragma once
#include <string_view>

#include "ui/ui_impl.h"

// Sheets on which a rider makes something ask before they throw it away.
namespace pvw {

// The sheet's way out, by Esc or "Cancel": closes it when nothing would be lost, else it asks from now on.
void leaveDraft(Ui& ui, bool changed);
// Drawn in the place of the sheet's buttons, its top left at x and y. False: it asks nothing.
bool discardQuestion(Ui& ui, std::string_view question, float x, float y);

// The rider closes the window: true when a sheet with something unsaved asks him first. Action::Quit follows when he
// lets it go. Who doesn't answer but closes it once more isn't asked again: what he was making is kept.
bool asksBeforeQuit(Ui& ui);
bool quitIsAsked(const Ui& ui);

}  // namespace pvw
