/*
 * Gives fonts small numbers and turns a number and glyph index into a coverage picture with
 * FreeType. Layout code works with the shared Pango context and trades each Pango font for a
 * number through fontNumber; drawGlyph later takes that number, so no Pango object is needed for
 * drawing. Both sides meet in one process-wide table, made on first use. A number is a place in a
 * vector that only grows, so it stays good for the whole run.
 */
#include "text/glyphs.h"

#include <ft2build.h>
#include <pango/pangofc-fontmap.h>
#include <pango/pangoft2.h>

#include <cmath>
#include <map>
#include <string>

#include "platform/text.h"
#include "text/font_files.h"
#include FT_FREETYPE_H

namespace platform {
namespace {

struct Font {
  FT_Face face = nullptr;
  int size = 0;  // in 1/64 pixel
  std::string name;
};

// Lives as long as the process: layouts name fonts by their number here.
struct Fonts {
  FT_Library library = nullptr;
  PangoContext* context = nullptr;
  std::map<std::pair<std::string, int>, FT_Face> faces;  // by file and index
  // Pango fonts with the same file, face index and size share one number through this map.
  std::map<std::pair<FT_Face, int>, std::uint32_t> numbers;
  std::vector<Font> fonts;

  Fonts() {
    FT_Init_FreeType(&library);
    PangoFontMap* map = pango_ft2_font_map_new();
    // At 72 dots an inch a point is a pixel, so sizes need no conversion.
    pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 72, 72);
    pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), fontConfig());
    context = pango_font_map_create_context(map);
    pango_context_set_round_glyph_positions(context, FALSE);
    pango_context_set_language(context, pango_language_from_string("en"));
    g_object_unref(map);
  }

  FT_Face face(const std::string& file, int index) {
    const auto [at, isNew] = faces.try_emplace({file, index}, nullptr);
    // A file that cannot be opened stays in the map as null: it is tried once, and drawGlyph gives
    // an empty picture for it.
    if (isNew && FT_New_Face(library, file.c_str(), index, &at->second) != 0) at->second = nullptr;
    return at->second;
  }
};

Fonts& fonts() {
  static Fonts& only = *new Fonts;  // never torn down: other statics may still hold layouts
  return only;
}

}  // namespace

PangoContext* textContext() {
  return fonts().context;
}

std::uint32_t fontNumber(PangoFont* font, float size) {
  static const GQuark mark = g_quark_from_static_string("pelvantir-font");
  // The number is kept on the font plus one, because null means that nothing is set: 0 is stored
  // as 1. A marked font keeps its first number whatever size is passed later.
  if (void* known = g_object_get_qdata(G_OBJECT(font), mark)) return GPOINTER_TO_UINT(known) - 1;

  const FcPattern* pattern = pango_fc_font_get_pattern(PANGO_FC_FONT(font));
  int index = 0;
  FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
  Fonts& all = fonts();
  const FT_Face face = all.face(patternText(pattern, FC_FILE), index);
  const int units = static_cast<int>(std::lround(size * 64));
  const auto [at, isNew] =
      all.numbers.try_emplace({face, units}, static_cast<std::uint32_t>(all.fonts.size()));
  if (isNew) all.fonts.push_back({face, units, patternText(pattern, FC_FULLNAME)});
  g_object_set_qdata(G_OBJECT(font), mark, GUINT_TO_POINTER(at->second + 1));
  return at->second;
}

GlyphPicture drawGlyph(std::uint32_t font, std::uint32_t index, int quarter) {
  GlyphPicture picture;
  if (font >= fonts().fonts.size()) return picture;
  const Font& which = fonts().fonts[font];
  if (!which.face || FT_Set_Char_Size(which.face, 0, which.size, 72, 72) != 0) return picture;
  // FreeType takes 16.16 fixed point: 0.95 becomes 62259 of 65536. The shift is added after the
  // matrix, so it is not narrowed; quarter 3 gives 48/64, three quarters of a pixel.
  FT_Matrix narrower{static_cast<FT_Fixed>(textWidthFactor * 65536), 0, 0, 65536};
  FT_Vector shift{quarter * 16, 0};
  FT_Set_Transform(which.face, &narrower, &shift);
  // Light hinting moves outlines up and down only: even lines, and places as they were laid out.
  if (FT_Load_Glyph(which.face, index, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0) return picture;
  const FT_GlyphSlot slot = which.face->glyph;
  if (slot->bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return picture;
  picture.left = slot->bitmap_left;
  // FreeType counts upwards from the baseline and the picture downwards, so 10 above becomes -10.
  picture.top = -slot->bitmap_top;
  picture.width = static_cast<int>(slot->bitmap.width);
  picture.height = static_cast<int>(slot->bitmap.rows);
  picture.coverage.reserve(static_cast<std::size_t>(picture.width) * picture.height);
  for (int row = 0; row < picture.height; ++row) {
    // Rows in FreeType's buffer lie pitch bytes apart, which may be more than the width; coverage
    // holds them without gaps.
    const unsigned char* from = slot->bitmap.buffer + row * slot->bitmap.pitch;
    picture.coverage.insert(picture.coverage.end(), from, from + picture.width);
  }
  return picture;
}

std::string fontName(std::uint32_t font) {
  return font < fonts().fonts.size() ? fonts().fonts[font].name : std::string();
}

}  // namespace platform
