#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/math/vector.h"
#include "pv/stage/bytes.h"
#include "pv/stage/uniforms.h"

namespace pv {

// A stage whose land, road and forest are painted by rules instead of photographs. Absent in most worlds: the
// flags then read false and the light is not used.
struct Environment {
  struct PlantChunk {
    std::uint32_t first = 0, count = 0;
    float3 min, max;
    bool verge = false;
  };
  struct Road {
    std::uint64_t vertexCount = 0;
    ByteView positions, normals;  // 3 floats each
    std::vector<float> uvs;       // 2 a vertex
    IndexView indices;
  };
  struct Masonry {
    ByteView positions, normals, colours, loc;  // 3 floats, 3 floats, 4 bytes, 2 floats
    IndexView indices;
    float centreX = 0, centreZ = 0, radius = 0;
  };

  bool present = false;
  bool groundPart = false, roadPart = false;
  bool hidesForest = false, hidesMeadow = false, hidesScenery = false;
  EnvironmentUniforms uniforms;
  float3 sunDir = {0, 1, 0}, sunColor, hemiSky, hemiGround;
  float3 rockTint = {1, 1, 1};
  float shadowStrength = 1, shadowBox = 62;
  ByteView cover, skyline;
  std::int32_t coverWidth = 0, coverHeight = 0, skylineWidth = 0, skylineHeight = 0;
  std::string grassTexture, rockTexture, stoneTexture, plantsTexture;
  std::vector<float4> species;  // four for each
  ByteView plantPositions, plantAttributes;
  std::vector<PlantChunk> plantChunks;
  std::vector<Road> roads;
  std::vector<Masonry> meshes;

  // The skyline's light, 0 to 1, at a point in package coordinates.
  float skylineLight(float x, float z, float tanSun) const;
};

}  // namespace pv
