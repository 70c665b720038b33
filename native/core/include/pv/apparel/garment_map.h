#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "pv/apparel/garment_manifest.h"
#include "pv/base/file.h"
#include "pv/rider/model.h"

namespace pv::apparel {

// Numbers for each texel: layer by layer, rows from the top, channels of more than a byte little-endian.
struct GarmentImage {
  std::int32_t width = 0, height = 0, channels = 0, bytesPerChannel = 0, layers = 0;
  std::vector<std::uint8_t> bytes;
};

// Where a vertex of the rider's cloth lies on the atlas. Three points are a triangle.
struct UvPoint {
  std::uint32_t vertex = 0;
  float u = 0, v = 0;
};

// How the rider's clothes are laid out on one square picture, the atlas: the folder "apparel" beside the
// rider's model. Never changes once it is loaded, so any thread may read it.
struct GarmentMap {
  static constexpr std::size_t mostPanels = 32;

  GarmentManifest manifest;
  GarmentImage regions;   // 8 bits: the panel
  GarmentImage coords;    // 4 × 16 bits: where on the body; garmentCoordinate() of the first three
  GarmentImage material;  // 4 × 8 bits: way to a seam, openness, way to the garment's edge, folds
  GarmentImage detail;    // 4 × 8 bits, a layer for each fabric: normal x, normal y, cavity, gloss
  std::vector<std::string> detailLayers;                              // the fabrics' names
  std::array<std::array<std::uint8_t, 4>, mostPanels> panelLut = {};  // fabric layer, roughness, sheen, panel
  std::vector<std::vector<UvPoint>> clothUv;                          // of each level of detail
  float metresAcross = 1.75f;                                         // of cloth, the whole atlas
  float tileMetres = 0.024f;                                          // of cloth, one tile of a fabric
};

// Null with a reason for the log.
std::unique_ptr<GarmentMap> loadGarmentMap(const std::string& folder, std::string& error);

// --- the files' formats, for the loader and for the tool that makes them ---

[[nodiscard]] bool readGarmentImage(const Bytes& file, GarmentImage& image);
Bytes writeGarmentImage(const GarmentImage& image);
std::vector<std::vector<UvPoint>> readClothUv(const Bytes& file);  // as many levels as are whole
Bytes writeClothUv(const std::vector<std::vector<UvPoint>>& levels);

inline constexpr float coordinateSteps = 20000;  // a metre
inline float garmentCoordinate(std::uint16_t stored) {
  return (static_cast<float>(stored) - 32768) / coordinateSteps;
}

// The rider's cloth with the atlas's texture coordinates; smooth across its seams. False: the map is of
// another model.
[[nodiscard]] bool buildClothMesh(const std::vector<RiderModel::SkinnedVertex>& from,
                                  const std::vector<UvPoint>& uv,
                                  std::vector<RiderModel::SkinnedVertex>& vertices,
                                  std::vector<std::uint32_t>& indices);

}  // namespace pv::apparel
