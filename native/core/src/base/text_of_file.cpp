#include "pv/base/text_of_file.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <optional>

#include "pv/base/text.h"

namespace pv {
namespace {

using namespace std::string_view_literals;

std::string fromUtf16(std::string_view bytes, bool highByteFirst) {
  std::u16string units(bytes.size() / 2, u'\0');
  for (std::size_t i = 0; i < units.size(); ++i) {
    const auto first = static_cast<unsigned char>(bytes[2 * i]);
    const auto second = static_cast<unsigned char>(bytes[2 * i + 1]);
    units[i] = static_cast<char16_t>(highByteFirst ? first << 8 | second : second << 8 | first);
  }
  return toUtf8(units);
}

// "windows-1250" of <?xml version="1.0" encoding="Windows-1250"?>, or "".
std::string declaredEncoding(std::string_view bytes) {
  constexpr std::size_t longestDeclaration = 200;
  bytes.remove_prefix(std::min(bytes.find_first_not_of(" \t\r\n"), bytes.size()));
  if (!bytes.starts_with("<?xml")) return "";
  const std::string declaration = toLower(bytes.substr(0, std::min(bytes.find("?>"), longestDeclaration)));
  const std::size_t key = declaration.find("encoding");
  const std::size_t begin = declaration.find_first_of("\"'", key);
  if (key == std::string::npos || begin == std::string::npos) return "";
  const std::size_t end = declaration.find(declaration[begin], begin + 1);
  return end == std::string::npos ? "" : declaration.substr(begin + 1, end - begin - 1);
}

using UpperHalf = std::array<std::string, 128>;  // the characters of the bytes from 0x80 on

// Only encodings with one byte a character: the C library's converters for them are plain tables, and the
// name comes from outside.
std::optional<UpperHalf> upperHalfOf(std::string name) {
  constexpr std::string_view families[] = {"iso-8859-", "windows-125", "koi8-"};
  const auto begins = [&](std::string_view family) { return name.starts_with(family); };
  if (std::ranges::none_of(families, begins) || name.find('/') != std::string::npos) return std::nullopt;
  if (name == "iso-8859-1") name = "windows-1252";  // the same letters, and what such files really hold

  const iconv_t converter = iconv_open("UTF-8", name.c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
  UpperHalf characters;
  for (std::size_t i = 0; i < characters.size(); ++i) {
    char byte = static_cast<char>(0x80 + i), character[8];
    char *from = &byte, *to = character;
    std::size_t left = 1, room = sizeof character;
    const bool known = iconv(converter, &from, &left, &to, &room) != static_cast<std::size_t>(-1);
    characters[i] = known ? std::string(character, to) : "\uFFFD";
  }
  iconv_close(converter);
  return characters;
}

}  // namespace

std::string textOfFile(std::string_view bytes) {
  if (bytes.starts_with("\xFF\xFE"sv)) return fromUtf16(bytes.substr(2), false);
  if (bytes.starts_with("\xFE\xFF"sv)) return fromUtf16(bytes.substr(2), true);
  if (bytes.starts_with("<\0"sv) || bytes.starts_with("\0<"sv)) return fromUtf16(bytes, bytes[0] == '\0');
  if (bytes.starts_with("\xEF\xBB\xBF")) return validUtf8(bytes.substr(3));
  if (isUtf8(bytes)) return std::string(bytes);

  const auto upperHalf = upperHalfOf(declaredEncoding(bytes));
  if (!upperHalf) return mendUtf8(bytes);
  std::string text;
  text.reserve(bytes.size());
  for (const char c : bytes) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80)
      text += c;
    else
      text += (*upperHalf)[byte - 0x80u];
  }
  return text;
}

}  // namespace pv
