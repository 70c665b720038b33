#pragma once
#include <vector>

#include "ui/clicks.h"

namespace pvw {

class Rider;

// The rows of the settings screens, the looks of the kit studio, and the rider's numbers.
std::vector<Click> riderClicks(Rider& rider);

}  // namespace pvw
