#include "pv/stage/road_stage.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string_view>

#include "facing.h"
#include "farms.h"
#include "guard_rails.h"
#include "land_pictures.h"
#include "pv/base/number.h"
#include "pv/base/parallel.h"
#include "pv/route/gpx_import.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "ribbon_look.h"
#include "road_ground.h"
#include "road_horizon.h"
#include "road_markers.h"
#include "road_pictures.h"
#include "road_sides.h"
#include "road_trees.h"
#include "road_works.h"
#include "value_noise.h"

namespace pv {

namespace {

constexpr int pieceSteps = 500;  // 1 km
constexpr const char* white = "#gpx/white";
constexpr const char* flatNormal = "#gpx/flat-normal";
constexpr const char* asphalt = "#gpx/road";
constexpr const char* grass = "#gpx/grass";
constexpr const char* rock = "#gpx/rock";
constexpr const char* rockNormal = "#gpx/rock-normal";
constexpr const char* cover = "#gpx/cover";
constexpr const char* crowns = "#gpx/crowns";

std::uint32_t seedOf(std::string_view id) {
  std::uint32_t hash = 0x811C9DC5;
  for (const char c : id) hash = (hash ^ static_cast<unsigned char>(c)) * 16'777'619;
  return hash;
}

struct RoadPiece {
  const RibbonLook& look;
  std::vector<float3> positions = {}, normals = {};
  std::vector<float2> uvs = {};
  std::vector<std::uint16_t> indices = {};
  float patternsBefore = 0;  // a whole number of them, or the last ones would be too coarse

  // across: where its corners stand, from 1 at the place's side to -1 opposite.
  void addRow(const RoadRow& row, const RoadSection& section, std::initializer_list<float> across) {
    constexpr float textureM = 8, insideLine = 0.08f;
    if (positions.empty()) patternsBefore = std::floor(row.distance / textureM);
    for (const float side : across) {
      positions.push_back(row.place.point + row.place.side * (side * look.roadHalfWidth) -
                          float3{0, section.sunk, 0});
      normals.push_back({0, 1, 0});
      // An edge on another pass's asphalt has neither a line nor soil beside it; on a bridge it has its line.
      const bool open = side != 0 && !section.bridge() && section.sides[side > 0 ? 0 : 1].onAsphalt();
      const float u = 0.5f - side * (open ? 0.5f - insideLine : 0.5f);
      uvs.push_back({u, row.distance / textureM - patternsBefore});
    }
  }
  // The last two rows, which have so many corners.
  void joinRows(std::uint32_t corners) {
    const auto triangle = [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      for (const std::uint32_t index : {a, b, c}) indices.push_back(static_cast<std::uint16_t>(index));
    };
    const auto end = static_cast<std::uint32_t>(positions.size());
    for (std::uint32_t next = end - corners; next + 1 < end; ++next) {
      addFacingUp(positions, next - corners, next - corners + 1, next, triangle);
      addFacingUp(positions, next - corners + 1, next + 1, next, triangle);
    }
  }

