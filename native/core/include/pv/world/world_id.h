#pragma once
#include <string_view>

// What the id of a world tells. Ids come from outside and become folders: ask before one is put into a path.
namespace pv {

bool isWorldId(std::string_view id);
bool isBuiltWorldId(std::string_view id);  // a rider had it built, from a land or a road
bool isGpxWorldId(
    std::string_view id);  // a road of the rider's own: "gpx-" and 16 lower-case hexadecimal digits

}  // namespace pv
