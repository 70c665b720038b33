/*
 * Draws short texts into a mask of coverage bytes with installed faces, one character after the
 * other, without kerning or joined letters. Lettering::pick asks fontconfig for a face, gathers
 * the files it is spread over and hands them to a FreeTypeLettering. Measuring and drawing both go
 * through eachGlyph, so their advances agree. Characters that the open faces lack make it open
 * further ones while it works.
 */
#include "platform/lettering.h"

#include <ft2build.h>
#include <glib.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "pv/base/text.h"
#include "text/font_files.h"
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

namespace platform {
namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// A property that is missing or of another type gives the fallback.
int number(const FcPattern* pattern, const char* property, int fallback) {
  int value = fallback;
  return FcPatternGetInteger(pattern, property, 0, &value) == FcResultMatch ? value : fallback;
}

// The installed face that is nearest to the wanted one.
Pattern nearestFace(const std::string& family, int weight, bool condensed) {
  Pattern wanted(FcPatternCreate(), FcPatternDestroy);
  const auto add = [&](const char* name) {
    FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
  };
  add(family.c_str());
  // A condensed wish gets no second family, as pick looks for another condensed face itself.
  if (!condensed) add("Open Sans");
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, FcWeightFromOpenType(weight));
  FcPatternAddInteger(wanted.get(), FC_WIDTH, condensed ? FC_WIDTH_CONDENSED : FC_WIDTH_NORMAL);
  FcPatternAddInteger(wanted.get(), FC_SLANT, FC_SLANT_ROMAN);
  // Fills in what the pattern leaves open; FcFontMatch expects this to be done before it.
  FcDefaultSubstitute(wanted.get());
  FcResult result = FcResultNoMatch;
  return {FcFontMatch(fontConfig(), wanted.get(), &result), FcPatternDestroy};
}

// A condensed bold face of any name.
Pattern anyCondensed() {
  // An empty pattern matches every font.
  Pattern all(FcPatternCreate(), FcPatternDestroy);
  // Listed faces carry only these properties, so one that is tested below has to be named here.
  FcObjectSet* properties = FcObjectSetBuild(FC_FAMILY, FC_WEIGHT, FC_WIDTH, FC_SLANT, FC_SCALABLE, nullptr);
  FcFontSet* faces = FcFontList(fontConfig(), all.get(), properties);
  FcObjectSetDestroy(properties);
  Pattern found(nullptr, FcPatternDestroy);
  for (int i = 0; faces && i < faces->nfont && !found; ++i) {
    FcPattern* face = faces->fonts[i];
    if (number(face, FC_WIDTH, FC_WIDTH_NORMAL) <= FC_WIDTH_SEMICONDENSED &&
        number(face, FC_WEIGHT, 0) >= FC_WEIGHT_BOLD && number(face, FC_SLANT, 0) == FC_SLANT_ROMAN) {
      // The set owns its faces and is destroyed below, so the result must be a copy.
      found.reset(FcPatternDuplicate(face));
    }
  }
  if (faces) FcFontSetDestroy(faces);
  return found;
}

// A face may be spread over several files, one for each group of scripts.
std::vector<std::string> filesOf(const FcPattern* face) {
  Pattern same(FcPatternCreate(), FcPatternDestroy);
  FcPatternAddString(same.get(), FC_FAMILY,
                     reinterpret_cast<const FcChar8*>(patternText(face, FC_FAMILY).c_str()));
  FcPatternAddInteger(same.get(), FC_WEIGHT, number(face, FC_WEIGHT, FC_WEIGHT_REGULAR));
  FcPatternAddInteger(same.get(), FC_WIDTH, number(face, FC_WIDTH, FC_WIDTH_NORMAL));
  FcPatternAddInteger(same.get(), FC_SLANT, number(face, FC_SLANT, FC_SLANT_ROMAN));
  FcObjectSet* properties = FcObjectSetBuild(FC_FILE, nullptr);
  FcFontSet* set = FcFontList(fontConfig(), same.get(), properties);
  FcObjectSetDestroy(properties);
  std::vector<std::string> files;
  for (int i = 0; set && i < set->nfont; ++i) files.push_back(patternText(set->fonts[i], FC_FILE));
  if (set) FcFontSetDestroy(set);
  // Settles which file comes first, as fontconfig promises no order. The first one that opens is
  // faces_[0], which gives the cap height and stands in for missing characters.
  std::sort(files.begin(), files.end());
  return files;
}

