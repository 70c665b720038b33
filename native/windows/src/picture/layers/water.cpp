#include "picture/layers/water.h"

#include <algorithm>
#include <cstring>

#include "picture/neighbour_look.h"

namespace pvw {

namespace {

constexpr std::size_t floatsAVertex = 14;

// The stage keeps each attribute apart; the shader reads them as one row: position, normal, place on the
// surface, flow, and what the water is like there.
std::vector<float> rowsOf(const pv::WaterMesh& mesh) {
  const struct {
    const void* data;
    std::size_t floats;
  } parts[] = {{mesh.positions.data, 3},
               {mesh.normals.data(), 3},
               {mesh.uvs.data(), 2},
               {mesh.flows.data(), 2},
               {mesh.waterAttributes.data(), 4}};
  std::vector<float> rows(mesh.vertexCount * floatsAVertex);
  std::size_t at = 0;
  for (const auto& part : parts) {
    const std::size_t bytes = part.floats * sizeof(float);
    for (std::size_t i = 0; i < mesh.vertexCount; i++) {
      std::memcpy(&rows[i * floatsAVertex + at], static_cast<const std::byte*>(part.data) + i * bytes, bytes);
    }
    at += part.floats;
  }
  return rows;
}

}  // namespace

void uploadWater(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::SceneData& stage = *world.stage;
  if (stage.waterMeshes.empty()) return;
  if (!target.pipelines.water) {
    target.log.warnings.push_back("water: no water shader, the lakes and rivers are not drawn");
    return;
  }
  const auto load = [&](const std::string& path) {
    return target.textures.byPath(stage, files, path, TextureStore::Content::numbers,
                                  TextureStore::Need::optional);
  };
  world.waterTextures = {load(stage.waterNormalTexture), load(stage.waterFoamTexture)};
  if (!world.waterTextures[0] || !world.waterTextures[1]) {
    target.log.warnings.push_back("water: the water textures are missing (" + stage.waterNormalTexture +
                                  ", " + stage.waterFoamTexture + "), the water is not drawn");
    return;
  }
  const auto [a, b, tint, c] = pv::water::paletteUniforms(stage.waterPalette);
  world.waterDraw = {.a = a, .b = b, .tint = tint, .c = c, .e = {}};
  for (std::size_t i = 0; i < stage.waterMeshes.size(); i++) {
    const pv::WaterMesh& source = stage.waterMeshes[i];
    const std::vector<float> rows = rowsOf(source);
    const MeshStream streams[] = {{rows.data(), rows.size() * sizeof(float), floatsAVertex * sizeof(float)}};
    Mesh mesh;
    if (!createMesh(target.log, mesh, streams, indicesOf(source.indices), "water")) continue;
    const auto& box = source.bbox;
    mesh.bounds = {true, {box[0], box[1], box[2]}, {box[3], box[4], box[5]}};
    mesh.sourceIndex = static_cast<std::int32_t>(i);
    world.water.push_back(std::move(mesh));
  }
}

namespace {

bool seesWater(const FrameContext& frame, const GpuWorld& world) {
  return std::ranges::any_of(world.water, [&](const Mesh& mesh) { return frame.inFrustum(mesh.bounds); });
}

void drawSurfaces(FrameContext& frame, const GpuWorld& world) {
  if (!seesWater(frame, world)) return;
  // It mirrors what has been drawn so far.
  const bool mirrors = frame.targets.several && !frame.plain;
  if (mirrors) frame.commands.resolve(frame.targets.several, frame.targets.resolve);
  frame.commands.setPipeline(frame.pipelines->water);
  pv::DrawUniforms draw = world.waterDraw;
  draw.e.x = mirrors;
  frame.uploadDraw(draw);
  frame.setTexture(0, world.waterTextures[0]);
  frame.setTexture(1, world.waterTextures[1]);
  frame.setTexture(2, mirrors ? frame.targets.resolve : nullptr);
  for (const Mesh& mesh : world.water) frame.drawMesh(mesh);
  frame.setTexture(2, nullptr);
}

}  // namespace

void drawWater(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("water");
  drawSurfaces(frame, world);
  if (const NeighbourLook beside(frame); beside) drawSurfaces(frame, *beside);
}

}  // namespace pvw
