/*
 * Cleans the text of a mark and counts its characters as a reader would see them. One pass serves
 * both public functions: it widens the UTF-8, joins pairs into code points, drops the unseen ones
 * and stops at longestMarkText. The length therefore fits the cleaned text, not the raw input.
 */
#include <algorithm>
#include <iterator>

#include "pv/apparel/garment_manifest.h"
#include "pv/base/text.h"

namespace pv::apparel {
namespace {

// Both ends belong to the range.
struct Range {
  char32_t first, last;
};

// Controls, signs without a picture, private characters, and what stands for damaged text.
constexpr Range unseen[] = {{0, 0x1F},          {0x7F, 0x7F},       {0x85, 0x85},        {0xAD, 0xAD},
                            {0x600, 0x605},     {0x61C, 0x61C},     {0x6DD, 0x6DD},      {0x70F, 0x70F},
                            {0x8E2, 0x8E2},     {0x180E, 0x180E},   {0x200B, 0x200F},    {0x2028, 0x202E},
                            {0x2060, 0x2064},   {0x2066, 0x206F},   {0xE000, 0xF8FF},    {0xFEFF, 0xFEFF},
                            {0xFFF9, 0xFFFB},   {0xFFFD, 0xFFFD},   {0x110BD, 0x110BD},  {0x110CD, 0x110CD},
                            {0x13430, 0x1343F}, {0x1BCA0, 0x1BCA3}, {0x1D173, 0x1D17A},  {0xE0001, 0xE0001},
                            {0xE0020, 0xE007F}, {0xF0000, 0xFFFFD}, {0x100000, 0x10FFFD}};
// Accents and the like, which sit on the character before them.
constexpr Range riding[] = {{0x300, 0x36F},   {0x1AB0, 0x1AFF}, {0x1DC0, 0x1DFF},   {0x20D0, 0x20FF},
                            {0xFE00, 0xFE0F}, {0xFE20, 0xFE2F}, {0x1F3FB, 0x1F3FF}, {0xE0100, 0xE01EF}};

template <std::size_t count>
bool within(const Range (&ranges)[count], char32_t c) {
  return std::any_of(std::begin(ranges), std::end(ranges),
                     [&](const Range& range) { return c >= range.first && c <= range.last; });
}

struct MarkText {
  std::string text = {};
  int length = 0;
};

MarkText readMarkText(std::string_view text) {
  const std::u16string units = toWide(text);
  MarkText out;
  for (std::size_t i = 0; i < units.size(); ++i) {
    char32_t c = units[i];
    // D83D followed by DE00 gives 0x1F600. toWide writes a first half only together with its
    // second, so the next unit can be used without a test.
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < units.size())
      c = 0x10000 + ((c - 0xD800) << 10) + (units[++i] - 0xDC00u);
    // Damaged bytes arrive from toWide as U+FFFD, which is in the table, so they vanish here and
    // cost no length.
    if (within(unseen, c)) continue;
    // An accent adds no length, so "e" with U+0301 counts as one. At the very start there is
    // nothing to sit on, and it counts itself.
    if (out.length == 0 || !within(riding, c)) {
      // Tested when a further character begins, not when the limit is reached, so accents on the
      // last one still get in.
      if (out.length == longestMarkText) break;
      ++out.length;
    }
    appendUtf8(out.text, c);
  }
  return out;
}

}  // namespace

std::string cleanMarkText(std::string_view text) {
  return readMarkText(text).text;
}
int markTextLength(std::string_view text) {
  return readMarkText(text).length;
}

}  // namespace pv::apparel
