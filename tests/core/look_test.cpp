#include "pv/rider/look.h"

#include "support.h"

namespace {

using pv::look::MaterialKind;
using Pixels = std::vector<std::uint8_t>;

// Eight pixels side by side: what takes a colour, and what must stay.
enum Pixel { strong, darker, white, grey, ink, pale, midGrey, skin };
Pixels picture() {
  return {200, 50, 30, 255, 100, 25,  15,  255, 240, 240, 240, 255, 90,  90,  90,  255,
          8,   8,  9,  255, 210, 212, 214, 255, 128, 128, 128, 255, 204, 158, 135, 255};
}

TEST(look, coloursWhatIsPaintedAndKeepsItsShade) {
  struct Row {
    const char* name;
    MaterialKind kind;
    pv::RenderLook look;
    std::vector<Pixel> changed;
  };
  const std::int32_t green = 0x20C040;
  const Row rows[] = {
      {"nothing chosen", MaterialKind::cloth, {}, {}},
      {"jersey", MaterialKind::cloth, {.jersey = green}, {strong, darker, skin}},
      {"shorts, which lie further up", MaterialKind::cloth, {.bibs = green}, {}},
      {"helmet", MaterialKind::helmet, {.helmet = green}, {strong, darker, skin}},
      {"bicycle", MaterialKind::bicycle, {.bike = green}, {strong, darker, white, pale, skin}},
      {"shoes", MaterialKind::shoes, {.shoes = green}, {strong, darker, skin}},
      {"arms",
       MaterialKind::limbs,
       {.skin = 0x352015},
       {strong, darker, white, grey, ink, pale, midGrey, skin}},
      {"another's colour", MaterialKind::shoes, {.helmet = green}, {}},
  };
  support::forEachRow(rows, [](const Row& row) {
    Pixels pixels = picture();
    const Pixels before = pixels;
    pv::look::recolourTexture(pixels, 8, 1, row.kind, row.look);
    std::vector<Pixel> changed;
    for (std::size_t i = 0; i < 8; ++i) {
      if (!std::equal(&pixels[4 * i], &pixels[4 * i] + 4, &before[4 * i]))
        changed.push_back(static_cast<Pixel>(i));
    }
    EXPECT_EQ(changed, row.changed);
    if (row.kind != MaterialKind::helmet) return;
    EXPECT_GT(pixels[4 * strong + 1], pixels[4 * darker + 1] * 3 / 2);
  });
}

TEST(look, headTakesHairSkinAndBeardEachInItsPlace) {
  constexpr int size = 100;
  Pixels plain;
  for (int i = 0; i < size * size; ++i) {
    const Pixels colour = i < size * size / 5 ? Pixels{20, 16, 14, 255} : Pixels{204, 158, 135, 255};
    plain.insert(plain.end(), colour.begin(), colour.end());
  }
  struct Row {
    const char* name;
    pv::RenderLook look;
    bool crown, cheek, chin, eye;  // change
  };
  const Row rows[] = {
      {"hair", {.hair = 0xC08040}, true, false, false, false},
      {"bare head", {.hairStyle = pv::look::bareHead}, true, false, false, false},
      {"dark skin", {.skin = 0x352015}, true, true, true, false},
      {"goatee", {.face = 3}, true, false, true, false}};  // to match, the hair takes the usual colour
  support::forEachRow(rows, [&](const Row& row) {
    Pixels pixels = plain;
    pv::look::recolourTexture(pixels, size, size, MaterialKind::head, row.look);
    const auto changes = [&](int x, int y) {
      const auto at = static_cast<std::size_t>(4 * (y * size + x));
      return pixels[at] != plain[at];
    };
    EXPECT_EQ(changes(50, 5), row.crown);
    EXPECT_EQ(changes(38, 40), row.cheek);
    EXPECT_EQ(changes(50, 57), row.chin);
    EXPECT_EQ(changes(57, 31), row.eye);
  });
}

TEST(look, readsAndChecksWhatWasSaved) {
  EXPECT_EQ(pv::look::parseHexColour("#1a2B3c"), 0x1A2B3C);
  EXPECT_EQ(pv::look::parseHexColour(" #abc "), 0xAABBCC);
  for (const char* bad : {"12345", "12345g", "", "1234567"})
    EXPECT_EQ(pv::look::parseHexColour(bad), -1) << bad;
  const pv::RenderLook look =
      pv::look::toRenderLook({.jersey = 0x1000000, .hairStyle = 7, .face = 5, .glasses = 2});
  EXPECT_EQ(look, pv::RenderLook{});
  EXPECT_FALSE(pv::look::toRenderLook({.glasses = 1}).darkLenses);
  EXPECT_EQ(pv::look::lookTextureKey(MaterialKind::cloth, {.jersey = 0x112233}),
            "kit1|112234|000000|000000|0");
}

TEST(look, slidersGoThereAndBack) {
  EXPECT_EQ(pv::look::skinToneToSlider(0xEFCDB6), 0);
  EXPECT_EQ(pv::look::skinToneToSlider(0x352015), 1);
  for (const float at : {0.0f, 0.3f, 0.7f, 1.0f})
    EXPECT_NEAR(pv::look::skinToneToSlider(pv::look::sliderToSkinTone(at)), at, 0.01f);
  for (const std::int32_t colour : {0x000000, 0xFFFFFF, 0xC8470D, 0x123456, 0x40E0D0})
    EXPECT_EQ(pv::look::hsvToRgb(pv::look::rgbToHsv(colour)), colour);
}

}  // namespace
