#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// What riders share with each other: a workout, a training plan or a road, each known by its share id.
namespace pv {

// "wk-", "pg-" or "rt-" and 16 lower-case hexadecimal digits. To be asked before an id is used for anything.
bool isShareId(std::string_view id);

// "workout", "program" or "route" by the id's beginning alone, "" for any other.
std::string_view shareKind(std::string_view id);

// What is uploaded: a title, a line about it and the thing itself.
Json shareBody(const std::string& title, const std::string& summary, const Json& body);
Json routeShareBody(const Json& routeDocument, const std::string& title, const std::string& summary);

std::string workoutSummary(const std::string& duration, double intensity);  // 1: an effort at FTP
std::string programSummary(std::int32_t workouts, std::int32_t weeks);

// Who may see it: the ids of the groups that it is shared with, and their names in a line.
Json audienceBody(const std::vector<std::string>& groupIds);

}  // namespace pv
