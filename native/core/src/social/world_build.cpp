/*
 * Decides what a road's page says about building its world, and what the labels in lists say.
 * readWorldBuild copies the plain facts out of the answer first, then hands over to one of three
 * describe functions, which set the state and the wording. These rely on status, parts and
 * partsReady being filled in before they run. An empty action or note means that there is nothing
 * to show for it.
 */
#include "pv/social/world_build.h"

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv::social {

namespace {

std::string stepLabel(const std::string& step) {
  struct Row {
    std::string_view step;
    const char* label;
  };
  constexpr Row rows[] = {{"starting", "Getting ready"},
                          {"terrain", "Fetching the terrain survey"},
                          {"elevation", "Shaping the ground and the road bench"},
                          {"imagery", "Reading the aerial imagery for forest and meadow"},
                          {"compile", "Planting and building the world"},
                          {"phone", "Building the iPhone version"},
                          {"upload", "Publishing it to you"}};
  for (const Row& row : rows) {
    if (row.step == step) return row.label;
  }
  // A step that the table does not know, or none at all, still gets a usable text.
  return "Building";
}

// Only a missing or non-numeric value takes the fallback; a 0 in the answer stays 0.
std::int32_t integerOr(const Json& value, std::int32_t fallback) {
  const auto number = value.asNumber();
  return number ? toInt32(*number) : fallback;
}

void describeReady(WorldBuild& build, const Json& generation) {
  build.state = WorldBuildState::ready;
  build.text =
      "This road has its world: real terrain, forest and meadow where the imagery shows them, the light of a "
      "summer afternoon.";
  build.download = "The first ride downloads it";
  if (const auto bytes = generation["bytes"].asNumber()) {
    // The size is counted in units of 1024 * 1024 bytes: 157286400 bytes read as about 150 MB.
    // Without a size the sentence simply goes on to its full stop.
    build.download += formatString(" (about %d MB)", toInt32(*bytes / 1048576));
  }
  build.download += ". The plain road above stays as it is.";
}

void describeProgress(WorldBuild& build, const Json& generation) {
  build.state = WorldBuildState::building;
  build.building = true;
  // Of the two states that lead here, running names its step, while queued tells the place in the
  // line.
  if (build.status == "running") {
    build.progress = stepLabel(jsonStringOr(generation["step"], ""));
  } else {
    const std::int32_t ahead = integerOr(generation["ahead"], 0);
    // A missing, zero or negative count reads as being next, so "0 ahead of yours" cannot appear.
    build.progress =
        ahead < 1 ? "Waiting for the builder" : formatString("Waiting: %d ahead of yours", ahead);
  }
  const char* beginning = "A build takes ten to thirty minutes.";
  // A world in one part keeps the plain wording and an empty partsLine.
  if (build.parts > 1) {
    beginning = "The parts are built side by side when the builder has room, each in ten to thirty minutes.";
    build.partsLine = formatString("Built in %d parts of about 20 miles, ridden as one road: %d of %d done.",
                                   build.parts, build.partsReady, build.parts);
  }
  build.text =
      std::string(beginning) +
      " You can leave this page or close Pelvantir; come back here to see it. The road stays rideable "
      "meanwhile.";
}

// Serves both a first build and a retry after a failure; the status tells them apart. Credits
// without a value mean that the number is not known, which still offers the build but leaves out
// the note.
void describeOffer(WorldBuild& build, const Json& generation, std::optional<std::int32_t> credits) {
  build.state = WorldBuildState::canBeBuilt;
  const bool failed = build.status == "failed";
  if (failed) {
    build.error = jsonStringOr(generation["error"], "");
    if (build.error.empty()) build.error = "The build did not finish.";
    build.text = "Nothing was used.";
  } else {
    build.text =
        "We build the real terrain, forest and meadows along this road: its world. It takes 10 to 30 "
        "minutes, and the plain road stays. Any road of 1 to 300 miles in the contiguous United States; one "
        "over 20 miles is built in parts and ridden as one road, for one build.";
  }
  // With no builds left the function ends before an action is set, so the page explains but offers
  // no button. This holds for a failed build too.
  if (credits && *credits < 1) {
    build.creditsNote = "You have used your complimentary builds.";
    return;
  }
  build.action = failed ? "Try again" : "Build its world";
  if (credits) {
    build.creditsNote = formatString("Complimentary during early access: %d build%s left.", *credits,
                                     *credits == 1 ? "" : "s");
  }
}

}  // namespace

WorldBuild readWorldBuild(bool signedIn, bool answered, const Json& answer,
                          std::optional<std::int32_t> credits) {
  WorldBuild build;
  // Signed out, the answer is not looked at, and the state stays at its default.
  if (!signedIn) {
    build.text = "Its world: the real terrain, forest and meadows along this road.";
    return build;
  }
  build.state = WorldBuildState::waiting;
  if (!answered) return build;

  const Json generation = answer["generation"];
  // An answer that is no object, such as null when nothing is known of the road, counts as the
  // rider's own and so leads to the offer. An object must say "mine" itself, or it counts as
  // someone else's.
  const bool mine = answer.type() != Json::Object || answer["mine"].asBool().value_or(false);
  // The number in the answer replaces the one that the caller passed in.
  if (const auto left = answer["credits"].asNumber()) credits = toInt32(*left);
  build.status = jsonStringOr(generation["status"], "");
  build.road = jsonStringOr(generation["road"], "");
  // Parts and stages are read only when a road is named; otherwise they keep their defaults.
  if (!build.road.empty()) {
    build.parts = integerOr(generation["parts"], 1);
    build.partsReady = integerOr(generation["partsReady"], 0);
    for (const Json& stage : generation["stages"].items()) {
      if (std::string id = jsonStringOr(stage, ""); !id.empty()) build.stages.push_back(std::move(id));
    }
  }

  const std::string world = jsonStringOr(generation["world"], "");
  // Ready needs a world to open. A ready status without one falls through to the last two
  // branches, as does any status not named here.
  if (build.status == "ready" && !world.empty()) {
    build.world = world;
    describeReady(build, generation);
  } else if (build.status == "queued" || build.status == "running") {
    describeProgress(build, generation);
  } else if (!mine) {
    build.state = WorldBuildState::ownersOnly;
    build.text = "Its owner has not built a world for this road.";
  } else {
    describeOffer(build, generation, credits);
  }
  return build;
}

// The checks run from strongest to weakest: a finished world comes before the build status, and a
// road that is neither built nor the rider's own gets no label. A status that is not listed reads
// as an invitation to build.
std::optional<WorldBuildLabel> roadBuildLabel(bool mine, bool built, bool ownRoad, std::string_view status) {
  if (built && mine) return WorldBuildLabel{"Open in the world editor", true, true};
  if (built) return WorldBuildLabel{"Built for this road"};
  if (!ownRoad) return std::nullopt;
  const char* text = status == "queued"    ? "Building · waiting for the builder"
                     : status == "running" ? "Building · it takes 10 to 30 minutes"
                     : status == "failed"  ? "Did not finish · try again"
                                           : "Build one for this road";
  return WorldBuildLabel{text, true};
}

WorldBuildLabel worldBuildLabel(bool mine, std::string_view terrainSource) {
  if (mine) return {"Yours · Open in the world editor", true, true};
  std::string text = "Built by Pelvantir";
  if (!terrainSource.empty()) {
    // Keeps what stands before the first separator: "A · B" gives "A terrain". Without a separator
    // find answers npos, and substr then takes the whole text.
    text += " · " + std::string(terrainSource.substr(0, terrainSource.find(" · "))) + " terrain";
  }
  return {text};
}

}  // namespace pv::social
