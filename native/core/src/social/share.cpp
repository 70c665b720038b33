#include "pv/social/share.h"

namespace pv {

bool isShareId(std::string_view id) {
  constexpr std::size_t prefix = 3, digits = 16;
  return id.size() == prefix + digits && !shareKind(id).empty() &&
         id.find_first_not_of("0123456789abcdef", prefix) == std::string_view::npos;
}

std::string_view shareKind(std::string_view id) {
  if (id.starts_with("wk-")) return "workout";
  if (id.starts_with("pg-")) return "program";
  if (id.starts_with("rt-")) return "route";
  return "";
}

}  // namespace pv
