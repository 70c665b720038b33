/*
 * Lays out text with Pango and records glyph places, line numbers and the edges of each character,
 * so that drawing, caret and mouse work without Pango. layoutText cleans the text, prepares a
 * Pango layout and lets a Reader walk its lines; a second pass then joins what belongs to one
 * character. Positions stay in Pango units while they are added up and become pixels when stored.
 * Units count as in UTF-16, while Pango counts bytes, and the Reader's table leads from one to the
 * other.
 */
#include <pango/pango.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/text.h"
#include "pv/base/text.h"
#include "text/glyphs.h"

namespace platform {
namespace {

constexpr std::size_t longestText = 64 * 1024;
constexpr float lineHeight = 1.33f;  // em
constexpr float baselineDown = 1.08f;

struct Unref {
  void operator()(PangoLayout* layout) const { g_object_unref(layout); }
};
using PangoLayoutOwner = std::unique_ptr<PangoLayout, Unref>;

// 10240 Pango units are 10 pixels before narrowing and 9.5 after it. toPango goes the other way,
// so that a limit of 95 pixels lets Pango fill about 100.
float toPixels(double pangoUnits) {
  return static_cast<float>(pangoUnits / PANGO_SCALE * textWidthFactor);
}
int toPango(float pixels) {
  // The cap keeps the product near 1.02e9, within an int, even for an infinite width.
  return static_cast<int>(std::min(pixels / textWidthFactor, 1.0e6f) * PANGO_SCALE);
}

int drawnWeight(int weight) {
  // 500 is drawn as 400, 650 as 600 and 800 as 700.
  return weight < 600 ? 400 : weight < 700 ? 600 : 700;
}

PangoLayoutOwner prepare(const std::string& text, const TextStyle& style) {
  PangoLayoutOwner layout(pango_layout_new(textContext()));
  PangoFontDescription* font = pango_font_description_new();
  pango_font_description_set_family_static(font, "Open Sans,DejaVu Sans");
  pango_font_description_set_weight(font, static_cast<PangoWeight>(drawnWeight(style.weight)));
  pango_font_description_set_absolute_size(font, style.size * PANGO_SCALE);
  pango_layout_set_font_description(layout.get(), font);
  pango_font_description_free(font);

  PangoAttrList* attributes = pango_attr_list_new();
  pango_attr_list_insert(attributes, pango_attr_font_features_new("tnum=1"));
  if (style.spacing != 0) {
    pango_attr_list_insert(attributes, pango_attr_letter_spacing_new(toPango(style.spacing)));
  }
  pango_layout_set_attributes(layout.get(), attributes);
  pango_attr_list_unref(attributes);

  pango_layout_set_auto_dir(layout.get(), FALSE);  // lines begin at the left in every script
  if (style.maxWidth > 0) {
    pango_layout_set_width(layout.get(), toPango(style.maxWidth));
    pango_layout_set_wrap(layout.get(), PANGO_WRAP_WORD_CHAR);
    // Without wrapping, a line that is too long ends in an ellipsis; with it, words are broken
    // only where they do not fit whole.
    if (!style.wrap) pango_layout_set_ellipsize(layout.get(), PANGO_ELLIPSIZE_END);
  }
  pango_layout_set_text(layout.get(), text.data(), static_cast<int>(text.size()));
  return layout;
}

// Walks over the lines and writes down where each glyph and each character lies.
class Reader {
 public:
  Reader(const std::string& text, const TextStyle& style, TextLayout& out)
      : text_(text), size_(style.size), spacing_(style.spacing), out_(out), unitAt_(text.size() + 1) {
    // Each byte that begins a character notes the units before it; characters of four bytes count
    // as two. For "a" and an emoji, five bytes, the table is 0, 1, 3, 3, 3 and 3 for the end. Only
    // entries at the start of a character, or at the end, are meant to be read.
    std::uint32_t units = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
      const auto byte = static_cast<unsigned char>(text[i]);
      unitAt_[i] = units;
      if ((byte & 0xC0) != 0x80) units += byte >= 0xF0 ? 2 : 1;
    }
    unitAt_[text.size()] = units;
    // Line -1 marks a unit that no run has placed; joinCharacters looks for it.
    out.units.assign(units, {.line = -1});
  }

  // Takes the lines from top to bottom: out_.lines is the number of the current line while its
  // runs are read, and goes up only afterwards. Each run starts at the x where the one before
  // ended.
  void line(const PangoLayoutLine* line) {
    double x = 0;
    for (const GSList* at = line->runs; at; at = at->next) x = run(static_cast<PangoGlyphItem*>(at->data), x);
    // Pango spaces characters apart; the space after the last one is ours.
    out_.width = std::max(out_.width, toPixels(x) + (line->runs ? spacing_ : 0));
    ++out_.lines;
  }

  // A character is what the caret steps over: a letter with its accents, both halves of a pair.
  void joinCharacters(PangoLayout* layout) {
    // Needs all lines read first, since it works on the edges that characters() stored. Pango has
    // one mark for each character, not each byte, so mark goes up once a round.
    int count = 0;
    const PangoLogAttr* marks = pango_layout_get_log_attrs_readonly(layout, &count);
    std::vector<TextLayout::Unit>& units = out_.units;
    std::uint32_t first = 0;
    int mark = 0;
    for (std::size_t byte = 0; byte < text_.size(); ++mark) {
      const std::uint32_t unit = unitAt_[byte];
      byte = pv::nextCharEnd(text_, byte);
      const std::uint32_t end = unitAt_[byte];
      if (mark < count && marks[mark].is_cursor_position) first = unit;
      if (units[unit].line < 0) {  // a line break has no run of its own
        const TextLayout::Unit before = unit > 0 ? units[unit - 1] : TextLayout::Unit{};
        units[unit] = {unit, before.line, before.trailing, before.trailing};
      }
      // Every unit since the last caret stop gets the same first unit and outer edges. If a letter
      // spans 10 to 14 and its accent 14 to 18, both end up as 10 to 18.
      for (std::uint32_t i = first; i < end; ++i) {
        units[i] = {first, units[first].line, units[first].leading, units[unit].trailing};
      }
    }
  }

