#include <charconv>
#include <cmath>

#include "pv/edits/edit_doc.h"

namespace pv::edits {
namespace {

// Json::dump keeps nine digits of a number; a place on the earth needs more.
void write(std::string& text, const Json& value) {
  if (value.type() == Json::Array) {
    text += '[';
    for (std::size_t i = 0; i < value.size(); ++i) {
      if (i > 0) text += ',';
      write(text, value.items()[i]);
    }
    text += ']';
  } else if (value.type() == Json::Object) {
    text += '{';
    for (const auto& [name, member] : value.members()) {
      if (text.back() != '{') text += ',';
      text += Json(name).dump() + ":";
      write(text, member);
    }
    text += '}';
  } else if (const auto number = value.asNumber(); value.type() == Json::Number && std::isfinite(*number)) {
    char digits[40];
    const bool whole = std::floor(*number) == *number && std::abs(*number) < 9e15;
    const auto end = whole ? std::to_chars(digits, digits + sizeof digits, static_cast<std::int64_t>(*number))
                           : std::to_chars(digits, digits + sizeof digits, *number);
    text.append(digits, end.ptr);
  } else {
    text += value.dump();
  }
}

}  // namespace

std::string exactJsonText(const Json& value) {
  std::string text;
  write(text, value);
  return text;
}

}  // namespace pv::edits
