#pragma once
#include <string>

#include "pv/tiles/tile_files.h"

namespace pv {
class Files;
}

namespace pvw {

class LandEditor;

// A land for pictures: hills and the forest on them. now: seconds since 1970.
pv::tile::LoadedTile sampleLand(const std::string& preset, double now);

// Runs the editor's frames until the open land and its forest are complete, and looks at a thick stand of
// trees from near. Gives up after so many seconds. Answers why the trees have no pictures, "" when they have.
std::string showSampleForest(LandEditor& editor, pv::Files& files, double seconds);

}  // namespace pvw
