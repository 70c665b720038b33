#pragma once
#include <string>

#include "worlds/prepare_world.h"

namespace pvw {

class Errors;
class WorldLoad;
struct Options;

PrepareInput prepareInput(const Options& options, const std::string& worldId);

// The preparation of a world for the loading page: its steps are shown there and printed, its failures end up
// in the errors. Runs on the loading thread.
PreparedWorld loadWorld(Store& store, const PrepareInput& input, WorldLoad& page, Errors& errors);

}  // namespace pvw
