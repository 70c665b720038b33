/*
 * Takes an ordinary frame capture at a spot where a rare feature is expected, and then checks that
 * the feature really reached the picture. Each Feature constant holds a place, the messages and
 * two counters, and runFeatureCapture works through them. It compares what the stage holds with
 * what the renderer has, so missing data and a failed upload give different messages.
 */
#include "picture/frame_statistics.h"
#include "program/app.h"
#include "program/captures/captures.h"
#include "pv/base/text.h"
#include "pv/world/world_documents.h"

namespace pvw {
namespace {

// Something that few worlds have, and where to find it.
struct Feature {
  const char *name, *world;
  double atM;
  const char *missing, *notDrawn;
  // Plain function pointers: the lambdas given below capture nothing, which lets them convert and
  // the constants be constexpr.
  std::size_t (*inStage)(const pv::SceneData& stage);
  std::size_t (*onCard)(const GpuWorld& world);
};

constexpr Feature cobbles = {
    .name = "cobbles",
    .world = "paris-roubaix-5",
    .atM = 20600,
    .missing = "no cobbled strips (rd/<i>/cobble)",
    .notDrawn =
        "the cobbled strips were not drawn (the cobble shader or the setts photographs; see the warnings)",
    .inStage = [](const pv::SceneData& stage) { return stage.cobbleMeshes.size(); },
    .onCard = [](const GpuWorld& world) { return world.cobbles.size(); },
};
constexpr Feature water = {
    .name = "water",
    .world = "td-banff-water-start",
    .atM = 1500,
    .missing = "no water (water/meta version 1 + water/<i>/…)",
    .notDrawn = "the water meshes were not drawn (the water shader or its textures; see the warnings)",
    .inStage = [](const pv::SceneData& stage) { return stage.waterMeshes.size(); },
    .onCard = [](const GpuWorld& world) { return world.water.size(); },
};

int fail(const Feature& feature, const std::string& why) {
  say(std::string(feature.name) + " capture FAILED: " + why);
  return 1;
}

// The picture, and then whether the feature is in it. A machine without the world has nothing to check.
int runFeatureCapture(App& app, const Feature& feature) {
  Options& options = app.options;
  // A world or start given by the user wins over the feature's own. A start of 0 counts as not
  // given, so cobbles then begin at 20600 m.
  app.road.begin({.road = options.worldGiven ? app.road.world() : feature.world,
                  .startM = app.road.startM() > 0 ? app.road.startM() : feature.atM});
  const Store& store = app.stores.ride();
  if (!store.isCached(pv::worldPath(app.road.world(), "manifest.json"))) {
    say(std::string(feature.name) + " capture SKIPPED: no local package of '" + app.road.world() +
        "' under " + store.cacheRoot() + " (copy public/worlds/" + app.road.world() +
        "/ there: manifest.json + <version>/world.bin; and the look into looks/)");
    return 0;
  }
  if (const int code = runFrameCapture(app); code != 0) return code;
  // Both are read after runFrameCapture, which loads the stage and the renderer's world. The stage
  // is checked first, because with nothing in it the upload would be blamed wrongly.
  const std::size_t inStage = feature.inStage(*app.stage), onCard = feature.onCard(app.renderer->world);
  if (inStage == 0) return fail(feature, "'" + app.road.world() + "' has " + feature.missing);
  if (onCard == 0) return fail(feature, feature.notDrawn);
  // Compares addresses, not contents, so the constant itself must be passed on and not a copy.
  // Anything but water gets the wording for cobbles.
  if (&feature == &water)
    say(pv::formatString("water: %zu meshes in the scene, %zu uploaded, %d draw calls in the last frame",
                         inStage, onCard, drawsOf(app.renderer->drawStats, "water")));
  else
    say(pv::formatString("cobbles: %zu strips in the scene, %zu uploaded", inStage, onCard));
  return 0;
}

}  // namespace

int runCobblesCapture(App& app) {
  return runFeatureCapture(app, cobbles);
}
int runWaterCapture(App& app) {
  return runFeatureCapture(app, water);
}

}  // namespace pvw
