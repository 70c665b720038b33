#pragma once
#include <string>

namespace rider {

// One file for each hair style: what shows of it under a helmet.
void writeHair(const std::string& folder);

}  // namespace rider
