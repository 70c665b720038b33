#pragma once
#include <string>

namespace pvw {

class Ui;

// Asks before the program goes while rides are not on the disk. text: how many, and why.
void askAboutUnsavedRides(Ui& ui, const std::string& text);

}  // namespace pvw
