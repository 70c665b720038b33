#pragma once
#include <string>

#include "ui/ui.h"

namespace pvw {

// A "route", "workout" or "program" of the rider's own, shared with his groups.
bool canShareToGroups(const Ui& ui, const UiFrame& frame);
void openShareToGroups(Ui& ui, const std::string& kind, const std::string& id, const std::string& title);

}  // namespace pvw
