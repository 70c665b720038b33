/*
 * Holds the developers' switches from start to save. loadDeveloperSettings comes first: it decides
 * from the build whether they are active and reads them from developer.json.
 * applyDeveloperSettings then lays them over the program's options, and changeDeveloperSetting
 * takes commands from the running program; both do nothing while the settings are inactive.
 * Changes reach the disk only through saveDeveloperSettings, which has to be called separately.
 */
#include "home/developer_settings.h"

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/base/number.h"
#include "pv/base/version.h"
#include "toolbox/rider_file.h"
#include "toolbox/servers.h"

namespace pvw {
namespace {

// Only a real true or false: a number is no switch.
bool switchOf(const pv::Json& value) {
  // The type is tested first, since only a Bool is sure to have a value to read here.
  return value.type() == pv::Json::Bool && *value.asBool();
}

// true counts as 1, a missing value as 0.
int countOf(const pv::Json& value) {
  if (value.type() == pv::Json::Bool) return switchOf(value);
  return pv::toInt32(value.asNumber().value_or(0));
}

}  // namespace

// A public build is never one, whatever the rest says. Otherwise one sign is enough: no update
// feed, a feed with “/internal” in it, or a version such as “1.0-dev”.
bool isDeveloperBuild(bool publicBuild, std::string_view updateFeed, std::string_view version) {
  if (publicBuild) return false;
  return updateFeed.empty() || updateFeed.find("/internal") != std::string_view::npos ||
         version.find("dev") != std::string_view::npos;
}

std::string developerSettingsPath() {
  return pv::joinPath(platform::dataFolder(), "developer.json");
}

void loadDeveloperSettings(DeveloperSettings& settings, const Options& options,
                           const std::string& installId) {
  if (settings.loaded) return;
  settings = {};
  // Set before the early return below, so an inactive build does this only once as well.
  settings.loaded = true;
  settings.active = isDeveloperBuild(options.publicBuild, servers::updateFeed, pv::appVersion);
  settings.versionLabel = std::string("v") + pv::appVersion;
  settings.channelLabel = *servers::updateFeed ? "internal channel" : "developer build";
  settings.installId = installId;
  // The labels and the install id are filled in for any build; the switches keep their defaults
  // and the file isn't read.
  if (!settings.active) return;

  const pv::Json file = readRiderFileAt(developerSettingsPath());
  settings.simRiders = countOf(file["simRiders"]);
  settings.perfLine = switchOf(file["perfLine"]);
  settings.sensorLines = switchOf(file["sensorLines"]);
  settings.noShadows = switchOf(file["noShadows"]);
  settings.noModels = switchOf(file["noModels"]);
  settings.noBc = switchOf(file["noBc"]);
  settings.riderAnim = pv::jsonStringOr(file["riderAnim"], "v2");
  settings.tier = pv::jsonStringOr(file["tier"], "");
}

// What the command line names wins over the file. perfLine and sensorLines have no option here and
// are left in the settings.
void applyDeveloperSettings(const DeveloperSettings& settings, const std::string& commandLine,
                            Options& options) {
  if (!settings.active) return;
  // Looks for the bare text, so “--tier=low” and “--tier low” both count as given.
  const auto given = [&](const char* option) { return commandLine.find(option) != std::string::npos; };
  if (!given("--sim-riders")) options.simRiders = settings.simRiders;
  // An empty tier means no choice, so the default of a fresh Options is put back, replacing a tier
  // applied earlier.
  if (!given("--tier")) options.tier = settings.tier.empty() ? Options().tier : settings.tier;
  if (!given("--no-shadows")) options.noShadows = settings.noShadows;
  if (!given("--no-models")) options.noModels = settings.noModels;
  if (!given("--no-bc")) options.noBc = settings.noBc;
  if (!given("--rider-anim")) options.riderAnim = settings.riderAnim;
}

// Answers whether the command was meant for here: true for any “dev-” command while active, even
// one that matches no line below. Only the struct changes; options and file wait for their own
// calls.
bool changeDeveloperSetting(DeveloperSettings& settings, const std::string& command, double value) {
  if (!settings.active || !command.starts_with("dev-")) return false;
  const int number = pv::toInt32(value);
  const bool on = number != 0;
  if (command == "dev-sim-riders") settings.simRiders = number;
  if (command == "dev-perf") settings.perfLine = on;
  if (command == "dev-sensor-lines") settings.sensorLines = on;
  if (command == "dev-no-shadows") settings.noShadows = on;
  if (command == "dev-no-models") settings.noModels = on;
  if (command == "dev-no-bc") settings.noBc = on;
  // The number is the place of the choice, and any other than 1 or 2 means the default: 2 gives
  // “baseline” here and “low” for the tier, 0 gives “v2” and no tier.
  if (command == "dev-rider-anim") settings.riderAnim = number == 1 ? "v1" : number == 2 ? "baseline" : "v2";
  if (command == "dev-tier") settings.tier = number == 1 ? "high" : number == 2 ? "low" : "";
  return true;
}

// The keys must match those that loadDeveloperSettings reads. The labels, the install id and
// active are left out, as each start works them out anew.
void saveDeveloperSettings(const DeveloperSettings& settings) {
  pv::Json file = pv::Json::object();
  file.set("simRiders", settings.simRiders);
  file.set("perfLine", settings.perfLine);
  file.set("sensorLines", settings.sensorLines);
  file.set("noShadows", settings.noShadows);
  file.set("noModels", settings.noModels);
  file.set("noBc", settings.noBc);
  file.set("riderAnim", settings.riderAnim);
  file.set("tier", settings.tier);
  keepRiderFileAt(developerSettingsPath(), file.dump(2));
}

}  // namespace pvw
