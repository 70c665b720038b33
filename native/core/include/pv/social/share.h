#pragma once
#include <string_view>

// What riders share with each other: a workout, a training plan or a road, each known by its share id.
namespace pv {

// "wk-", "pg-" or "rt-" and 16 lower-case hexadecimal digits. To be asked before an id is used for anything.
bool isShareId(std::string_view id);

// "workout", "program" or "route" by the id's beginning alone, "" for any other.
std::string_view shareKind(std::string_view id);

}  // namespace pv
