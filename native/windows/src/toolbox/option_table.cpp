/*
 * Holds the command line's options as a table in which each row pairs a name and its usage text
 * with a function that stores the value in Options. Most rows use one of the small templates
 * below, which take the field as a template argument; rows with a rule of their own use a lambda
 * or a named function. A store function sees one value at a time and answers with a refusal or an
 * empty string. Checks that need several options together, or the finished size, are made in
 * checkWhole after all arguments have been stored.
 */
#include "toolbox/option_table.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <initializer_list>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/sky/settings.h"

namespace pvw {
namespace {

// Numbers are read as far as they go and never refused: "20x" is 20, "x" is 0.
int leadingInteger(const std::string& text) {
  // strtoll stops at the ends of its own range instead of overflowing, and toInt32 brings the
  // result down to an int. A minus sign is read as well, so callers that can't use negative
  // numbers must limit them.
  return pv::toInt32(static_cast<double>(std::strtoll(text.c_str(), nullptr, 10)));
}
double leadingReal(const std::string& text) {
  std::size_t used = 0;
  const double value = pv::parseNumberPrefix(pv::trimText(text), used);
  // The count of characters read is dropped, which is why trailing text does no harm. Infinity and
  // NaN become 0, so no field ever receives a value that would spoil later arithmetic or
  // comparisons.
  return std::isfinite(value) ? value : 0;
}

// For switches. Field is a pointer to a member, so every use yields a plain function with the
// signature that OptionRow::store wants. The value is ignored, as walk passes an empty one for a
// switch.
template <auto Field>
std::string set(Options& options, const std::string&) {
  options.*Field = true;
  return "";
}
// Takes the text as it is. A field with a fixed set of words is either checked later, as tier and
// camera are in checkWhole, or needs oneOf instead.
template <auto Field>
std::string text(Options& options, const std::string& value) {
  options.*Field = value;
  return "";
}
// The cast goes to the field's own type, so one template serves double, float and
// std::optional<double>. For an optional the result is engaged even at 0: --sky-lat 0 differs from
// an absent --sky-lat.
template <auto Field>
std::string real(Options& options, const std::string& value) {
  options.*Field = static_cast<std::remove_reference_t<decltype(options.*Field)>>(leadingReal(value));
  return "";
}
// No range is checked here: --fake-riders -3 stores -3.
template <auto Field>
std::string integer(Options& options, const std::string& value) {
  options.*Field = leadingInteger(value);
  return "";
}
// Reads a number, so "2" and "01" turn the field on, while "0" and a word such as "x" turn it off.
// For an int field such as vsync the result is 0 or 1, which replaces the -1 that stands for not
// given.
template <auto Field>
std::string zeroOrOne(Options& options, const std::string& value) {
  options.*Field = leadingInteger(value) != 0;
  return "";
}
// Compares the text, not a number: only exactly "0" turns the field off, and "00" or "x" leave it
// on. Exchanging this for zeroOrOne would change what a mistyped value does.
template <auto Field>
std::string offAtZero(Options& options, const std::string& value) {
  options.*Field = value != "0";
  return "";
}
// The reverse of offAtZero: only exactly "1" turns the field on, so "2", "01" and "x" all turn it
// off.
template <auto Field>
std::string onAtOne(Options& options, const std::string& value) {
  options.*Field = value == "1";
  return "";
}

// Keeps the value, also when it is refused.
std::string oneOf(std::string& field, const std::string& value, std::initializer_list<const char*> allowed,
                  const char* refusal) {
  // Stored before the check, so after a refusal the field still shows what was typed. The
  // comparison is exact; a row that wants to accept either case has to convert the value first, as
  // --race-bots does.
  field = value;
  return std::find(allowed.begin(), allowed.end(), value) == allowed.end() ? refusal : "";
}

std::string size(Options& options, const std::string& value) {
  // The first x of either case divides the two numbers: 1920x1080 is cut at index 4 into 1920 and
  // 1080. A text without one is refused here. A missing number, as in x720, becomes 0 and is
  // refused by the range check in checkWhole.
  const std::size_t cross = value.find_first_of("xX");
  if (cross == std::string::npos) return "--size wants WxH";
  options.width = leadingInteger(value.substr(0, cross));
  options.height = leadingInteger(value.substr(cross + 1));
  return "";
}

std::string skyLight(Options& options, const std::string& value) {
  options.skyLight = value;
  // The list of names belongs to the sky library. The refusal repeats it by hand, as does the help
  // text of the row, so a new name has to be added in both.
  return pv::sky::isLightName(value)
             ? ""
             : "--sky-light is actual, world, morning, midday, afternoon, golden, dusk or night";
}

std::string skyChange(Options& options, const std::string& value) {
  options.skyChange = value;
  const std::size_t at = value.find('@');
  // Only the name before the @ is checked: morning@20 is cut at index 7 and "morning" is looked
  // up. The seconds stay in the stored text and aren't examined here.
  return at != std::string::npos && pv::sky::isLightName(value.substr(0, at))
             ? ""
             : "--sky-change is LIGHT@SECONDS (e.g. morning@20)";
}

std::string skyTime(Options& options, const std::string& value) {
  // A plain number such as 21.5 is an hour of the road's day; what parseNumber turns down is tried
  // as an instant. One call writes only one of the two fields, and the hour's range isn't checked
  // here.
  if (const auto hour = pv::parseNumber(value)) {
    options.skyTimeHour = hour;
    return "";
  }
  options.skyTimeInstant = parseIsoInstant(value);
  // parseIsoInstant answers nothing for a text it can't read or one without a zone, and that empty
  // optional is what leads to the refusal.
  return options.skyTimeInstant
             ? ""
             : "--sky-time is an ISO 8601 instant with its zone (2026-12-21T19:30:00Z) or an "
               "hour of the road's day (21.5)";
}

// The usage text prints the rows in this order. The second column also steers the parser: empty
// means a switch, anything else makes walk take the next argument as the value. A row with a value
// but no help, such as --height, therefore works but stays out of the usage text. The lambdas must
// not capture anything, or they wouldn't convert to the function pointer in OptionRow.
const OptionRow rows[] = {
    {"--world", "ID", "the world to ride (six-gap-choestoe)",
     [](Options& o, const std::string& value) {
       // Marks the id as the user's choice, so that readWorldDir doesn't replace it with the one
       // from the manifest.
       o.worldGiven = true;
       o.worldId = value;
       return std::string();
     }},
    {"--world-dir", "DIR", "a world's folder on this machine (manifest.json and packages)", text<&Options::worldDir>},
    {"--gpx", "FILE", "a GPX route to ride; may be given several times",
     [](Options& o, const std::string& value) {
       // Adds to the list, where a repeated text option would overwrite. Routes named without
       // --gpx end up in the same list, in the order of the command line.
       o.gpxFiles.push_back(value);
       return std::string();
     }},
    {"--at", "METRES", "start at this distance of the route (0)", real<&Options::startAtM>},
    {"--loop", "", "start the road again at its end", set<&Options::loop>},
    {"--tier", "high|low", "the world's full plans or the light ones (high)", text<&Options::tier>},

    {"--base", "URL", "the backend", text<&Options::apiBase>},
    {"--social", "URL", "the communities server", text<&Options::socialBase>},
    {"--studio", "URL", "the Studio", text<&Options::studioBase>},
    {"--mp-url", "URL", "the multiplayer server", text<&Options::mpUrl>},
    {"--offline", "", "never touch the network", set<&Options::offline>},
    {"--report", "", "send diagnostics", set<&Options::report>},
    {"--no-report", "", "send no diagnostics", set<&Options::noReport>},
    {"--cache", "DIR", "where downloaded worlds are kept", text<&Options::cacheDir>},
    {"--looks", "DIR", "looks of worlds instead of the installed ones", text<&Options::looksDir>},
    {"--rider", "FILE.glb", "another rider model", text<&Options::riderModelPath>},
    {"--shaders", "DIR", "read the shaders from DIR", text<&Options::shaderDir>},

    {"--size", "WxH", "size of the window or picture (1280x720)", size},
    {"--fullscreen", "", "start in full screen", set<&Options::fullscreen>},
    {"--no-ui", "", "one line of figures instead of the interface", set<&Options::noUi>},
    {"--units", "metric|imperial", "the system's when not given", text<&Options::units>},
    {"--vsync", "0|1", "wait for the display (1; 0 in a bench run)", zeroOrOne<&Options::vsync>},
    {"--render-scale", "S", "draw the world at S times the window, 0.3 to 1 (automatic)", real<&Options::renderScale>},
    {"--max-pixels", "N", "the most pixels of the world's picture (3686400)", real<&Options::maxPixels>},
    {"--auto-scale", "", "let the render scale follow the GPU, also in a bench run",
     [](Options& o, const std::string&) {
       // The field is an int because it has three states: -1 leaves the choice to the program,
       // while 1 asks for scaling even in a bench run.
       o.autoScale = 1;
       return std::string();
     }},
    {"--no-auto-scale", "", "keep the render scale",
     [](Options& o, const std::string&) {
       // 0 is a firm no, unlike the default of -1. When both switches are given, the later one
       // wins.
       o.autoScale = 0;
       return std::string();
     }},
    {"--msaa", "N", "samples a pixel: 1, 2 or 4 (4; 1 without a graphics card)", integer<&Options::msaa>},
    {"--warp", "", "draw on the processor", set<&Options::warp>},
    {"--debug", "", "check every call to the GPU", set<&Options::debugLayer>},
    {"--camera", "third|far|first", "the starting camera (the rider's setting)", text<&Options::camera>},

    {"--power", "WATTS", "simulated power (200)", real<&Options::powerW>},
    {"--speed", "KMH", "ride at this speed, whatever the road", real<&Options::speedKmh>},
    {"--mass", "KG", "the rider's mass; the bicycle adds 9 (75)",
     [](Options& o, const std::string& value) {
       // A typed 75 equals the default, so only this flag can tell that the mass was given.
       o.massGiven = true;
       return real<&Options::massKg>(o, value);
     }},
    {"--height", "CM", "", real<&Options::riderHeight>},
    {"--rider-art", "0|1", "0: the riders' earlier look (1)", zeroOrOne<&Options::riderArt>},
    {"--rider-anim", "baseline|v1|v2", "how the riders move (v2)",
     [](Options& o, const std::string& value) {
       // The case matters: "V2" is refused.
       return oneOf(o.riderAnim, value, {"baseline", "v1", "v2"}, "--rider-anim is baseline, v1 or v2");
     }},
    {"--rider-size", "0|1", "", offAtZero<&Options::riderSize>},
    {"--rider-motion", "0|1|2", "",
     [](Options& o, const std::string& value) {
       // Nothing is refused here: "0" and "1" are taken as they are, and any other text, such as
       // "x", means 2, which is also the default.
       o.riderMotion = value == "0" ? 0 : value == "1" ? 1 : 2;
       return std::string();
     }},

    {"--sky", "0|1", "0: the light that the world was packed with (1)", zeroOrOne<&Options::sky>},
    {"--sky-light", "NAME", "actual, world, morning, midday, afternoon, golden, dusk or night", skyLight},
    {"--sky-clock", "rider|route", "the rider's time of day, or the road's own",
     [](Options& o, const std::string& value) {
       // The field starts out empty, which is how a clock that wasn't given differs from both
       // names.
       return oneOf(o.skyClock, value, {"rider", "route"}, "--sky-clock is rider or route");
     }},
    {"--sky-time", "TIME", "an instant (2026-12-21T19:30:00Z) or an hour of the road's day (21.5)", skyTime},
    {"--sky-lat", "DEG", "the sky of another latitude", real<&Options::skyLat>},
    {"--sky-lon", "DEG", "the sky of another longitude", real<&Options::skyLon>},
    {"--sky-rate", "X", "the clock X times faster", real<&Options::skyRate>},
    {"--sky-change", "LIGHT@SECONDS", "change the light so long into the ride", skyChange},
    {"--headlight", "MODE", "low, medium, high, on, off or auto",
     [](Options& o, const std::string& value) {
       // checkWhole counts this option among those of the sky, so giving it keeps the sky on in
       // captures and bench runs.
       return oneOf(o.headlight, value, {"low", "medium", "high", "on", "off", "auto"},
                    "--headlight is low, medium, high, on, off or auto");
     }},

    {"--no-models", "", "leave models out", set<&Options::noModels>},
    {"--no-shadows", "", "leave shadows out", set<&Options::noShadows>},
    {"--no-rider", "", "leave the rider out", set<&Options::noRider>},
    {"--no-bc", "", "textures without block compression", set<&Options::noBc>},
    {"--bc", "", "block compression also on the software device", set<&Options::bc>},
    {"--no-edits", "", "leave out what was changed in the Studio", set<&Options::noEdits>},
    {"--physical-roads", "0|1", "0: as if no roads were shared (1)", zeroOrOne<&Options::physicalRoads>},
    {"--env", "0|1", "0: refined worlds as they looked before (1)", zeroOrOne<&Options::environment>},
    {"--art", "0|1", "0: art-directed worlds with ordinary materials (1)", zeroOrOne<&Options::art>},
    {"--far-forest", "cover|web", "the canopy on far hills: on forest alone, or everywhere", text<&Options::farForest>},
    {"--animals", "0|1", "large animals (1)", zeroOrOne<&Options::animals>},
    {"--bridges", "0|1", "bridges (1)", zeroOrOne<&Options::bridges>},
    {"--venue", "0|1", "the finish venue (1)", zeroOrOne<&Options::venue>},
    {"--turn-seconds", "S", "how long turning round takes (1)",
     [](Options& o, const std::string& value) {
       // A negative time becomes 0, as does a text without a number: -2 gives 0, 1.5 stays 1.5.
       o.turnSeconds = std::max(0.0, leadingReal(value));
       return std::string();
     }},
    {"--stage-stream", "0|1", "draw the next stage beside this one (1)", zeroOrOne<&Options::stageStream>},
    {"--stage-draw", "0|1", "see the next stage before its start (1)", zeroOrOne<&Options::stageDraw>},
    {"--stage-curtain", "0|1", "hide the seam between stages (1)", zeroOrOne<&Options::stageCurtain>},
    {"--legacy-passes", "", "the older order of passes", set<&Options::legacyPasses>},

    {"--sim-riders", "N", "ride in the room of N riders simulated by the server", integer<&Options::simRiders>},
    {"--fake-riders", "N", "ride with N scripted riders, without a server", integer<&Options::fakeRiders>},
    {"--mp-instance", "NAME", "", text<&Options::mpInstance>},
    {"--mp-lod", "N", "", integer<&Options::mpLod>},
    {"--race-bots", "A|B|C|D", "",
     [](Options& o, const std::string& value) {
       // Converted first, so that "b" is accepted and the field holds "B"; later comparisons need
       // only the capitals.
       return oneOf(o.raceBots, pv::toUpper(value), {"A", "B", "C", "D"}, "--race-bots is A, B, C or D");
     }},
    {"--race-seed", "N", "", real<&Options::raceSeed>},
    {"--race-count", "N", "", integer<&Options::raceCount>},
    {"--race-shared", "0|1", "", onAtOne<&Options::raceShared>},
    {"--pen", "0|1", "", offAtZero<&Options::pen>},
    {"--auto-draft", "0|1", "", offAtZero<&Options::autoDraft>},
    {"--group-ride", "0|1", "", onAtOne<&Options::groupRide>},
    {"--commentary", "0|1", "", offAtZero<&Options::commentary>},
    {"--series-sync", "0|1", "", zeroOrOne<&Options::seriesSync>},

    {"--stream", "0|1", "", offAtZero<&Options::stream>},
    {"--stream-key", "KEY", "", text<&Options::streamKey>},
    {"--stream-url", "URL", "", text<&Options::streamUrl>},
    {"--stream-quality", "1080|720", "",
     [](Options& o, const std::string& value) {
       // 1 stands for 1080 and 0 for any other text, so "720" and a typing error give the same.
       // The default of -1 still means not given.
       o.streamQuality = value == "1080";
       return std::string();
     }},
    {"--stream-auto", "0|1", "", onAtOne<&Options::streamAuto>},
    {"--stream-seconds", "S", "", real<&Options::streamSeconds>},

    {"--capture", "FILE.png", "draw a picture without a window (PNG or .jpg), write it and FILE.json", text<&Options::capturePath>},
    {"--capture-screen", "NAME", "with --capture: a screen of the interface", text<&Options::captureScreen>},
    {"--frames", "N", "frames before the captured one (8; 1 without a graphics card)",
     [](Options& o, const std::string& value) {
       // At least one frame: "0" and "x" both give 1. The field's own 0 keeps its meaning that no
       // number was given.
       o.captureFrames = std::max(1, leadingInteger(value));
       return std::string();
     }},
    {"--time", "SECONDS", "the capture's clock (0)", real<&Options::captureTimeS>},
    {"--bench", "SECONDS", "ride for so long and write what was measured; with --capture: before the picture", real<&Options::benchSeconds>},
    {"--out", "FILE.json", "where --bench writes (bench.json)", text<&Options::outPath>},
    {"--shot", "FILE.png", "with --bench: the last picture", text<&Options::shotPath>},
    {"--stage-next", "ID", "captures: the stage behind this one", text<&Options::stageNext>},
    {"--edits-sample", "", "captures: sample edits beside the road", set<&Options::editsSample>},
    {"--kit-design", "ID", "captures: wear this design, or coach", text<&Options::kitDesign>},
    {"--kit-view", "front|side|rear", "captures: look at the rider's kit",
     [](Options& o, const std::string& value) {
       // An empty kitView means that the option wasn't given, so an empty value is refused like
       // any unknown view.
       return oneOf(o.kitView, value, {"front", "side", "rear"}, "--kit-view is front, side or rear");
     }},
    {"--kit-pitch", "R", "with --kit-view: the camera's height in radians (0)", real<&Options::kitPitch>},
    {"--kit-dist", "M", "with --kit-view: the camera's distance", real<&Options::kitDistance>},
    {"--apparel-debug", "N", "cloth: 1 normals, 2 seams and edges, 3 fabric (0)", real<&Options::apparelDebug>},
    {"--coach-gap", "M", "captures: the pace coach so far ahead", real<&Options::coachGap>},
    {"--coach", "PCT", "with --coach-gap: the coach's effort in percent of FTP (80)", real<&Options::coachPercent>},
    {"--key-test", "FILE.json", "type every key into the text fields", text<&Options::keyTestPath>},

    {"--version", "", "print the version", set<&Options::printVersion>},
    {"--update-check", "", "look for a newer version, print what was found", set<&Options::updateCheck>},
    {"--update-now", "", "the same, and install it", set<&Options::updateNow>},
    {"--update-url", "URL", "where newer versions are looked for", text<&Options::updateUrl>},
    {"--public", "", "behave as a public build: no developer settings", set<&Options::publicBuild>},
    {"--help", "", "", set<&Options::help>},
    {"-h", "", "", set<&Options::help>},
    {"/?", "", "", set<&Options::help>},
    {"--link", "URL", "", text<&Options::link>},
    {"--multi-instance", "", "", set<&Options::multiInstance>},
    {"--crash-test", "", "", set<&Options::crashTest>},
    {"--crash-check", "FILE.json", "check crash records, write the result", text<&Options::crashCheckPath>},
    {"--assoc-check", "FILE.json", "check how files open from the desktop, write the result", text<&Options::assocCheckPath>},
    {"--offline-check", "FILE.json", "check that --world rides without a network, write the result", text<&Options::offlineCheckPath>},
    {"--programs-check", "FILE.json", "", text<&Options::programsCheckPath>},
    {"--protocol-check", "FILE.json", "the same for links", text<&Options::protocolCheckPath>},
};

}  // namespace

// The rows live as long as the program, so the span and pointers to its rows may be kept.
std::span<const OptionRow> optionTable() {
  return rows;
}

}  // namespace pvw
