/*
 * Tells by content, not by the file's name, whether something is a recording, a workout or a GPX
 * track, and sorts program arguments into links and files. sniffFileKind reads the first bytes of
 * a file and passes them to sniffContentKind, which tests the raw bytes for archive and FIT marks
 * and a lowered text for the rest. An empty answer means that nothing was recognised.
 */
#include "pv/base/file_kind.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <system_error>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/base/text_of_file.h"

namespace pv {
namespace {

constexpr std::string_view linkPrefix = "pelvantir:";
constexpr std::size_t window = 4000;           // characters: markers behind it are not seen
constexpr std::size_t readBytes = 2 * window;  // UTF-16 has two bytes a character

std::string start(std::string_view text) {
  return toLower(text.substr(0, window));
}

// "<gpx", or "<ns0:gpx" as some libraries write it.
bool opensTag(std::string_view lowered, std::string_view tag) {
  constexpr std::string_view nameCharacters = "abcdefghijklmnopqrstuvwxyz0123456789_-.:";
  // In "<ns0:gpx" the search back from "gpx" passes over "ns0:" and stops at "<", and the colon
  // just before makes it a match. "<mygpx" fails for want of a colon, "</gpx" because the slash is
  // met before the "<".
  for (std::size_t at = lowered.find(tag); at != std::string_view::npos; at = lowered.find(tag, at + 1)) {
    const std::size_t before = lowered.substr(0, at).find_last_not_of(nameCharacters);
    if (before == std::string_view::npos || lowered[before] != '<') continue;
    if (before + 1 == at || lowered[at - 1] == ':') return true;
  }
  return false;
}

bool isWorkout(const std::string& lowered) {
  return lowered.find("<workout_file") != std::string::npos ||
         lowered.find("[course header]") != std::string::npos;
}

// ZIP and gzip archives, FIT and TCX recordings.
bool holdsRides(std::string_view bytes, const std::string& lowered) {
  return bytes.starts_with("PK\x03\x04") || bytes.starts_with("\x1F\x8B") ||
         bytes.substr(0, 12).ends_with(".FIT") || opensTag(lowered, "trainingcenterdatabase");
}

}  // namespace

bool isLinkArgument(std::string_view argument) {
  // The bare prefix with nothing behind it is no link.
  return argument.size() > linkPrefix.size() &&
         equalsIgnoringCase(argument.substr(0, linkPrefix.size()), linkPrefix);
}

bool isFileArgument(const std::string& argument) {
  // Options and links are sorted out first, so a file that bears such a name is not taken for one.
  if (argument.empty() || argument.front() == '-' || argument == "/?" || isLinkArgument(argument))
    return false;
  return isFile(argument);
}

bool looksLikeWorkoutFile(std::string_view text) {
  return isWorkout(start(text));
}

std::string sniffContentKind(std::string_view bytes) {
  const std::string lowered = start(textOfFile(bytes.substr(0, readBytes)));
  if (holdsRides(bytes, lowered)) return "rides";  // first: an archive may hold its files as they are
  if (isWorkout(lowered)) return "workout";
  // Track points without a gpx tag count only beside an XML declaration.
  const bool track =
      opensTag(lowered, "gpx") || (opensTag(lowered, "trkpt") && lowered.find("<?xml") != std::string::npos);
  return track ? "gpx" : "";
}

std::string sniffFileKind(const std::string& path) {
  std::error_code unknown;
  if (!std::filesystem::is_regular_file(path, unknown)) return "";  // a pipe would hold whoever asks
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(openFile(path, "rb"), std::fclose);
  if (!file) return "";
  char bytes[readBytes];
  // A short file gives a shorter view, so the unfilled rest of the buffer is not looked at.
  return sniffContentKind({bytes, std::fread(bytes, 1, sizeof bytes, file.get())});
}

}  // namespace pv
