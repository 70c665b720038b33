/*
 * Converts text between UTF-8, UTF-16 and Windows-1252, and cuts, checks and repairs UTF-8 without
 * splitting its characters. Decoding goes through characterAt, which always answers a length of at
 * least one, so the loops that step by it come to an end even on damaged text. Encoding goes
 * through appendUtf8, which also joins the two halves of a pair when they arrive in separate
 * calls.
 */
#include "pv/base/text.h"

namespace pv {

namespace {

constexpr std::uint32_t replacement = 0xFFFD;

bool continues(char c) {
  return (static_cast<unsigned char>(c) & 0xC0) == 0x80;
}

// The defaults describe one invalid byte, which is what an empty pair of braces answers below.
struct Character {
  std::uint32_t codePoint = replacement;
  std::size_t length = 1;
  bool valid = false;
};

// The character at position, which must lie in the text. An invalid byte counts as one character, and so does
// half of a pair.
Character characterAt(std::string_view text, std::size_t position) {
  const auto lead = static_cast<unsigned char>(text[position]);
  if (lead < 0x80) return {lead, 1, true};
  const std::size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
  // Leads below 0xC2 are continuation bytes or could only spell ASCII the long way; those above
  // 0xF4 lie beyond the last code point. The last test keeps the loop inside the text.
  if (lead < 0xC2 || lead > 0xF4 || length > text.size() - position) return {};
  // Keeps the payload bits of the lead: the mask is 0x1F for two bytes, 0x0F for three and 0x07
  // for four.
  std::uint32_t codePoint = lead & (0x7Fu >> length);
  for (std::size_t i = 1; i < length; ++i) {
    if (!continues(text[position + i])) return {};
    codePoint = codePoint << 6 | (static_cast<unsigned char>(text[position + i]) & 0x3F);
  }
  // Indexed by length, this refuses characters spelt with too many bytes: E0 80 80 would give 0,
  // and three bytes must reach 0x800.
  constexpr std::uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
  if (codePoint < smallest[length] || codePoint > 0x10FFFF) return {};
  // Half of a pair is skipped whole, so it yields one replacement sign, not three.
  if (codePoint >= 0xD800 && codePoint < 0xE000) return {replacement, length, false};
  return {codePoint, length, true};
}

// Takes the first half of a pair off the text's end and answers it, or 0.
std::uint32_t takeFirstHalf(std::string& text) {
  if (text.size() < 3) return 0;
  const auto byte = [&](std::size_t fromEnd) {
    return static_cast<std::uint32_t>(static_cast<unsigned char>(text[text.size() - fromEnd]));
  };
  // ED followed by A0 to AF is how the first halves, D800 to DBFF, look in three bytes.
  if (byte(3) != 0xED || (byte(2) & 0xF0) != 0xA0) return 0;
  const std::uint32_t half = 0xD000 | (byte(2) & 0x3F) << 6 | (byte(1) & 0x3F);
  text.resize(text.size() - 3);
  return half;
}

// Just the bytes 0x80 to 0x9F need the table; the others equal their code points.
std::string fromWindows1252(std::string_view bytes) {
  constexpr std::u16string_view from0x80 = u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ";
  static_assert(from0x80.size() == 32);
  std::string text;
  text.reserve(bytes.size());
  for (const char c : bytes) {
    const auto byte = static_cast<unsigned char>(c);
    appendUtf8(text, byte >= 0x80 && byte < 0xA0 ? from0x80[byte - 0x80u] : byte);
  }
  return text;
}

}  // namespace

void appendUtf8(std::string& text, std::uint32_t codePoint) {
  // D83D alone is written as ED A0 BD. When DE00 follows, those three bytes are taken back and F0
  // 9F 98 80 is written for U+1F600. A half that stays alone remains as three bytes, which isUtf8
  // refuses.
  if (codePoint >= 0xDC00 && codePoint < 0xE000) {
    if (const std::uint32_t first = takeFirstHalf(text))
      codePoint = 0x10000 + ((first - 0xD800) << 10) + (codePoint - 0xDC00);
  }
  const auto tail = [&](int shift) { text += static_cast<char>(0x80 | (codePoint >> shift & 0x3F)); };
  if (codePoint < 0x80) {
    text += static_cast<char>(codePoint);
  } else if (codePoint < 0x800) {
    text += static_cast<char>(0xC0 | codePoint >> 6);
    tail(0);
  } else if (codePoint < 0x10000) {
    text += static_cast<char>(0xE0 | codePoint >> 12);
    tail(6);
    tail(0);
  } else {
    text += static_cast<char>(0xF0 | (codePoint >> 18 & 7));
    tail(12);
    tail(6);
    tail(0);
  }
}

std::u16string toWide(std::string_view text) {
  std::u16string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size();) {
    const Character character = characterAt(text, i);
    i += character.length;
    if (character.codePoint < 0x10000) {
      out += static_cast<char16_t>(character.codePoint);
    } else {
      // 0xD7C0 is 0xD800 less the 0x40 that 0x10000 leaves after the shift: U+1F600 gives 0x7D,
      // and so D83D.
      out += static_cast<char16_t>(0xD7C0 + (character.codePoint >> 10));
      out += static_cast<char16_t>(0xDC00 | (character.codePoint & 0x3FF));
    }
  }
  return out;
}

