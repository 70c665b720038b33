/*
 * Turns a look, a JSON tree, into the material values of land, road and verge, and picks the sky
 * picture it names. readMaterials cuts the look into branches and hands them to the take
 * functions, which fill one shared SurfaceMaterials. What a branch does not say falls back to the
 * default written beside it, so a sparse look still works. No two take functions write the same
 * field, so their order does not matter.
 */
#include "materials.h"

#include "look_values.h"

namespace pv {
namespace {

constexpr float metresPerV = 8;  // of a road mesh

TextureSlot colourMap(const Json& path, std::string_view fallback) {
  // The flag is all that sets this apart from normalMap: true marks a picture of colours, false
  // one of normals.
  return {jsonStringOr(path, fallback), true};
}
TextureSlot normalMap(const Json& path, std::string_view fallback) {
  return {jsonStringOr(path, fallback), false};
}

float flagOf(const Json& value) {
  return isOn(value) ? 1 : 0;
}

void takeGround(SurfaceMaterials& m, const Json& ground) {
  m.ground = {colourMap(ground["grass"], "/textures/terrain/grass_diff.jpg"),
              normalMap(ground["grassN"], "/textures/terrain/grass_nor.jpg"),
              colourMap(ground["rock"], "/textures/terrain/rock_diff.jpg"),
              normalMap(ground["rockN"], "/textures/terrain/rock_nor.jpg"),
              colourMap(ground["dirt"], "/textures/terrain/dirt_diff.jpg"),
              normalMap(ground["dirtN"], "/textures/terrain/dirt_nor.jpg"),
              colourMap(ground["scree"], "/textures/terrain/scree_diff.jpg")};
}

void takeAsphalt(SurfaceMaterials& m, const Json& asphalt, const Json& photo) {
  m.asphaltColour = colourMap(photo["diff"], "/textures/road/asphalt_diff.jpg");
  m.asphaltNormal = normalMap(photo["nor"], "/textures/road/asphalt_nor.jpg");
  // How often the photo repeats in one unit of V: a tile of 2 m gives 8 / 2 = 4. Without a usable
  // size the divisor is 8 / 3, which gives 3. positiveOr keeps 0 out of the division.
  m.asphaltTexelScale = metresPerV / positiveOr(photo["tileM"], metresPerV / 3);
  m.asphaltTint = with(jsonColor(asphalt["tint"], {0.8f, 0.8f, 0.81f}), 1);
  m.asphaltContrast = asphalt["contrast"].numberOr(0);
  m.asphaltContrastMid = asphalt["contrastMid"].numberOr(0.22f);
  m.asphaltBleach = with(jsonColor(asphalt["bleach"], {0.3f, 0.3f, 0.31f}), asphalt["bleachAmt"].numberOr(0));
  m.asphaltNormalScale = asphalt["normalScale"].numberOr(1);
  const bool stochastic = asphalt["stochastic"].numberOr(0) > 0;
  // The first number is 0 unless stochastic is above 0, whatever stochasticScale says.
  m.asphaltDetail = {stochastic ? asphalt["stochasticScale"].numberOr(1) : 0,
                     asphalt["stochasticSharp"].numberOr(3), asphalt["mottle"].numberOr(0.2f),
                     asphalt["wheel"].numberOr(0.06f)};
  m.asphaltCrack = {asphalt["crack"].numberOr(0.3f), asphalt["crackScale"].numberOr(1.9f),
                    flagOf(asphalt["detailFade"]), 0};
}

void takeShoulder(SurfaceMaterials& m, const Json& shoulder) {
  m.vergeColour = colourMap(shoulder["map"], "/textures/meadow/verge_diff.jpg");
  // A length becomes repeats per metre: 1.3 m gives about 0.77.
  m.shoulderParams = {1 / positiveOr(shoulder["repeatM"], 1.3f), shoulder["keep"].numberOr(0.72f),
                      flagOf(shoulder["patchy"]), flagOf(shoulder["bands"])};
  // These two pictures have no fallback path. Without a text in the look the fields keep their
  // defaults.
  if (const auto path = shoulder["bandsDirt"].asString()) m.shoulderBandsDirt = TextureSlot{*path, true};
  if (const auto path = shoulder["litter"].asString()) m.shoulderLitter = TextureSlot{*path, true};
  m.shoulderTint = with(jsonColor(shoulder["tint"], {0.74f, 0.84f, 0.64f}), 1);
}

void takeCobbles(SurfaceMaterials& m, const Json& cobble, const Json& photo) {
  m.cobbleColour = colourMap(photo["diff"], "/textures/road/cobblestone05_diff.jpg");
  m.cobbleNormal = normalMap(photo["nor"], "/textures/road/cobblestone05_nor.jpg");
  m.cobbleParams = {metresPerV / positiveOr(photo["tileM"], 2.4f), cobble["contrast"].numberOr(1.1f),
                    cobble["contrastMid"].numberOr(0.22f), cobble["normalScale"].numberOr(1.2f)};
  m.cobbleEarth = with(jsonColor(cobble["earth"], {0.075f, 0.062f, 0.042f}), 0);
  m.cobbleTint = with(jsonColor(cobble["tint"], {0.86f, 0.84f, 0.8f}), 1);
  m.cobbleVerge = with(jsonColor(cobble["verge"], {0.05f, 0.068f, 0.028f}), 0);
}

}  // namespace

SurfaceMaterials readMaterials(const Json& look, Cobbles cobbles) {
  const Json experience = look["experience"], asphalt = experience["road"]["asphalt"];
  const Json photos = look["constants"]["asphaltPhotos"];
  SurfaceMaterials materials;
  takeGround(materials, experience["meadow"]["ground"]);
  // A look without a photo name asks for "-". Where the photos hold no such entry, takeAsphalt
  // gets an empty one and uses its own defaults.
  takeAsphalt(materials, asphalt, photos.get(jsonStringOr(asphalt["photo"], "-")));
  takeShoulder(materials, experience["road"]["shoulder"]);
  if (cobbles == Cobbles::present) {
    const Json cobble = look["cobble"];
    takeCobbles(materials, cobble, photos.get(jsonStringOr(cobble["photo"], "cobblestone05")));
  }
  return materials;
}

std::optional<std::string> skyPanorama(const Json& look) {
  auto path = look["solar"]["sky"]["hdri"].asString();
  // The second place is asked only when the first holds no text. A first path with another ending
  // is dropped below and does not lead here.
  if (!path) path = look["experience"]["hdri"]["file"].asString();
  if (path && !path->ends_with(".hdr")) path.reset();
  return path;
}

}  // namespace pv
