#include "program/program.h"

#include <filesystem>
#include <memory>
#include <system_error>

#include "platform/crash.h"
#include "platform/process.h"
#include "program/app.h"
#include "program/captures/captures.h"
#include "program/frame_loop.h"
#include "program/leave.h"
#include "program/measure/bench.h"
#include "program/open_rider.h"
#include "program/start_up.h"
#include "program/world_change.h"
#include "pv/base/version.h"
#include "toolbox/crash_records.h"
#include "toolbox/desktop_entry.h"
#include "workouts/programs_check.h"

namespace pvw {
namespace {

constexpr const char* instanceName = "pelvantir";
constexpr int wrongUsage = 64, noWindow = 2;

// An installer calls the program with one of these after it changed its files. False: it is no such call.
bool answerInstaller(const std::vector<std::string>& arguments) {
  bool called = false;
  for (const std::string& argument : arguments) {
    const bool removed = argument == "--duduzod-uninstall";
    if (!removed && argument != "--duduzod-install" && argument != "--duduzod-updated") continue;
    removed ? unregisterFromDesktop() : registerWithDesktop();
    called = true;
  }
  return called;
}

// Whether a running program takes over what this start was asked to do: the link, or else "" to come to the
// front, then each file. That program may run in another folder.
bool handedOver(App& app) {
  const auto give = [](const std::string& text) { return platform::handOver(instanceName, text, 3000); };
  const bool measures = app.options.benchSeconds > 0 || !app.options.keyTestPath.empty();
  if (measures || app.options.multiInstance) return false;
  if (app.instance.acquire(instanceName) || !give(app.options.link)) return false;
  std::error_code ignored;
  for (const std::string& file : givenFiles(app.options))
    if (!give(std::filesystem::absolute(file, ignored).string())) return false;
  return true;
}

[[noreturn]] void runCrashTest() {
  say("--crash-test: crashing on purpose (an access violation); the record is in " + crashesDirectory());
  platform::crashOnPurpose();
}

int runWindow(App& app) {
  if (!startUp(app)) return finishBench(app, noWindow);
  app.window->whenLostInACall([&app] {
    quitUnasked(app);
    platform::exitNow(leave(app));
  });
  runFrames(app);
  app.run.result = finishBench(app, app.run.result);
  if (!app.options.keyTestPath.empty()) app.run.result = app.keyTest.finish(app, app.run.result);
  return leave(app);
}

}  // namespace

int runProgram() {
  platform::flushOutputByLine();
  const std::vector<std::string> arguments = platform::arguments();
  if (answerInstaller(arguments)) return 0;

  const auto app = std::make_unique<App>();
  std::string error;
  if (!parseOptions(arguments, app->options, error)) {
    printErrorLine("error: " + error + "\n\n" + usageText());
    return wrongUsage;
  }
  const Options& options = app->options;
  if (options.help) {
    say(usageText());
    return 0;
  }
  platform::installCrashHandler(crashesDirectory(), pv::appVersion, "");
  if (options.crashTest) runCrashTest();
  if (options.printVersion) {
    say(std::string(pv::appVersion) + "\n");
    return 0;
  }
  if (options.updateCheck || options.updateNow)
    return runUpdateCheck(updateFeed(options),
                          options.updateNow ? Updater::Download::Yes : Updater::Download::No);

  if (!options.crashCheckPath.empty()) return runCrashCheck(app->log, options.crashCheckPath);
  if (!options.assocCheckPath.empty()) return runFilesCheck(options);
  if (!options.protocolCheckPath.empty()) return runLinksCheck(options);
  if (!options.programsCheckPath.empty()) return runProgramsCheck(options.programsCheckPath);

  takeGivenRider(*app);
  app->road.begin(givenRoad(options));
  if (!options.offlineCheckPath.empty()) return runOfflineCheck(*app);
  if (!options.capturePath.empty()) {
    if (options.worldGiven) chooseRoad(*app, givenRoad(options));
    return runCapture(*app);
  }
  if (handedOver(*app)) return 0;
  return runWindow(*app);
}

}  // namespace pvw