std::u32string characters(std::string_view text) {
  // GLib's stepping functions expect valid UTF-8 and could run past the end without this.
  const std::string valid = pv::validUtf8(text);
  std::u32string out;
  for (const char *at = valid.data(), *end = at + valid.size(); at < end; at = g_utf8_next_char(at)) {
    out.push_back(g_utf8_get_char(at));
  }
  return out;
}

// The heaviest installed face that has a character.
Pattern faceFor(char32_t character) {
  Pattern wanted(FcPatternCreate(), FcPatternDestroy);
  FcCharSet* const needed = FcCharSetCreate();
  FcCharSetAddChar(needed, character);
  FcPatternAddCharSet(wanted.get(), FC_CHARSET, needed);
  FcCharSetDestroy(needed);
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, FC_WEIGHT_BLACK);
  FcDefaultSubstitute(wanted.get());
  FcResult result = FcResultNoMatch;
  // This is the nearest match and may still lack the character, so faceWith looks again after
  // opening it.
  return {FcFontMatch(fontConfig(), wanted.get(), &result), FcPatternDestroy};
}

// Other methods rely on faces_[0], so an object for which empty() is true must not be used; pick
// gives none out. Even const methods may add to faces_ and overwrite FreeType's glyph slots, so
// one object cannot serve two threads at once.
class FreeTypeLettering final : public Lettering {
 public:
  FreeTypeLettering(std::string name, const std::vector<std::string>& files, int emPixels)
      : name_(std::move(name)), em_(emPixels) {
    if (FT_Init_FreeType(&library_) != 0) return;
    // Files that do not open are left out.
    for (const std::string& file : files) open(file, 0);
  }
  ~FreeTypeLettering() override { FT_Done_FreeType(library_); }
  FreeTypeLettering(const FreeTypeLettering&) = delete;
  bool empty() const { return faces_.empty(); }

  const std::string& faceName() const override { return name_; }

