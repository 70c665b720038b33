#pragma once
#include <string>
#include <vector>

#include "worldgen/preset.h"

namespace worldgen {

// Every file outside its own folder that a world may ask for. The program deletes what no kept world lists.
std::vector<std::string> sharedFiles(const Preset& preset);

}  // namespace worldgen
