/*
 * Opens the window, listens for links from later starts and loads a world at once when the options
 * ask for it. It fails only when the window can't be created.
 */
#include "app/start_up.h"

#include "app/app.h"
#include "app/input_router.h"
#include "app/world_change.h"

namespace pvw {

bool startUp(App& app) {
  const Options& options = app.options;
  const bool bench = options.benchSeconds > 0;
  // A negative option means unset: a bench run then goes without vsync, others with it.
  app.run.vsync = options.vsync >= 0 ? options.vsync != 0 : !bench;

  if (!app.window.create(options, app.errors)) return false;
  app.instance.listen([&app](const std::string& link) { app.window->post(linkReceived, link); });
  app.window->show();
  if (options.fullscreen) app.window.toggleFullscreen();
  takeUrgentInput(app);

  app.run.startedDirectly = bench || options.worldGiven || !app.run.uiOn;
  if (app.run.startedDirectly) startWorldLoad(app, options.worldId);
  return true;
}

}  // namespace pvw
