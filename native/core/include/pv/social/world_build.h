#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// A road of a rider's own can be given its world by a builder on the service. This is what the rider sees of
// it.
namespace pv::social {

enum class WorldBuildState : std::int32_t { signedOut, waiting, ready, building, ownersOnly, canBeBuilt };

struct WorldBuild {
  WorldBuildState state = WorldBuildState::signedOut;
  std::string status;  // as the service says it: "queued", "running", "ready", "failed"
  std::string text;    // below the title
  std::string progress;
  std::string error;   // of the last build
  std::string action;  // on the button; "": no button
  std::string creditsNote;
  std::string world;  // the finished one's id
  std::string road;
  std::vector<std::string> stages;
  std::int32_t parts = 1, partsReady = 0;  // a long road is built in parts
  std::string download;
  std::string partsLine;
  bool building = false;

  const std::string& ridden() const { return stages.empty() ? world : road; }  // what a ride is on
};

// answered: the service's answer is there. credits: builds that the rider has left, when known.
WorldBuild readWorldBuild(bool signedIn, bool answered, const Json& answer,
                          std::optional<std::int32_t> credits);

// A short label in a list; active: it can be pressed.
struct WorldBuildLabel {
  std::string text;
  bool active = false;
  bool opensEditor = false;
};

// For a road of the rider's own or one that others shared; none when there is nothing to say.
std::optional<WorldBuildLabel> roadBuildLabel(bool mine, bool built, bool ownRoad, std::string_view status);
// For a world; terrainSource as its catalogue names it.
WorldBuildLabel worldBuildLabel(bool mine, std::string_view terrainSource);

}  // namespace pv::social
