#include "pv/base/file_kind.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "pv/base/file.h"
#include "pv/base/text.h"

namespace pv {
namespace {

constexpr std::string_view linkPrefix = "pelvantir:";
constexpr std::size_t window = 4000;  // markers behind it are not seen

std::string start(std::string_view bytes) {
  return toLower(bytes.substr(0, window));
}

bool isWorkout(const std::string& lowered) {
  return lowered.find("<workout_file") != std::string::npos ||
         lowered.find("[course header]") != std::string::npos;
}

// ZIP and gzip archives, FIT and TCX recordings.
bool holdsRides(std::string_view bytes, const std::string& lowered) {
  return bytes.starts_with("PK\x03\x04") || bytes.starts_with("\x1F\x8B") || bytes.substr(0, 12).ends_with(".FIT") ||
         lowered.find("<trainingcenterdatabase") != std::string::npos;
}

}  // namespace

bool isLinkArgument(std::string_view argument) {
  return argument.size() > linkPrefix.size() &&
         equalsIgnoringCase(argument.substr(0, linkPrefix.size()), linkPrefix);
}

bool isFileArgument(const std::string& argument) {
  if (argument.empty() || argument.front() == '-' || argument == "/?" || isLinkArgument(argument))
    return false;
  return isFile(argument);
}

bool looksLikeWorkoutFile(std::string_view text) {
  return isWorkout(start(text));
}

std::string sniffContentKind(std::string_view bytes) {
  const std::string lowered = start(bytes);
  const auto has = [&](const char* marker) { return lowered.find(marker) != std::string::npos; };
  if (isWorkout(lowered)) return "workout";
  if (has("<gpx") || (has("<trkpt") && has("<?xml"))) return "gpx";
  return holdsRides(bytes, lowered) ? "rides" : "";
}

std::string sniffFileKind(const std::string& path) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(openFile(path, "rb"), std::fclose);
  if (!file) return "";
  char bytes[window];
  return sniffContentKind({bytes, std::fread(bytes, 1, sizeof bytes, file.get())});
}

}  // namespace pv
