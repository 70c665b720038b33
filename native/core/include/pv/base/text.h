#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Small operations on texts. Every text is UTF-8 (files of others become it in text_of_file.h); invalid bytes
// are replaced or carried along, never refused.
namespace pv {

// printf into a string of at most 2047 bytes, cut at a character's start.
[[gnu::format(printf, 1, 2)]] std::string formatString(const char* format, ...);

// --- characters ---

std::u16string toWide(std::string_view text);
std::string toUtf8(std::u16string_view text);
// JSON and XML name a character beyond U+FFFF as two halves: the second one completes the first at the text's
// end.
void appendUtf8(std::string& text, std::uint32_t codePoint);

// The index after the character at position, and the start of the character before it.
std::size_t nextCharEnd(std::string_view text, std::size_t position);
std::size_t prevCharStart(std::string_view text, std::size_t position);

// The longest beginning of at most limit bytes, or of at most limit characters, that ends between characters.
std::string truncateBytes(std::string_view text, std::size_t limit);
std::string truncateCodePoints(std::string_view text, std::size_t limit);
bool isUtf8(std::string_view text);
// With every invalid byte replaced by U+FFFD.
std::string validUtf8(std::string_view text);
// For a text of unknown encoding: windows-1252 when not one character beyond ASCII is UTF-8, else validUtf8.
std::string mendUtf8(std::string_view text);

// --- words ---

// ASCII letters only, independent of the locale.
std::string toLower(std::string_view text);
std::string toUpper(std::string_view text);
bool equalsIgnoringCase(std::string_view a, std::string_view b);
std::string trimText(std::string_view text);  // without blanks, tabs and line ends around it
std::vector<std::string> splitText(std::string_view text, char separator);
// Text put in by a replacement is not searched again. from must not be empty.
std::string replaceAll(std::string text, std::string_view from, std::string_view to);

// The one percent-encoder: ASCII letters, digits and the characters in kept stay, every other byte becomes
// "%XX". An id or a text from outside goes into a URL only through it.
inline constexpr std::string_view urlUnreserved = "-._~";
std::string percentEncode(std::string_view text, std::string_view kept = urlUnreserved);
// A "%" without two hexadecimal digits stays as it is.
std::string percentDecode(std::string_view text);

std::string toHex(const void* bytes, std::size_t count);  // lower case

}  // namespace pv
