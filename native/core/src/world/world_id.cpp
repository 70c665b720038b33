#include "pv/world/world_id.h"

namespace pv {

bool isWorldId(std::string_view id) {
  return !id.empty() && id != "collections" && !id.starts_with('.') &&
         id.find_first_of(std::string_view("/\\\0", 3)) == std::string_view::npos &&
         id.find("..") == std::string_view::npos;
}

bool isBuiltWorldId(std::string_view id) {
  return id.starts_with("gen-");
}

bool isGpxWorldId(std::string_view id) {
  constexpr std::string_view prefix = "gpx-";
  return id.size() == prefix.size() + 16 && id.starts_with(prefix) &&
         id.find_first_not_of("0123456789abcdef", prefix.size()) == std::string_view::npos;
}

}  // namespace pv
