#pragma once
#include <vector>

#include "ui/clicks.h"

namespace pvw {

class Rider;

// The rows of the settings screens, the looks of the kit studio, and the rider's numbers.
std::vector<Click> riderClicks(Rider& rider);
// Those of the forms around the account: each learns what became of it.
std::vector<Click> accountClicks(Rider& rider, Ui& ui);

}  // namespace pvw
