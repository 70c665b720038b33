/*
 * Turns the command line into an Options and checks the result. parseOptions applies the
 * environment first, then walk hands each argument to its row of the option table or, when no row
 * claims it, to storePositional; checkWhole runs last, since it needs all options together. Every
 * step answers with a refusal text, and the first one that isn't empty ends the parse. The rest
 * are helpers: the usage text, the files to open, the server path of a given world folder and the
 * reader for instants that the table uses for --sky-time.
 */
#include "toolbox/options.h"

#include <algorithm>
#include <cstdio>

#include "pv/base/file.h"
#include "pv/base/file_kind.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/world/files.h"
#include "pv/world/world_documents.h"
#include "toolbox/environment.h"
#include "toolbox/option_table.h"

namespace pvw {
namespace {

const OptionRow* findRow(const std::string& name) {
  for (const OptionRow& row : optionTable())
    if (name == row.name) return &row;
  return nullptr;
}

// What no option claims: a route, a link, another file.
std::string storePositional(Options& options, std::string argument) {
  // The desktop may send a file's address in place of its path.
  constexpr std::string_view fileAddress = "file://";
  if (argument.starts_with("file:///")) argument = pv::percentDecode(argument.substr(fileAddress.size()));
  // A name ending in .gpx is enough to make it a route; other files are told apart by their
  // content. The length check keeps out a bare ".gpx".
  if (argument.size() > 4 && !argument.starts_with("--") && pv::toLower(argument).ends_with(".gpx")) {
    options.gpxFiles.push_back(argument);
  } else if (pv::isLinkArgument(argument)) {
    options.link = argument;
  } else if (pv::isFileArgument(argument)) {
    (pv::sniffFileKind(argument) == "gpx" ? options.gpxFiles : options.openFiles).push_back(argument);
  } else {
    return "unknown option " + argument;
  }
  return "";
}

// An updater puts words of its own on the command line, some of them with a value.
std::size_t updaterWords(const std::vector<std::string>& arguments, std::size_t i) {
  // Answers how many arguments to skip, 0 for none. A following argument counts as the value
  // unless it begins with two dashes, so --velo-x 1.2 skips two and --velo-x --offline skips one.
  if (!arguments[i].starts_with("--velo")) return 0;
  return i + 1 < arguments.size() && !arguments[i + 1].starts_with("--") ? 2 : 1;
}

std::string walk(const std::vector<std::string>& arguments, Options& options) {
  for (std::size_t i = 0; i < arguments.size();) {
    if (const std::size_t skipped = updaterWords(arguments, i)) {
      i += skipped;
      continue;
    }
    const std::string& argument = arguments[i++];
    const OptionRow* row = findRow(argument);
    std::string refusal;
    if (!row) {
      refusal = storePositional(options, argument);
    } else if (!*row->value) {
      refusal = row->store(options, "");
    } else {
      const bool missing = i == arguments.size();
      // The next argument is the value whatever it looks like. At the end of the line the row
      // still gets an empty value, so that its own refusal, such as that of --size, comes before
      // the general one below.
      refusal = row->store(options, missing ? "" : arguments[i++]);
      if (missing && refusal.empty()) refusal = "missing value for " + argument;
    }
    if (!refusal.empty()) return refusal;
  }
  return "";
}

std::string readWorldDir(Options& options) {
  std::string& folder = options.worldDir;
  while (folder.ends_with('/') || folder.ends_with('\\')) folder.pop_back();
  if (folder.empty()) return "";
  const std::string id = pv::jsonStringOr(pv::readJsonFile(pv::joinPath(folder, "manifest.json"))["id"], "");
  if (id.empty()) return "--world-dir: no manifest.json with an id in " + folder;
  // This runs after the whole line was read, so an id from --world wins wherever it stood.
  if (!options.worldGiven) options.worldId = id;
  options.worldGiven = true;
  return "";
}

std::string checkWhole(const std::vector<std::string>& arguments, Options& options) {
  if (std::string refusal = readWorldDir(options); !refusal.empty()) return refusal;
  // The fields can't tell this: --sky 1 leaves sky at its default. So the arguments themselves are
  // searched.
  const bool skyGiven = std::ranges::any_of(arguments, [](const std::string& argument) {
    return argument.starts_with("--sky") || argument == "--headlight";
  });
  // Pictures and measurements keep the packed light, or they would differ from hour to hour.
  if ((!options.capturePath.empty() || options.benchSeconds > 0) && !skyGiven) options.sky = false;

  if (options.tier != "high" && options.tier != "low") return "--tier is high or low";
  if (!options.camera.empty() && options.camera != "third" && options.camera != "far" &&
      options.camera != "first")
    return "--camera is third, far or first";
  // Also catches the 0 that a missing number in --size leaves behind.
  const auto drawable = [](int side) { return side >= 16 && side <= 16384; };
  if (!drawable(options.width) || !drawable(options.height)) return "--size out of range";
  return "";
}

// Days from 1970-01-01 in the Gregorian calendar. Years begin in March, so that the leap day is their last.
double daysSince1970(int year, int month, int day) {
  year -= month <= 2;
  // Rounds down for negative years too: -1 belongs to era -1, where plain division would give 0.
  const int era = (year >= 0 ? year : year - 399) / 400;
  const int yearOfEra = year - era * 400;
  // Counts from March as month 0: April 1 gives (153 + 2) / 5 = 31.
  const int dayOfYear = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
  const int dayOfEra = yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear;
  // An era is 400 years or 146097 days. For 1970-01-01 the sum is 4 * 146097 + 135080 - 719468 =
  // 0.
  return era * 146097.0 + dayOfEra - 719468;
}

}  // namespace

bool parseOptions(const std::vector<std::string>& arguments, Options& options, std::string& error) {
  // Must come first, so that the command line overrides the environment.
  applyEnvironmentOverrides(options);
  error = walk(arguments, options);
  if (error.empty()) error = checkWhole(arguments, options);
  return error.empty();
}

std::vector<std::string> givenFiles(const Options& options) {
  std::vector<std::string> files = options.openFiles;
  files.insert(files.end(), options.gpxFiles.begin(), options.gpxFiles.end());
  return files;
}

std::string usageText() {
  std::string text = "pelvantir [options] [link or files]\n\n";
  for (const OptionRow& row : optionTable()) {
    // Rows without help still work but aren't shown.
    if (!*row.help) continue;
    text += pv::formatString("  %-28s %s\n", (std::string(row.name) + " " + row.value).c_str(), row.help);
  }
  return text +
         "\nWithout --world the app opens on the start screen; with it, straight into that world.\n"
         "1 / 2 / 3 or C camera · Up / Down power · Esc or Space pause\n"
         "F11 or Alt+Enter fullscreen · V vsync · [ ] render scale";
}

std::optional<double> parseIsoInstant(const std::string& text) {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, length = 0;
  char separator = 0;
  // The widths keep every number within an int.
  if (std::sscanf(text.c_str(), "%6d-%6d-%6d%c%6d:%6d%n", &year, &month, &day, &separator, &hour, &minute,
                  &length) != 6)
    return std::nullopt;
  if (separator != ' ' && separator != 'T' && separator != 't') return std::nullopt;
  if (month < 1 || month > 12 || day < 1 || day > 31) return std::nullopt;

  std::string_view rest = std::string_view(text).substr(static_cast<std::size_t>(length));
  double seconds = 0;
  if (rest.starts_with(':')) {
    std::size_t used = 0;
    seconds = pv::parseNumberPrefix(rest.substr(1), used);
    rest.remove_prefix(1 + used);
  }

  int offsetMinutes = 0;
  if (rest.starts_with('+') || rest.starts_with('-')) {
    int hours = 0, minutes = 0;
    // The minutes may be missing: -05 gives -300. With +01:30 the offset is 90, and subtracting it
    // below turns 19:30 into 18:00 UTC.
    if (std::sscanf(std::string(rest.substr(1)).c_str(), "%6d:%6d", &hours, &minutes) < 1)
      return std::nullopt;
    offsetMinutes = (hours * 60 + minutes) * (rest.front() == '-' ? -1 : 1);
  } else if (rest != "Z" && rest != "z") {
    // A time without a zone ends up here as well, with nothing left in rest.
    return std::nullopt;
  }
  return (daysSince1970(year, month, day) * 86400 + hour * 3600.0 + minute * 60.0 + seconds -
          offsetMinutes * 60.0) *
         1000;
}

std::string givenWorldPath(const Options& options) {
  // Needs a finished parse, as worldId may come from the folder's manifest.
  return options.worldDir.empty() ? "" : pv::worldPath(options.worldId, "");
}

}  // namespace pvw
