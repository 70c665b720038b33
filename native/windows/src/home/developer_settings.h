#pragma once
#include <string>
#include <string_view>

#include "toolbox/options.h"

namespace pvw {

// The switches of a developer's build that survive restarts, kept in developer.json. A public build has none.
struct DeveloperSettings {
  bool active = false;
  int simRiders = 0;
  bool perfLine = false;
  bool sensorLines = false;
  bool noShadows = false, noModels = false, noBc = false;
  std::string riderAnim = "v2";
  std::string tier = {};                                             // "": no preference
  std::string versionLabel = {}, installId = {}, channelLabel = {};  // for the panel that shows them
  bool loaded = false;
};

// Those of the running program, which its panel shows.
struct DeveloperView : DeveloperSettings {};

bool isDeveloperBuild(bool publicBuild, std::string_view updateFeed, std::string_view version);

std::string developerSettingsPath();

// Once a run; later calls do nothing.
void loadDeveloperSettings(DeveloperSettings& settings, const Options& options, const std::string& installId);

// Over the options that the command line leaves alone. An option counts as given when its name stands
// anywhere in the command line.
void applyDeveloperSettings(const DeveloperSettings& settings, const std::string& commandLine,
                            Options& options);

// What the rows of the panel ask for. False for other commands, and where there is no panel.
inline constexpr std::string_view developerCommands[] = {
    "dev-sim-riders", "dev-perf",  "dev-sensor-lines", "dev-no-shadows",
    "dev-no-models",  "dev-no-bc", "dev-rider-anim",   "dev-tier"};
bool changeDeveloperSetting(DeveloperSettings& settings, const std::string& command, double value);

// A file that was damaged is moved aside first. Failures only cost the next start the change.
void saveDeveloperSettings(const DeveloperSettings& settings);

}  // namespace pvw
