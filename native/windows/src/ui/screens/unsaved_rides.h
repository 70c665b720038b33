#pragma once
#include <string>

#include "ui/ui_numbers.h"

namespace pvw {

class Ui;

inline constexpr Sheet unsavedRidesSheet{66};

// Asks before the program goes while rides are not on the disk. text: how many, and why.
void askAboutUnsavedRides(Ui& ui, const std::string& text);

}  // namespace pvw
