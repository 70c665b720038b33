#include "picture/layers/sward.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <unordered_map>

#include "picture/neighbour_look.h"
#include "pv/stage/triangles.h"

namespace pvw {

namespace {

constexpr float reachM = 27;       // from the middle of the road
constexpr float largestM2 = 2.2f;  // of a sod
constexpr float cellM = 16;        // sods are drawn by squares of this size
constexpr float asphaltEndsM = 3.6f;

// How densely grass stands, in the shader's order.
struct Stand {
  float most;       // tufts on a sod
  float denseM;     // from the eye as far as that
  float farthestM;  // the last one
};
constexpr Stand full = {36, 10, 90}, plain = {7, 7, 26};

// A triangle of ground with what the shader has to know about it.
struct Corner {
  pv::float3 at;
  float fromRoad = 0;  // metres from its middle
};
struct Sod {
  Corner corners[3];
  pv::float3 colour;
  float grass = 0;  // its share of the ground
};
static_assert(sizeof(Sod) == 64);

std::uint64_t keyOf(float x, float z, float side) {
  const auto number = [&](float v) {
    return static_cast<std::uint32_t>(static_cast<std::int32_t>(std::floor(v / side)));
  };
  return std::uint64_t{number(x)} << 32 | number(z);
}

// Where the middle of any drawn road is, also of those that lead on beyond both ends.
class RoadMiddle {
 public:
  explicit RoadMiddle(const std::vector<pv::RoadMesh>& roads) {
    for (const pv::RoadMesh& road : roads) {
      pv::forEachTriangle(road, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        const std::uint32_t corners[] = {a, b, c};
        pv::float2 ends[2];
        int found = 0;
        for (int i = 0; i < 3 && found < 2; i++) {
          const std::uint32_t from = corners[i], to = corners[(i + 1) % 3];
          const float u = pv::readAt<pv::float2>(road.uvs, from).x - 0.5f,
                      v = pv::readAt<pv::float2>(road.uvs, to).x - 0.5f;
          if (u * v >= 0) continue;
          const pv::float3 at = pv::mix(pv::readAt<pv::float3>(road.positions, from),
                                        pv::readAt<pv::float3>(road.positions, to), u / (u - v));
          ends[found++] = {at.x, at.z};
        }
        if (found == 2) pieces_[keyOf(ends[0].x, ends[0].y, side)].push_back({ends[0], ends[1]});
      });
    }
  }

  // Exact up to the reach of the sward, larger beyond it.
  float distanceTo(pv::float3 at) const {
    float nearest = std::numeric_limits<float>::max();
    for (const float dx : {-side, 0.0f, side}) {
      for (const float dz : {-side, 0.0f, side}) {
        const auto cell = pieces_.find(keyOf(at.x + dx, at.z + dz, side));
        if (cell == pieces_.end()) continue;
        for (const auto& [from, to] : cell->second) {
          const pv::float2 way = to - from, off = pv::float2{at.x, at.z} - from;
          const float length2 = std::max(pv::dot(way, way), 1e-6f);
          const pv::float2 rest = off - way * std::clamp(pv::dot(off, way) / length2, 0.0f, 1.0f);
          nearest = std::min(nearest, pv::dot(rest, rest));
        }
      }
    }
    return std::sqrt(nearest);
  }

 private:
  static constexpr float side = 32;  // more than the reach and one piece
  std::unordered_map<std::uint64_t, std::vector<std::pair<pv::float2, pv::float2>>> pieces_;
};

float areaOf(const Sod& sod) {
  const pv::float3 a = sod.corners[1].at - sod.corners[0].at, b = sod.corners[2].at - sod.corners[0].at;
  return 0.5f * std::abs(a.x * b.z - a.z * b.x);
}

// Halves at the longest side, until each piece bears as many tufts as the others.
void cut(const Sod& sod, std::vector<Sod>& out) {
  const Corner* c = sod.corners;
  if (std::min({c[0].fromRoad, c[1].fromRoad, c[2].fromRoad}) > reachM) return;
  if (areaOf(sod) <= largestM2) return out.push_back(sod);
  int longest = 0;
  float most = 0;
  for (int i = 0; i < 3; i++) {
    const pv::float3 way = c[(i + 1) % 3].at - c[i].at;
    if (pv::dot(way, way) > most) most = pv::dot(way, way), longest = i;
  }
  const int next = (longest + 1) % 3;
  const Corner middle = {(c[longest].at + c[next].at) * 0.5f,
                         0.5f * (c[longest].fromRoad + c[next].fromRoad)};
  for (const int end : {longest, next}) {
    Sod half = sod;
    half.corners[end] = middle;
    cut(half, out);
  }
}

void addLand(const GpuWorld& world, const RoadMiddle& road, std::vector<Sod>& sods) {
  for (const LandMesh& mesh : world.ribbon) {
    if (mesh.castsShadows) continue;
    const pv::TileMesh& tile = world.stage->ribbonTiles[static_cast<std::size_t>(mesh.sourceIndex)];
    std::vector<float> distance(tile.vertexCount);
    for (std::size_t i = 0; i < distance.size(); i++)
      distance[i] = road.distanceTo(pv::readAt<pv::float3>(tile.positions, i));
    pv::forEachTriangle(tile, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      Sod sod;
      int at = 0;
      for (const std::uint32_t i : {a, b, c}) {
        const auto colour = pv::readAt<std::array<std::uint8_t, 4>>(tile.colours, i);
        const auto splat = pv::readAt<std::array<std::uint8_t, 4>>(tile.splat, i);
        sod.corners[at++] = {pv::readAt<pv::float3>(tile.positions, i), distance[i]};
        constexpr float third = 1 / (3 * 255.0f);
        sod.colour += pv::float3{third * colour[0], third * colour[1], third * colour[2]};
        sod.grass += third * splat[0];
      }
      // Asphalt lies over the ground there, but the verge dips into it.
      const float outermost = std::max({distance[a], distance[b], distance[c]});
      if (sod.grass > 0.3f && outermost > asphaltEndsM) cut(sod, sods);
    });
  }
}