 private:
  double run(PangoGlyphItem* item, double x) {
    const PangoGlyphString* glyphs = item->glyphs;
    const std::uint32_t font = fontNumber(item->item->analysis.font, size_);
    // At size 20 the second line, number 1, has its baseline at 20 * (1.33 + 1.08) = 48.2.
    const float baseline = size_ * (lineHeight * static_cast<float>(out_.lines) + baselineDown);
    const double start = x;
    for (int i = 0; i < glyphs->num_glyphs; ++i) {
      const PangoGlyphInfo& glyph = glyphs->glyphs[i];
      if (glyph.glyph != PANGO_GLYPH_EMPTY) {
        // What no font has is drawn as the font's own box, glyph 0.
        const std::uint32_t index = glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : glyph.glyph;
        out_.glyphs.push_back({font, index, toPixels(x + glyph.geometry.x_offset),
                               baseline + static_cast<float>(glyph.geometry.y_offset) / PANGO_SCALE});
      }
      // Empty glyphs are not drawn but still take their width.
      x += glyph.geometry.width;
    }
    characters(item, start, x);
    return x;
  }

  void characters(PangoGlyphItem* item, double start, double end) {
    widths_.resize(static_cast<std::size_t>(std::max(item->item->num_chars, 1)));
    pango_glyph_item_get_logical_widths(item, text_.c_str(), widths_.data());
    // An odd level runs from right to left. The first character then starts at the run's right end
    // and its leading edge lies right of its trailing one: widths 10 and 20 in a run from 0 to 30
    // give 30 to 20, then 20 to 0.
    const bool toLeft = item->item->analysis.level % 2 == 1;
    double x = toLeft ? end : start;
    std::size_t byte = static_cast<std::size_t>(item->item->offset);
    for (int i = 0; i < item->item->num_chars && byte < text_.size(); ++i) {
      const double next = toLeft ? x - widths_[i] : x + widths_[i];
      out_.units[unitAt_[byte]] = {unitAt_[byte], out_.lines, toPixels(x), toPixels(next)};
      x = next;
      byte = pv::nextCharEnd(text_, byte);
    }
  }

  const std::string& text_;
  float size_, spacing_;
  TextLayout& out_;
  std::vector<std::uint32_t> unitAt_;  // of each byte
  std::vector<int> widths_;
};

}  // namespace

TextLayout layoutText(std::string_view text, const TextStyle& style) {
  TextLayout out;
  // The layout and the Reader both use this cleaned copy, so their byte offsets agree.
  out.text = pv::validUtf8(pv::truncateBytes(text, longestText));
  std::replace(out.text.begin(), out.text.end(), '\0', ' ');
  out.size = style.size;
  // Written so that a NaN size fails too. The text then comes back without being laid out.
  if (!(style.size > 0 && style.size < 4096) || !std::isfinite(style.spacing) || std::isnan(style.maxWidth)) {
    return out;
  }
  const PangoLayoutOwner layout = prepare(out.text, style);
  Reader reader(out.text, style, out);
  for (const GSList* at = pango_layout_get_lines_readonly(layout.get()); at; at = at->next) {
    reader.line(static_cast<PangoLayoutLine*>(at->data));
  }
  reader.joinCharacters(layout.get());
  out.cut = pango_layout_is_ellipsized(layout.get());
  // The spacing added behind the last character can lead past the limit.
  if (style.maxWidth > 0 && !style.wrap) out.width = std::min(out.width, style.maxWidth);
  out.height = lineHeight * style.size * static_cast<float>(out.lines);
  out.baseline = baselineDown * style.size;
  return out;
}

TextHit TextLayout::hit(float x, float y) const {
  const int line =
      std::clamp(static_cast<int>(y / (lineHeight * std::max(size, 1.0f))), 0, std::max(lines - 1, 0));
  const Unit* nearest = nullptr;
  float distance = 0;
  for (const Unit& unit : units) {
    if (unit.line != line) continue;
    const auto [left, right] = std::minmax(unit.leading, unit.trailing);
    // Zero inside a character, otherwise the distance to its nearer edge; on a tie the earlier
    // unit stays.
    const float away = std::max({left - x, x - right, 0.0f});
    if (!nearest || away < distance) {
      nearest = &unit;
      distance = away;
    }
  }
  if (!nearest) return {};
  // Units of one character lie together and share first, so the next different one ends it. In the
  // exact middle the leading edge wins.
  const auto end = std::find_if(units.begin() + nearest->first, units.end(),
                                [&](const Unit& unit) { return unit.first != nearest->first; });
  return {static_cast<int>(nearest->first),
          static_cast<int>(end - units.begin()) - static_cast<int>(nearest->first),
          std::abs(x - nearest->trailing) < std::abs(x - nearest->leading)};
}

float TextLayout::edge(int unit, TextEdge which) const {
  if (units.empty()) return 0;
  // Units out of range are moved to the nearest end: 99 in a text of 3 units means unit 2.
  const Unit& at = units[static_cast<std::size_t>(std::clamp(unit, 0, static_cast<int>(units.size()) - 1))];
  return which == TextEdge::leading ? at.leading : at.trailing;
}

}  // namespace platform