std::string toUtf8(std::u16string_view text) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); ++i) {
    const std::uint32_t unit = text[i];
    const std::uint32_t next = i + 1 < text.size() ? text[i + 1] : 0;
    if (unit >= 0xD800 && unit < 0xDC00 && next >= 0xDC00 && next < 0xE000) {
      appendUtf8(out, 0x10000 + ((unit - 0xD800) << 10) + (next - 0xDC00));
      ++i;
    } else {
      // Lone halves are replaced before they reach appendUtf8, so two of them cannot be joined
      // there.
      appendUtf8(out, unit >= 0xD800 && unit < 0xE000 ? replacement : unit);
    }
  }
  return out;
}

// Moves at least one byte and then past continuation bytes, without checking that they form a
// character. In "aé" position 1 leads to 3.
std::size_t nextCharEnd(std::string_view text, std::size_t position) {
  if (position >= text.size()) return text.size();
  do ++position;
  while (position < text.size() && continues(text[position]));
  return position;
}

std::size_t prevCharStart(std::string_view text, std::size_t position) {
  if (position > text.size()) position = text.size();
  if (position == 0) return 0;
  do --position;
  while (position > 0 && continues(text[position]));
  return position;
}

// The limit counts bytes, and the cut moves back to the start of a character: "aé" cut to 2 bytes
// gives "a".
std::string truncateBytes(std::string_view text, std::size_t limit) {
  if (text.size() <= limit) return std::string(text);
  // A run of continuation bytes longer than any character is no character: cut it anywhere.
  std::size_t end = limit;
  while (end > 0 && limit - end < 4 && continues(text[end])) --end;
  return std::string(text.substr(0, continues(text[end]) ? limit : end));
}

// Counts as characterAt does, so each invalid byte uses up one of the limit.
std::string truncateCodePoints(std::string_view text, std::size_t limit) {
  std::size_t end = 0;
  for (; limit > 0 && end < text.size(); --limit) end += characterAt(text, end).length;
  return std::string(text.substr(0, end));
}

bool isUtf8(std::string_view text) {
  std::size_t i = 0;
  while (true) {
    while (i < text.size() && static_cast<unsigned char>(text[i]) < 0x80) ++i;
    // Must come before characterAt, which needs a position inside the text.
    if (i == text.size()) return true;
    const Character character = characterAt(text, i);
    if (!character.valid) return false;
    i += character.length;
  }
}

std::string validUtf8(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (std::size_t i = 0; i < text.size();) {
    const Character character = characterAt(text, i);
    if (character.valid) {
      out.append(text, i, character.length);
    } else {
      appendUtf8(out, replacement);
    }
    i += character.length;
  }
  return out;
}

std::string mendUtf8(std::string_view text) {
  for (std::size_t i = 0; i < text.size();) {
    const Character character = characterAt(text, i);
    // One sequence of several bytes is taken as a sign of UTF-8 with damage, and just the bad
    // parts are replaced. Without any, the text is read as Windows-1252: a final E9 after "caf"
    // becomes "é", and plain ASCII comes out unchanged.
    if (character.length > 1) return validUtf8(text);
    i += character.length;
  }
  return fromWindows1252(text);
}

}  // namespace pv