void addVerges(const GpuWorld& world, const RoadMiddle& road, std::vector<Sod>& sods) {
  const pv::float4 &tint = world.stage->materials.shoulderTint, &meadow = world.look.frame.grassTint;
  for (const pv::RoadMesh& verge : world.stage->shoulderMeshes) {
    if (!verge.withoutCobble) continue;
    pv::forEachTriangle(verge, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      Sod sod = {
          .corners = {}, .colour = {tint.x / meadow.x, tint.y / meadow.y, tint.z / meadow.z}, .grass = 1};
      int at = 0;
      for (const std::uint32_t i : {a, b, c}) {
        const pv::float3 place = pv::readAt<pv::float3>(verge.positions, i);
        sod.corners[at++] = {place, road.distanceTo(place)};
      }
      cut(sod, sods);
    });
  }
}

// How many tufts grow on a sod at a distance; the shader lets the last one shrink before it goes.
float tuftsAt(const Stand& stand, float distance) {
  const float t = pv::clamp01((stand.farthestM - distance) / (0.4f * stand.farthestM));
  return stand.most * std::min(1.0f, stand.denseM / std::max(distance, 1.0f)) * t * t * (3 - 2 * t);
}

void drawCells(FrameContext& frame, const Sward& sward) {
  const Stand& stand = frame.plain ? plain : full;
  const pv::float4 &eye = frame.constants.camPos, &origin = frame.constants.origin;
  for (const InstanceCell& cell : sward.cells) {
    const Bounds& box = cell.bounds;
    const float x = eye.x + origin.x, z = eye.z + origin.z;
    const float away = std::hypot(std::max({box.min.x - x, 0.0f, x - box.max.x}),
                                  std::max({box.min.z - z, 0.0f, z - box.max.z}));
    const auto tufts = frame.warming ? 1 : static_cast<std::uint32_t>(std::ceil(tuftsAt(stand, away)));
    if (tufts == 0 || !frame.inFrustum(box)) continue;
    frame.uploadDraw({.a = {static_cast<float>(tufts), stand.most, stand.denseM, stand.farthestM},
                      .b = {},
                      .tint = {1, 1, 1, 1},
                      .c = {},
                      .e = {}});
    frame.drawSquares(cell.count * tufts, cell.first * tufts);
    if (frame.warming) return;
  }
}

void drawTufts(FrameContext& frame, const GpuWorld& world) {
  if (world.sward.cells.empty()) return;
  frame.commands.setPipeline(frame.pipelines->sward(frame.targets.multisampled()));
  frame.setTexture(0, world.sward.tufts);
  frame.commands.setBuffer(platform::ShaderStage::vertex, 19, world.sward.sods);
  // Each tuft is lit as a whole.
  const std::pair<std::uint32_t, const platform::gpu::Texture&> lights[] = {
      {8, frame.fixed.sunShadow}, {9, world.canopy},       {10, frame.fixed.riderShadow},
      {13, world.groundMap},      {14, world.canopyPhoto}, {15, frame.fixed.noise[0]},
      {16, frame.fixed.noise[1]}};
  for (const auto& [slot, texture] : lights)
    frame.commands.setTexture(platform::ShaderStage::vertex, slot, texture ? texture : frame.fixed.blank);
  drawCells(frame, world.sward);
  for (const std::uint32_t slot : {8u, 10u})  // these are drawn into again
    frame.commands.setTexture(platform::ShaderStage::vertex, slot, frame.fixed.blank);
}

}  // namespace

void uploadSward(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::SceneData& stage = *world.stage;
  if (stage.importedRoute || !target.pipelines.sward.several) return;
  const RoadMiddle road(stage.roadMeshes);
  std::vector<Sod> sods;
  addLand(world, road, sods);
  addVerges(world, road, sods);
  if (sods.empty()) return;
  const auto cellOf = [](const Sod& sod) { return keyOf(sod.corners[0].at.x, sod.corners[0].at.z, cellM); };
  std::ranges::stable_sort(sods, {}, cellOf);
  Sward& sward = world.sward;
  for (std::uint32_t i = 0; i < sods.size(); i++) {
    if (i == 0 || cellOf(sods[i]) != cellOf(sods[i - 1])) sward.cells.push_back({i, 0, {}});
    sward.cells.back().count++;
    for (const Corner& corner : sods[i].corners) sward.cells.back().bounds.add(corner.at, 0.5f);
  }
  sward.sods = makeBuffer(target.log, sods.data(), sods.size() * sizeof(Sod),
                          platform::gpu::BufferUse::shader, "sods");
  sward.tufts = target.textures.byPath(stage, files, "/textures/meadow/sward.webp",
                                       TextureStore::Content::colour, TextureStore::Need::optional);
  if (!sward.sods || !sward.tufts) sward = {};
}

void drawSward(FrameContext& frame, const GpuWorld& world) {
  frame.beginPass("sward");
  drawTufts(frame, world);
  if (const NeighbourLook beside(frame); beside) drawTufts(frame, *beside);
}

}  // namespace pvw
