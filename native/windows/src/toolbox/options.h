#pragma once
#include <optional>
#include <string>
#include <vector>

#include "toolbox/servers.h"

namespace pvw {

// What this run was asked to do: the command line, over the environment, over the build's own values. Made
// once, before anything else; the developer settings fill a few fields that the command line left alone.
struct Options {
  // --- the world ---
  std::string worldId = "six-gap-choestoe";
  bool worldGiven = false;  // straight into that world instead of the start page
  std::string worldDir;     // a world's folder on this machine
  std::vector<std::string> gpxFiles;
  std::vector<std::string> openFiles;  // other files named on the command line; their content decides
  std::string link;                    // "pelvantir:…"
  double startAtM = 0;
  bool loop = false;
  std::string tier = "high";

  // --- servers and files ---
  std::string apiBase = servers::api;
  std::string socialBase = servers::social;
  std::string studioBase = servers::studio;
  std::string terrainBase = servers::terrain;
  std::string mpUrl;  // empty: the build's own
  std::string updateUrl;
  std::string cacheDir, looksDir, riderModelPath, shaderDir;  // empty: the usual place
  bool offline = false;
  bool report = false, noReport = false;

  // --- what this process is ---
  bool help = false, printVersion = false;
  bool updateCheck = false, updateNow = false;
  bool multiInstance = false;
  bool publicBuild = false;
  bool crashTest = false;
  std::string crashCheckPath, assocCheckPath, offlineCheckPath, programsCheckPath, protocolCheckPath;
  std::string keyTestPath;

  // --- captures and measured runs ---
  std::string capturePath, captureScreen, shotPath, outPath;
  int captureFrames = 0;  // 0: as many as it takes to time the passes
  double captureTimeS = 0;
  double benchSeconds = 0;  // above 0: a bench run
  std::string kitDesign, kitView;
  double kitPitch = 0;
  double kitDistance = -1;  // not positive: the view's own
  float apparelDebug = 0;
  double coachPercent = 80;
  double coachGap = -1e9;  // metres; -1e8 and below: no coach
  bool editsSample = false;
  std::string stageNext;

  // --- window and picture ---
  int width = 1280, height = 720;
  bool fullscreen = false;
  bool noUi = false;
  std::string units;       // "metric", "imperial", else the system's
  int vsync = -1;          // -1: on, but for a bench run
  double renderScale = 0;  // 0: automatic
  double maxPixels = 3686400;
  int autoScale = -1;       // -1: on, but for a bench run or a fixed renderScale
  int msaa = 0;             // samples a pixel; 0: what the device can afford
  bool warp = false;        // the software device
  bool debugLayer = false;  // the validation layer
  bool legacyPasses = false;
  bool noModels = false, noShadows = false, noRider = false, noBc = false, bc = false, noEdits = false;
  std::string camera;  // "": as the rider has set it

  // --- what of a world is drawn ---
  bool physicalRoads = true, animals = true, environment = true, art = true, bridges = true, venue = true;
  std::string farForest;
  bool stageStream = true, stageDraw = true, stageCurtain = true;
  double turnSeconds = 1;

  // --- light ---
  bool sky = true;
  std::string skyLight, skyClock, headlight, skyChange;
  std::optional<double> skyTimeInstant;  // milliseconds since 1970
  std::optional<double> skyTimeHour;
  std::optional<double> skyLat, skyLon, skyRate;

  // --- the rider ---
  double powerW = 200;
  double speedKmh = -1;  // negative: not pinned
  double massKg = 75;
  bool massGiven = false;
  double riderHeight = 0;  // 0: not given
  bool riderArt = true;
  std::string riderAnim = "v2";
  bool riderSize = true;
  int riderMotion = 2;

  // --- others on the road ---
  int simRiders = 0, fakeRiders = 0;
  std::string mpInstance;
  int mpLod = 0;
  std::string raceBots;
  double raceSeed = 1;
  int raceCount = 12;
  bool raceShared = false, autoDraft = true, pen = true, groupRide = false;
  int commentary = -1;  // -1: not given
  bool seriesSync = true;

  // --- live stream ---
  bool stream = true;
  std::string streamKey, streamUrl;
  int streamQuality = -1, streamAuto = -1;  // -1: not given
  double streamSeconds = 0;
};

// False with the refusal's text in error; fields that were already set stay set.
[[nodiscard]] bool parseOptions(const std::vector<std::string>& arguments, Options& options,
                                std::string& error);

// Those to open, in the order in which the rider sees them come.
std::vector<std::string> givenFiles(const Options& options);

// Where the folder given with --world-dir lies on the server; "" without one.
std::string givenWorldPath(const Options& options);

std::string usageText();

// Milliseconds since 1970 of "2026-12-21T19:30:00Z" or another date and time with its zone.
std::optional<double> parseIsoInstant(const std::string& text);

}  // namespace pvw
