#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// Editing a line of text: places are bytes, always between characters. Knows no widget.
namespace pvw {

struct TextEdit {
  std::string& text;
  std::size_t caret = 0, anchor = 0;  // the selection lies between them

  std::string selected() const;
  void eraseSelection();
  // Control characters are dropped. What exceeds the limits is cut at a character's start; 0 for no limit.
  void insert(std::string_view utf8, std::size_t byteLimit, std::size_t characterLimit = 0);
  void erase(std::size_t to);  // from the caret, in either direction
  void move(std::size_t to, bool extend);
};

std::size_t nextWordEnd(std::string_view text, std::size_t position);
std::size_t prevWordStart(std::string_view text, std::size_t position);

// Places in a layout count UTF-16 units; a masked text shows one sign for each character.
int unitsBefore(std::string_view text, std::size_t position, bool masked);
std::size_t positionOfUnit(std::string_view text, int unit, bool masked);

}  // namespace pvw
