#include "ui/text_edit.h"

#include <algorithm>

#include "pv/base/text.h"

namespace pvw {
namespace {

bool continues(char byte) {
  return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}

bool isWord(char c) {
  const auto byte = static_cast<unsigned char>(c);
  return byte >= 128 || (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') ||
         (byte >= 'a' && byte <= 'z') || byte == '_';
}

std::size_t characterCount(std::string_view text) {
  return text.size() - static_cast<std::size_t>(std::count_if(text.begin(), text.end(), continues));
}

// Of the character that begins with this byte.
int unitsOf(char first, bool masked) {
  return !masked && (static_cast<unsigned char>(first) & 0xF8) == 0xF0 ? 2 : 1;
}

}  // namespace

std::string TextEdit::selected() const {
  const std::size_t from = std::min(caret, anchor);
  return text.substr(from, std::max(caret, anchor) - from);
}

void TextEdit::eraseSelection() {
  const std::size_t from = std::min(caret, anchor);
  text.erase(from, std::max(caret, anchor) - from);
  caret = anchor = from;
}

void TextEdit::insert(std::string_view utf8, std::size_t byteLimit, std::size_t characterLimit) {
  std::string more;
  for (const char c : utf8) {
    if (static_cast<unsigned char>(c) > 31 && c != 127) more += c;
  }
  eraseSelection();
  const auto room = [](std::size_t limit, std::size_t used) { return limit > used ? limit - used : 0; };
  if (byteLimit > 0) more = pv::truncateBytes(more, room(byteLimit, text.size()));
  if (characterLimit > 0) more = pv::truncateCodePoints(more, room(characterLimit, characterCount(text)));
  text.insert(caret, more);
  caret = anchor = caret + more.size();
}

void TextEdit::erase(std::size_t to) {
  anchor = to;
  eraseSelection();
}

void TextEdit::move(std::size_t to, bool extend) {
  caret = to;
  if (!extend) anchor = to;
}

std::size_t nextWordEnd(std::string_view text, std::size_t position) {
  while (position < text.size() && !isWord(text[position])) ++position;
  while (position < text.size() && isWord(text[position])) ++position;
  return position;
}

std::size_t prevWordStart(std::string_view text, std::size_t position) {
  position = std::min(position, text.size());
  while (position > 0 && !isWord(text[position - 1])) --position;
  while (position > 0 && isWord(text[position - 1])) --position;
  return position;
}

int unitsBefore(std::string_view text, std::size_t position, bool masked) {
  int units = 0;
  for (std::size_t at = 0; at < std::min(position, text.size()); ++at) {
    if (!continues(text[at])) units += unitsOf(text[at], masked);
  }
  return units;
}

std::size_t positionOfUnit(std::string_view text, int unit, bool masked) {
  std::size_t at = 0;
  for (int units = 0; at < text.size() && units < unit; at = pv::nextCharEnd(text, at))
    units += unitsOf(text[at], masked);
  return at;
}

}  // namespace pvw
