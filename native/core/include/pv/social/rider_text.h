#pragma once
#include <cstddef>
#include <string>
#include <string_view>

#include "pv/base/json.h"

// What other riders wrote, as it may stand on a screen.
namespace pv::social {

// How long the parts of an answer may be, in bytes.
inline constexpr std::size_t longestId = 200, longestName = 120, longestTitle = 200, longestText = 4000;

// Valid UTF-8 of at most so many bytes. Line ends become blanks; control characters and marks that turn the
// direction of the writing are dropped, since they would change the texts around it.
std::string shownText(std::string_view text, std::size_t limit);
std::string riderText(const Json& value, std::size_t limit, std::string_view fallback = {});

}  // namespace pv::social
