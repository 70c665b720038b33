#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

// What makes a rider recognisable, as it is saved. Colours are 0xRRGGBB, −1: as the model has it.
struct RiderLook {
  std::int32_t jersey = -1, bibs = -1, helmet = -1, bike = -1, shoes = -1, hair = -1;
  std::int32_t hairStyle = 0;  // 0 to 6
  std::int32_t skin = -1;
  std::int32_t face = 0;     // 0 to 4
  std::int32_t glasses = 0;  // 0: dark lenses, 1: none

  bool operator==(const RiderLook&) const = default;
};

// The same, checked, as the renderer draws it.
struct RenderLook {
  std::int32_t jersey = -1, bibs = -1, helmet = -1, bike = -1, shoes = -1, hair = -1;
  std::int32_t skin = -1;
  std::int32_t hairStyle = 0;
  std::int32_t face = 0;
  bool darkLenses = true;

  bool operator==(const RenderLook&) const = default;
};

namespace look {

// The value that may be saved in the field of this number (jersey is 0, glasses 9).
std::int32_t checkLookValue(int field, std::int32_t value);
RenderLook toRenderLook(const RiderLook& saved);

// --- for the screens ---

inline constexpr std::int32_t bareHead = 2;  // the hair style without hair
std::string_view hairStyleLabel(std::int32_t style);
std::string_view hairStyleAsset(std::int32_t style);  // the file's name; "": none of its own
std::string_view faceFeatureName(std::int32_t face);

std::string formatHexColour(std::int32_t colour);    // "#1A2B3C"
std::int32_t parseHexColour(std::string_view text);  // three or six digits; −1: no colour

struct Hsv {
  float hue = 0;  // turns
  float saturation = 0, value = 0;
};
Hsv rgbToHsv(std::int32_t colour);
std::int32_t hsvToRgb(Hsv hsv);

float skinToneToSlider(std::int32_t colour);  // 0 light to 1 dark
std::int32_t sliderToSkinTone(float position);

// --- for the renderer ---

float3 channelsOf(std::int32_t colour);           // 0 to 1, as stored
float3 hairShaderColour(const RenderLook& look);  // linear
float3 skinTint(const RenderLook& look);

// What the rider's materials are, by their names.
enum class MaterialKind { none, cloth, helmet, bicycle, shoes, head, limbs };
MaterialKind materialKind(std::string_view name);
bool lookNeedsTexture(MaterialKind kind, const RenderLook& look);
// Two looks with the same key colour a material's picture alike.
std::string lookTextureKey(MaterialKind kind, const RenderLook& look);
// Colours a picture (RGBA, rows from the top) in place. Shade and folds stay, and so does what is grey.
void recolourTexture(std::vector<std::uint8_t>& pixels, int width, int height, MaterialKind kind,
                     const RenderLook& look);
// How much of a beard covers a point of the head's picture, 0 to 1.
float faceFeatureMask(std::int32_t face, float u, float v);

}  // namespace look
}  // namespace pv