  RoadMesh finish() {
    RoadMesh mesh;
    mesh.vertexCount = positions.size();
    mesh.indices.count = static_cast<std::int64_t>(indices.size());
    mesh.positions = ownBytes(std::move(positions));
    mesh.normals = ownBytes(std::move(normals));
    mesh.uvs = ownBytes(std::move(uvs));
    mesh.indices.bytes = ownBytes(std::move(indices));
    return mesh;
  }
};

// Neighbouring pieces share a row, so the road has no gap.
void addAsphalt(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                const RibbonLook& look) {
  const int steps = rows.count() - 1, pieces = (steps + pieceSteps - 1) / pieceSteps;
  std::vector<RoadMesh> meshes(static_cast<std::size_t>(pieces));
  parallelFor(pieces, [&](int piece) {
    const int first = piece * pieceSteps, last = std::min(first + pieceSteps, steps);
    RoadPiece road{look};
    bool begun = false;  // the last row is this step's first
    for (int row = first; row < last; ++row) {
      const RoadSection &here = sections[static_cast<std::size_t>(row)],
                        &beyond = sections[static_cast<std::size_t>(row) + 1];
      if (!rows.laidFrom(row)) {
        begun = false;
      } else if (here.meetsAsphalt() || beyond.meetsAsphalt()) {
        // With a corner in the middle, or its line would give way to the side.
        road.addRow(rows[row], here, {1, 0, -1});
        road.addRow(rows[row + 1], beyond, {1, 0, -1});
        road.joinRows(3);
        begun = false;
      } else {
        if (!begun) road.addRow(rows[row], here, {1, -1});
        road.addRow(rows[row + 1], beyond, {1, -1});
        road.joinRows(2);
        begun = true;
      }
    }
    meshes[static_cast<std::size_t>(piece)] = road.finish();
  });
  for (RoadMesh& mesh : meshes) {
    if (mesh.indices.count > 0) scene.roadMeshes.push_back(std::move(mesh));
  }
}

RgbaImage onePixel(std::array<std::uint8_t, 4> pixel) {
  RgbaImage image;
  image.width = image.height = 1;
  image.pixels.assign(pixel.begin(), pixel.end());
  return image;
}

void addMaterials(SceneData& scene, const RibbonLook& look) {
  scene.images[white] = {onePixel({255, 255, 255, 255}), true, false};
  scene.images[flatNormal] = {onePixel({128, 128, 255, 255}), false, false};
  scene.images[asphalt] = {paintAsphalt(look), true, true};
  scene.images[grass] = {paintGrass(), false, true};
  RockPictures layers = paintRock();
  scene.images[rock] = {std::move(layers.colour), true, true};
  scene.images[rockNormal] = {std::move(layers.normals), false, true};
  scene.images[cover] = {paintCover(), false, true};
  scene.images[crowns] = {paintCrowns(), false, true};
  const TextureSlot plain = {white, true}, flat = {flatNormal, false};
  SurfaceMaterials& materials = scene.materials;
  materials.ground = {TextureSlot{grass, false}, flat, {rock, true}, {rockNormal, false}, {cover, false},
                      {crowns, false}, plain};
  materials.asphaltColour = {asphalt, true};
  materials.asphaltNormal = flat;
  materials.vergeColour = plain;
  materials.shoulderBandsDirt = plain;
  materials.asphaltTexelScale = 1;
  materials.asphaltContrastMid = 0.22f;
  materials.asphaltTint = {look.roadTint.x, look.roadTint.y, look.roadTint.z, 1};
  materials.asphaltDetail = {0, 3, look.roadMottle, 0};
  materials.asphaltBleach = {look.line.x, look.line.y, look.line.z,
                             0};  // unused otherwise: the lines' colour
  materials.asphaltCrack = {0, 1.9f, 0, 0};
}

template <typename Mesh>
std::int64_t trianglesOf(const std::vector<Mesh>& meshes) {
  std::int64_t indices = 0;
  for (const Mesh& mesh : meshes) indices += mesh.indices.count;
  return indices / 3;
}

// Where somebody turned round on the spot. The tightest hairpin is wider.
std::vector<float> turnsOf(const RouteLine& line) {
  constexpr std::size_t reach = 5;  // positions, about a metre each
  constexpr float narrowM = 3;
  std::vector<float> turns;
  float nearest = narrowM;
  for (std::size_t i = reach; i + reach < line.positions.size(); ++i) {
    const float apart = length(line.positions[i + reach] - line.positions[i - reach]);
    if (apart >= narrowM) nearest = narrowM;
    if (apart >= nearest) continue;
    if (nearest == narrowM) turns.emplace_back();
    turns.back() = line.distances[i];
    nearest = apart;
  }
  return turns;
}

}  // namespace

std::unique_ptr<SceneData> buildRouteStage(const ImportedRoute& route, const Json& look,
                                           const RouteStageOptions& options) {
  const auto seconds = [&] { return options.seconds ? options.seconds() : 0; };
  const auto report = [&](const char* text) {
    if (options.progress) options.progress(text);
  };
  const double start = seconds();
  auto scene = std::make_unique<SceneData>();
  scene->worldId = route.id;
  scene->worldVersion = route.version;
  scene->tier = "ribbon";
  scene->look = look;
  scene->importedRoute = true;
  scene->refLat = route.originLat;
  scene->refLon = route.originLon;
  // Without a stated length: steep roads are longer in space than on the map.
  scene->roadLine = routeLineFromDocument(route.samples, Json::object(), scene->origin);

  const RibbonLook ribbon = readRibbonLook(look["ribbon"]);
  const ValueNoise noise(seedOf(route.id));
  report("Shaping the ground…");
  const LaidRoad road = layRoad(scene->roadLine);
  scene->roadLine.breaks = turnsOf(scene->roadLine);
  const RoadRows rows(road);
  RoadGround ground(road.line, ribbon, noise);
  ground.keepBelow(rows);
  report("Raising the horizon…");
  const LandCover landCover(road.line, static_cast<float>(route.originLat), ribbon, noise);
  RoadHorizon horizon(road.line, landCover, ribbon, noise);
  ground.join(horizon);
  horizon.grow(landCover);
  ground.grow(landCover, horizon);
  ground.addMeshes(*scene, horizon);
  horizon.addMeshes(*scene);
  addFarms(*scene, road.line, rows, ground, noise);
  report("Laying the road…");
  const std::vector<RoadSection> sections = layRoadSections(rows, ground, ribbon);
  addAsphalt(*scene, rows, sections, ribbon);
  addRoadWorks(*scene, rows, sections, ground, ribbon);
  addGuardRails(*scene, rows, sections, ribbon);
  const int posts = addRoadMarkers(*scene, rows, sections, ribbon);
  if (options.files)
    plantTrees(*scene, *options.files,
               {road.line, ground, horizon, landCover, noise, rows, sections, ribbon});
  addMaterials(*scene, ribbon);

  const std::int64_t land = trianglesOf(scene->ribbonTiles) + trianglesOf(scene->backdropTiles);
  scene->triangleCount += static_cast<std::uint64_t>(land);
  scene->statistics = {{"tris", static_cast<std::int32_t>(land + trianglesOf(scene->roadMeshes))},
                       {"blocks", ground.blockCount()},
                       {"farX", horizon.columns()},
                       {"farZ", horizon.rows()},
                       {"posts", posts},
                       {"roadChunks", static_cast<std::int32_t>(scene->roadMeshes.size())},
                       {"lengthM", toInt32(scene->roadLine.length())},
                       {"buildMs", toInt32((seconds() - start) * 1000)}};
  return scene;
}

}  // namespace pv