  float capHeight() const override {
    const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(faces_[0], FT_SFNT_OS2));
    const float size = static_cast<float>(em_);
    // The cap height is in the OS/2 table only from version 2 on. With 1462 of 2048 units and an
    // em of 100 pixels the result is about 71.4; without a usable value it is 70.
    if (!table || table->version < 2 || table->sCapHeight <= 0 || faces_[0]->units_per_EM == 0)
      return 0.7f * size;
    return size * static_cast<float>(table->sCapHeight) / static_cast<float>(faces_[0]->units_per_EM);
  }

  int width(std::string_view text, int spacing) const override {
    int x = 0;
    // The spacing after the last glyph counts too: three advances of 10 with spacing 2 make 36.
    eachGlyph(text, FT_LOAD_DEFAULT, [&](FT_GlyphSlot, int advance) { x += advance + spacing; });
    return x;
  }

  void draw(std::string_view text, int spacing, int x, int baseline, std::span<std::uint8_t> mask,
            int maskWidth) const override {
    if (maskWidth <= 0) return;
    // Only whole rows count: 1000 bytes at width 300 are 3 rows.
    const int maskHeight = static_cast<int>(mask.size() / static_cast<std::size_t>(maskWidth));
    eachGlyph(text, FT_LOAD_RENDER, [&](FT_GlyphSlot slot, int advance) {
      const FT_Bitmap& picture = slot->bitmap;
      const int left = x + slot->bitmap_left, top = baseline - slot->bitmap_top;
      // Both loops run only over the part of the picture inside the mask. With top at -3 the first
      // three rows are skipped.
      for (int row = std::max(0, -top); row < std::min<int>(picture.rows, maskHeight - top); ++row) {
        const std::uint8_t* from = picture.buffer + row * picture.pitch;
        std::uint8_t* to = mask.data() + static_cast<std::ptrdiff_t>(top + row) * maskWidth;
        for (int column = std::max(0, -left); column < std::min<int>(picture.width, maskWidth - left);
             ++column) {
          // Where glyphs overlap, the stronger coverage stays, so a faint edge does not wipe out
          // its neighbour.
          to[left + column] = std::max(to[left + column], from[column]);
        }
      }
      x += advance + spacing;
    });
  }

 private:
  void open(const std::string& file, int index) const {
    FT_Face face = nullptr;
    if (FT_New_Face(library_, file.c_str(), index, &face) != 0) return;
    FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(em_));
    faces_.push_back(face);
  }

  // Names come in more scripts than one face has. Those that join their letters from right to left stay out: one
  // glyph behind the other they would be no words.
  FT_Face faceWith(char32_t character) const {
    // Index 0 is the glyph for missing characters.
    const auto has = [&](FT_Face face) { return FT_Get_Char_Index(face, character) != 0; };
    auto found = std::ranges::find_if(faces_, has);
    // Characters from 0x590 to 0x8FF open no new face, but a face that is already open and has
    // them is used.
    if (found == faces_.end() && !(character >= 0x590 && character < 0x900)) {
      if (const Pattern other = faceFor(character))
        open(patternText(other.get(), FC_FILE), number(other.get(), FC_INDEX, 0));
      // Opening may have failed or brought a face without the character, hence the second search.
      // If it fails too, the first face draws its missing glyph.
      found = std::ranges::find_if(faces_, has);
    }
    return found == faces_.end() ? faces_[0] : *found;
  }

  template <typename Use>
  void eachGlyph(std::string_view text, FT_Int32 flags, Use use) const {
    for (const char32_t character : characters(text)) {
      const FT_Face face = faceWith(character);
      // A glyph that cannot be loaded is skipped and takes no room, not even the spacing.
      if (FT_Load_Char(face, character, flags | FT_LOAD_NO_HINTING) != 0) continue;
      // The linear advance is in 1/65536 pixel: 819200 is 12.5 and rounds to 13. The slot is
      // overwritten by the next load into the same face, so use must not keep it.
      use(face->glyph,
          static_cast<int>(std::lround(static_cast<double>(face->glyph->linearHoriAdvance) / 65536)));
    }
  }

  std::string name_;
  int em_;
  FT_Library library_ = nullptr;
  mutable std::vector<FT_Face> faces_;  // freed with the library; grows by those that a text needs
};

}  // namespace

std::unique_ptr<Lettering> Lettering::pick(std::string_view face, int weight, int emPixels) {
  const std::string wanted(face);
  const bool condensed = wanted.find("Condensed") != wanted.npos || wanted.find("Narrow") != wanted.npos;
  Pattern found = nearestFace(wanted, weight, condensed);
  // Fontconfig gives the nearest face even when the wanted family is not installed, so only the
  // name tells whether it was found. For condensed wishes a different family is replaced by any
  // condensed bold one.
  if (condensed && (!found || patternText(found.get(), FC_FAMILY) != wanted)) found = anyCondensed();
  if (!found) return nullptr;
  // The name is that of the face found, which can differ from the one asked for.
  auto lettering = std::make_unique<FreeTypeLettering>(patternText(found.get(), FC_FAMILY),
                                                       filesOf(found.get()), std::clamp(emPixels, 1, 4096));
  if (lettering->empty()) return nullptr;
  return lettering;
}

std::string upperCaseSimple(std::string_view text) {
  std::string upper;
  // One character gives one character, so "ß" stays as it is instead of becoming "SS".
  for (const char32_t character : characters(text)) pv::appendUtf8(upper, g_unichar_toupper(character));
  return upper;
}

}  // namespace platform
