#pragma once
#include <string>
#include <vector>

#include "make_assets/rider/piece.h"

namespace rider {

// Lays the clothes of all levels of detail out on one atlas and writes what the program dresses riders by:
// the pictures that garment-map.json speaks of.
void writeGarments(const std::string& folder, const std::vector<Pieces>& levels);

}  // namespace rider
