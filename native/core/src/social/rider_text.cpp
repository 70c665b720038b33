#include "pv/social/rider_text.h"

#include "pv/base/text.h"

namespace pv::social {
namespace {

// The two-byte C1 controls, and U+200E, U+200F, U+2028 to U+202E, U+2066 to U+2069.
bool isInvisible(std::string_view character) {
  if (character.size() == 1) return static_cast<unsigned char>(character[0]) < 0x20 || character[0] == 0x7F;
  if (character.size() == 2) return character[0] == '\xC2' && static_cast<unsigned char>(character[1]) < 0xA0;
  if (character.size() != 3 || character[0] != '\xE2') return false;
  const auto second = static_cast<unsigned char>(character[1]),
             third = static_cast<unsigned char>(character[2]);
  if (second == 0x80) return third == 0x8E || third == 0x8F || (third >= 0xA8 && third <= 0xAE);
  return second == 0x81 && third >= 0xA6 && third <= 0xA9;
}

}  // namespace

std::string shownText(std::string_view text, std::size_t limit) {
  const std::string valid = validUtf8(truncateBytes(text, limit));
  std::string kept;
  kept.reserve(valid.size());
  for (std::size_t at = 0; at < valid.size();) {
    const std::size_t end = nextCharEnd(valid, at);
    const std::string_view character = std::string_view(valid).substr(at, end - at);
    if (character == "\n" || character == "\t")
      kept += ' ';
    else if (!isInvisible(character))
      kept += character;
    at = end;
  }
  return truncateBytes(kept, limit);
}

std::string riderText(const Json& value, std::size_t limit, std::string_view fallback) {
  return shownText(jsonStringOr(value, fallback), limit);
}

}  // namespace pv::social
