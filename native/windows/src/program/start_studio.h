#pragma once
#include <functional>
#include <string>
#include <vector>

#include "pv/stage/creator_batches.h"

namespace platform {
struct WindowEvent;
}
namespace pv {
struct SceneData;
}

namespace pvw {

struct App;
struct Click;

void startStudio(App& app);
std::vector<Click> studioClicks(App& app);  // with what the lands' pages ask of the whole program

// Asks what riders built in a world. Answers what puts it on the built stage, for the thread that builds it;
// empty when nothing shall be placed.
using PlaceObjects = std::function<pv::CreatorBatches(const pv::SceneData& stage)>;
PlaceObjects askForStudioEdits(App& app, const std::string& worldId);

// What the rider does over the open land. True when it was for the land alone.
bool landTakes(App& app, const platform::WindowEvent& event);

}  // namespace pvw
