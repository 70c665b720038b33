#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/math/vector.h"
#include "pv/stage/bytes.h"
#include "pv/stage/road_mesh.h"
#include "pv/stage/uniforms.h"

namespace pv {

struct SceneData;

// A stage whose land, road and forest are painted by rules instead of photographs. Absent in most worlds: the
// flags then read false and the light is not used.
struct Environment {
  struct PlantChunk {
    std::uint32_t first = 0, count = 0;
    float3 min, max;
    bool verge = false;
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
  std::vector<RoadMesh> roads;
  std::vector<Masonry> meshes;

  // How much of the sun gets past the mountains, 0 to 1, at a point in package coordinates. tanSun: the
  // tangent of the sun's height.
  float skylineLight(float x, float z, float tanSun) const;
};

// Fills stage.environment from the package, before anything that its light or plants replace is built.
// Without a usable one it is not present.
void readEnvironment(SceneData& stage);

}  // namespace pv
