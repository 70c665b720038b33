#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Texts laid out for drawing and measuring. Needs no display and no GPU. Main thread only.
namespace platform {

struct TextStyle {
  float size = 16;     // of the em in pixels, any fraction
  int weight = 400;    // 400, 600 or 700
  float maxWidth = 0;  // 0 or less: no limit
  // Off: one line, cut with "…" at the limit. On: lines end between words, inside one only when it is longer
  // than a line. A line break in the text counts either way.
  bool wrap = false;
  float spacing = 0;  // extra pixels after every character, the last one too
};

// Places count UTF-16 units, so an emoji is two.
struct TextHit {
  int unit = 0;           // the character's first unit
  int length = 0;         // its units; 0 when there is no text
  bool trailing = false;  // its second half was hit, in reading direction
};
enum class TextEdge { leading, trailing };

// A text that stands ready to be drawn. Every line is 1.33 em high with its baseline 1.08 em from its top,
// whatever font is behind it.
struct TextLayout {
  std::string text;  // as it was given
  float size = 0;
  float width = 0;     // with trailing blanks; at most the limit for a single line
  float height = 0;    // of all lines
  float baseline = 0;  // of the first line, from the top
  int lines = 0;
  bool cut = false;  // ends in "…"

  TextHit hit(float x, float y) const;  // the nearest character
  float edge(int unit, TextEdge edge) const;

  struct Glyph {
    std::uint32_t font = 0;  // see fontName
    std::uint32_t index = 0;
    float x = 0, y = 0;  // of its origin on the baseline
  };
  std::vector<Glyph> glyphs;

  struct Unit {               // of each UTF-16 unit of the text
    std::uint32_t first = 0;  // of the character that it belongs to
    std::int32_t line = 0;
    float leading = 0, trailing = 0;  // trailing < leading in text that runs to the left
  };
  std::vector<Unit> units;
};

// Invalid UTF-8 becomes replacement signs; a text is cut at 64 KiB.
TextLayout layoutText(std::string_view text, const TextStyle& style);

std::string fontName(std::uint32_t font);  // "Open Sans Semibold"
// Why the shipped fonts are not in use; empty when they are.
std::string fontNote();
// Shipped fonts alone, for tests and captures: the same picture on every machine. Before the first layout.
void useShippedFontsOnly();

}  // namespace platform
