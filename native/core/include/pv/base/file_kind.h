#pragma once
#include <string>
#include <string_view>

// What an argument of the program or a file dropped on it is. Files are told by their content, not by their
// names: riders keep routes as ".txt" and workouts as ".gpx".
namespace pv {

bool isLinkArgument(std::string_view argument);  // "pelvantir:" and something behind it

// An existing file, no folder, no link and no option.
bool isFileArgument(const std::string& argument);

// A ZWO, ERG or MRC workout.
bool looksLikeWorkoutFile(std::string_view text);

// "gpx", "workout", "rides" (an archive or a recording of a ride), or "" for everything else, unreadable files included. A file that could be both is a
// workout.
std::string sniffFileKind(const std::string& path);
std::string sniffContentKind(std::string_view bytes);

}  // namespace pv
