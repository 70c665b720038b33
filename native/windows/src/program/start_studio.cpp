#include "program/start_studio.h"

#include "platform/desktop.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/made_worlds.h"
#include "ui/ui_numbers.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// Beside the window, where the rider sees it from another program too.
void callRider(App& app, const std::string& title, const std::string& text) {
  app.window->askForAttention();
  app.worker.post([title, text] { platform::showNotification(title, text); });
}

}  // namespace

void startStudio(App& app) {
  const Options& options = app.options;
  // Before the other sources, which know such a world by its id alone.
  app.front.ownWorlds.insert(app.front.ownWorlds.begin(), [&app] { return app.studio.worlds(); });
  app.studio.start({.folder = pv::joinPath(platform::dataFolder(), "tiles"),
                    .socialBase = options.offline ? "" : options.socialBase,
                    .studioBase = options.studioBase,
                    .gpu = app.graphics.device.gpu,
                    .shaderCacheFolder = pv::joinPath(cacheRoot(options), "shaders")});
}

std::vector<Click> studioClicks(App& app) {
  std::vector<Click> clicks = app.studio.clicks();
  clicks.push_back({Action::Studio, "made",
                    [&app](const UiAction& sent) { openMadeWorld(app, sent.id, MadeFrom::land); }});
  clicks.push_back(
      {Action::Share, "made", [&app](const UiAction& sent) { openMadeWorld(app, sent.id, MadeFrom::road); }});
  clicks.push_back(
      {Action::Studio, "call", [&app](const UiAction& sent) { callRider(app, sent.text2, sent.text3); }});
  return clicks;
}

}  // namespace pvw
