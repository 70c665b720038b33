#include "picture/world_upload.h"

#include <algorithm>
#include <cmath>

#include "picture/layers/animals.h"
#include "picture/layers/cobbles.h"
#include "picture/layers/environment.h"
#include "picture/layers/structures.h"
#include "picture/layers/sward.h"
#include "picture/layers/water.h"
#include "picture/models.h"
#include "picture/sky_image.h"
#include "picture/world_pipelines.h"
#include "pv/stage/far_land.h"

namespace pvw {

namespace {

using Content = TextureStore::Content;
using Need = TextureStore::Need;
using platform::gpu::BufferUse;
using platform::gpu::Format;

MeshStream streamOf(const pv::ByteView& view, std::uint32_t stride) {
  return {view.data, view.bytes, stride};
}

// Where the processor draws, ground at the foot of far hills isn't worth a triangle for every 7 m.
void addFarTriangles(const UploadTarget& target, const pv::TileMesh& tile, LandMesh& mesh) {
  constexpr std::uint32_t worthIt = 600;  // triangles
  constexpr float cellM = 24;
  if (!target.kinds || mesh.indexCount < 3 * worthIt) return;
  const std::vector<std::uint32_t> corners = pv::stage::farTriangles(tile, cellM);
  mesh.farIndices = makeBuffer(target.log, corners.data(), corners.size() * sizeof(corners[0]),
                               BufferUse::indices32, tile.name);
  mesh.farIndexCount = static_cast<std::uint32_t>(corners.size());
}

void uploadTiles(const UploadTarget& target, const std::vector<pv::TileMesh>& tiles,
                 std::vector<LandMesh>& list) {
  list.clear();
  for (std::size_t i = 0; i < tiles.size(); i++) {
    const pv::TileMesh& tile = tiles[i];
    const MeshStream streams[] = {streamOf(tile.positions, 12), streamOf(tile.uvs, 4),
                                  streamOf(tile.normals, 12), streamOf(tile.colours, 4),
                                  streamOf(tile.splat, 4)};
    LandMesh mesh;
    if (!createMesh(target.log, mesh, streams, indicesOf(tile.indices), tile.name)) continue;
    mesh.sourceIndex = static_cast<std::int32_t>(i);
    mesh.cull = tile.cull;
    mesh.castsShadows = !isGround(tile);
    if (!mesh.castsShadows) addFarTriangles(target, tile, mesh);
    if (!tile.macro.texels.empty()) {
      mesh.texture = target.textures.create(
          "#macro/" + tile.name, tile.macro.texels.data, static_cast<std::uint32_t>(tile.macro.width),
          static_cast<std::uint32_t>(tile.macro.height), Format::rgba8, TextureStore::Levels::one);
    }
    list.push_back(std::move(mesh));
  }
}

// Birds move every frame: their positions are rewritten, and they are never culled.
void makeBirdsMovable(const UploadTarget& target) {
  std::vector<LandMesh>& birds = target.world.birds;
  if (birds.empty()) return;
  const pv::ByteView& positions = target.world.stage->birdMeshes[0].positions;
  platform::gpu::Buffer buffer;
  const platform::gpu::BufferDesc desc = {
      .name = "bird positions", .contents = {positions.data, positions.bytes}, .dynamic = true};
  if (!target.log.check(target.log.gpu.makeBuffer(desc, buffer), desc.name)) {
    birds.clear();
    return;
  }
  birds[0].streams[0] = buffer;
  birds[0].bounds = {};
}

// Nobody looks at it where the processor draws.
bool wantsLight(const UploadTarget& target, const pv::CardBatch& batch) {
  return !batch.light.empty() && !target.kinds;
}

const std::string cragsPicture = "/textures/terrain/crags.jpg",
                  woodsPicture = "/textures/terrain/hillside_woods.png";
// The land of an imported route has a picture of its own.
bool hasSlopes(const pv::SceneData& stage) {
  return !stage.importedRoute;
}

void prepareTextures(const UploadTarget& target, pv::Files& files) {
  const pv::SceneData& stage = *target.world.stage;
  const pv::SurfaceMaterials& materials = stage.materials;
  std::vector<TextureStore::Job> jobs;
  std::set<std::string> seen;
  const auto add = [&](const std::string& path, bool colour) {
    target.textures.collect(jobs, seen, stage, files, path, colour ? Content::colour : Content::numbers);
  };
  for (const pv::TextureSlot& slot : materials.ground) add(slot.path, slot.isColour);
  if (hasSlopes(stage)) {
    add(cragsPicture, true);
    target.textures.collect(jobs, seen, stage, files, woodsPicture, Content::linear);
  }
  if (stage.groundArt.mode != 0) add(stage.groundArt.canopyTile, true);
  add(materials.asphaltColour.path, true);
  add(materials.asphaltNormal.path, false);
  add(materials.vergeColour.path, true);
  if (materials.shoulderBandsDirt) add(materials.shoulderBandsDirt->path, true);
  if (materials.shoulderLitter) add(materials.shoulderLitter->path, true);
  for (const pv::CardBatch& batch : stage.cardBatches) {
    if (batch.instances.empty()) continue;
    add(batch.texture, true);
    if (wantsLight(target, batch))
      target.textures.collect(jobs, seen, stage, files, batch.light, Content::linear);
  }
  for (const pv::Drape& drape : stage.drapes) add(drape.texture, true);
  if (const pv::Environment& painted = stage.environment; painted.present) {
    for (const std::string* path :
         {&painted.grassTexture, &painted.rockTexture, &painted.stoneTexture, &painted.plantsTexture})
      target.textures.collect(jobs, seen, stage, files, *path, Content::linear);
  }
  target.textures.prepare(std::move(jobs), target.progress);
}

void uploadSurfaces(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::SceneData& stage = *world.stage;
  const pv::SurfaceMaterials& m = stage.materials;
  const auto load = [&](const pv::TextureSlot& slot, Need need) {
    return target.textures.byPath(stage, files, slot.path, slot.isColour ? Content::colour : Content::numbers,
                                  need);
  };
  for (std::size_t i = 0; i < world.ground.size(); i++) world.ground[i] = load(m.ground[i], Need::required);
  if (hasSlopes(stage)) {
    world.slopes = {load({cragsPicture, true}, Need::optional),
                    target.textures.byPath(stage, files, woodsPicture, Content::linear, Need::optional)};
  }
  world.road[0] = load(m.asphaltColour, Need::required);
  world.road[1] = load(m.asphaltNormal, Need::required);
  world.road[2] = load(m.vergeColour, Need::required);
  world.road[3] = m.shoulderBandsDirt ? load(*m.shoulderBandsDirt, Need::required) : world.ground[4];
  world.road[4] = m.shoulderLitter ? load(*m.shoulderLitter, Need::optional) : nullptr;

  world.roadDraw = {.a = {m.asphaltTexelScale, m.asphaltContrast, m.asphaltContrastMid, m.asphaltNormalScale},
                    .b = m.asphaltBleach,
                    .tint = m.asphaltTint,
                    .c = m.asphaltDetail,
                    .e = m.asphaltCrack};
  world.roadDraw.e.w = stage.importedRoute ? 2.0f : 1.0f;  // painted lines; 2: in a colour of their own
  world.vergeDraw = {.a = m.shoulderParams,
                     .b = {world.road[4] ? 1.0f : 0.0f, 0, 0, 0},
                     .tint = m.shoulderTint,
                     .c = {},
                     .e = {}};
  world.drapeDraw = {.a = {}, .b = {}, .tint = stage.drapeTint, .c = {}, .e = {}};
}

std::pair<float, float> cellOf(const pv::CardInstance& instance) {
  constexpr float side = 40;  // metres
  return {std::floor(instance.position.x / side), std::floor(instance.position.z / side)};
}

// The instances of a row and the boxes around them. reach: how far one instance extends from its foot.
template <typename Reach>
bool fillRow(const UploadTarget& target, InstanceRow& row, const std::vector<pv::CardInstance>& from,
             BufferUse use, const char* name, Reach reach) {
  if (from.empty()) return false;
  const std::vector<pv::CardInstance> instances = sortedByPlace(from);
  row.instances =
      makeBuffer(target.log, instances.data(), instances.size() * sizeof(pv::CardInstance), use, name);
  row.count = static_cast<std::uint32_t>(instances.size());
  for (std::uint32_t i = 0; i < instances.size(); i++) {
    if (i == 0 || cellOf(instances[i]) != cellOf(instances[i - 1])) row.cells.push_back({i, 0, {}});
    InstanceCell& cell = row.cells.back();
    cell.count++;
    const pv::float4& at = instances[i].position;
    for (Bounds* box : {&row.bounds, &cell.bounds}) box->add({at.x, at.y, at.z}, reach(instances[i]) + 1.5f);
  }
  return row.instances != nullptr;
}

void uploadCards(const UploadTarget& target, pv::Files& files) {
  const pv::SceneData& stage = *target.world.stage;
  target.world.cards.clear();
  for (std::size_t i = 0; i < stage.cardBatches.size(); i++) {
    const pv::CardBatch& batch = stage.cardBatches[i];
    CardRow row;
    row.texture = target.textures.byPath(stage, files, batch.texture, Content::colour, Need::optional);
    if (!row.texture) continue;
    if (wantsLight(target, batch))
      row.light = target.textures.byPath(stage, files, batch.light, Content::linear, Need::optional);
    const auto reach = [&](const pv::CardInstance& instance) {
      return std::max(std::abs(instance.position.w) * batch.draw.a.x,
                      std::abs(instance.params.x) * batch.draw.a.y);
    };
    if (!fillRow(target, row, batch.instances, BufferUse::shader, "card instances", reach)) continue;
    row.draw = batch.draw;
    row.segmented = batch.bucket.has_value();
    row.draw.b.w = row.segmented ? 1.0f : 0.0f;
    row.draw.e.x = row.light ? 1.0f : 0.0f;
    row.segment = batch.bucket.value_or(0);
    row.castsShadows = batch.forest;
    row.sourceIndex = static_cast<std::int32_t>(i);
    target.world.cards.push_back(std::move(row));
  }
}

// Rows of one model share its geometry, also when none of it could be uploaded.
void uploadModels(const UploadTarget& target) {
  const pv::SceneData& stage = *target.world.stage;
  target.world.models.clear();
  std::map<const pv::GLB*, std::pair<PrimitiveList, float>> known;  // with the model's radius
  for (std::size_t i = 0; i < stage.modelBatches.size(); i++) {
    const pv::ModelBatch& batch = stage.modelBatches[i];
    if (!batch.variant || !batch.variant->glb) continue;
    const pv::ModelVariant& variant = *batch.variant;
    auto model = known.find(variant.glb.get());
    if (model == known.end()) {
      const PrimitiveList list = uploadModel(target.log, target.textures, *variant.glb, variant.meshes);
      model = known.emplace(variant.glb.get(), std::pair(list, modelRadius(variant.meshes))).first;
    }
    const auto& [primitives, radius] = model->second;
    ModelRow row;
    const auto reach = [size = radius](const pv::CardInstance& instance) {
      return std::abs(instance.position.w) * size;
    };
    if (primitives->empty() ||
        !fillRow(target, row, batch.instances, BufferUse::vertices, "model instances", reach))
      continue;
    row.primitives = primitives;
    row.draw = batch.draw;
    row.segment = batch.bucket;
    row.segmented = true;
    row.castsShadows = true;
    row.sourceIndex = static_cast<std::int32_t>(i);
    target.world.models.push_back(std::move(row));
  }
}

void uploadDrapes(const UploadTarget& target, pv::Files& files) {
  const pv::SceneData& stage = *target.world.stage;
  target.world.drapes.clear();
  for (const pv::Drape& drape : stage.drapes) {
    DrapeMesh mesh;
    const auto texture = target.textures.byPath(stage, files, drape.texture, Content::colour, Need::optional);
    if (!texture) continue;
    const MeshStream streams[] = {streamOf(drape.positions, 12),
                                  {drape.uvs.data(), drape.uvs.size() * sizeof(float), 8},
                                  {drape.weights.data(), drape.weights.size() * sizeof(float), 4}};
    if (!createMesh(target.log, mesh, streams, indicesOf(drape.indices), "drape")) continue;
    mesh.texture = texture;
    mesh.roadPosition = drape.anchorD;
    target.world.drapes.push_back(std::move(mesh));
  }
}

void uploadLandPictures(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::SceneData& stage = *world.stage;
  const auto raw = [&](const std::string& name, const pv::RawPicture& picture, Format format,
                       TextureStore::Levels levels) -> platform::gpu::Texture {
    if (picture.texels.empty()) return nullptr;
    return target.textures.create(name, picture.texels.data, static_cast<std::uint32_t>(picture.width),
                                  static_cast<std::uint32_t>(picture.height), format, levels);
  };
  world.canopy = raw("#canopy", stage.forestField.texture, Format::rgba8, TextureStore::Levels::one);
  world.groundMap = raw("#artground:" + stage.worldId, stage.groundArt.groundMap, Format::rgba8Srgb,
                        TextureStore::Levels::chain);
  world.canopyPhoto = nullptr;
  if (stage.groundArt.mode != 0) {
    world.canopyPhoto =
        target.textures.byPath(stage, files, stage.groundArt.canopyTile, Content::colour, Need::optional);
  }
}

}  // namespace

bool isGround(const pv::TileMesh& tile) {
  return tile.name != "markers" && tile.name != "rails" && tile.name != "farms" && tile.name != "bridge" &&
         !tile.name.starts_with("gate");
}

std::vector<pv::CardInstance> sortedByPlace(std::vector<pv::CardInstance> instances) {
  std::ranges::stable_sort(instances, {}, cellOf);
  return instances;
}

void uploadGates(const UploadTarget& target) {
  uploadTiles(target, target.world.stage->gateMeshes, target.world.gates);
  uploadTiles(target, target.world.stage->birdMeshes, target.world.birds);
  makeBirdsMovable(target);
}

void uploadStrips(const UploadTarget& target, const std::vector<pv::RoadMesh>& strips,
                  std::vector<Mesh>& list, const char* name) {
  list.clear();
  for (std::size_t i = 0; i < strips.size(); i++) {
    const MeshStream streams[] = {streamOf(strips[i].positions, 12), streamOf(strips[i].uvs, 8),
                                  streamOf(strips[i].normals, 12)};
    Mesh mesh;
    if (!createMesh(target.log, mesh, streams, indicesOf(strips[i].indices), name)) continue;
    mesh.sourceIndex = static_cast<std::int32_t>(i);
    list.push_back(std::move(mesh));
  }
}

bool uploadStage(const UploadTarget& target, std::shared_ptr<const pv::SceneData> built, pv::Files& files) {
  const std::size_t errorsBefore = target.log.errors.size();
  GpuWorld& world = target.world;
  world = {};
  world.stage = std::move(built);
  const pv::SceneData& stage = *world.stage;

  target.report("Uploading terrain…");
  uploadTiles(target, stage.backdropTiles, world.backdrop);
  uploadTiles(target, stage.ribbonTiles, world.ribbon);
  uploadGates(target);
  uploadStrips(target, stage.roadMeshes, world.roads, "road");
  uploadStrips(target, stage.shoulderMeshes, world.shoulders, "shoulder");

  target.report("Preparing textures…");
  prepareTextures(target, files);
  target.report("Loading ground textures…");
  uploadSurfaces(target, files);
  if (target.log.errors.size() != errorsBefore) return false;

  world.look = pv::buildSceneLighting(stage, target.shadowMapSize);
  target.report("Planting the forest…");
  uploadCards(target, files);
  uploadDrapes(target, files);
  uploadLandPictures(target, files);
  uploadSkyImage(target, files);
  if (!stage.modelBatches.empty()) {
    target.report("Scattering the undergrowth…");
    uploadModels(target);
  }
  const bool complete = target.log.errors.size() == errorsBefore;
  uploadCobbles(target, files);
  uploadWater(target, files);
  const bool painted = uploadEnvironment(target, files);
  uploadStructures(target, files);
  uploadSward(target, files);
  uploadAnimals(target);
  if (target.kinds) world.pipelines = target.kinds->of(factsOf(world), target.log);
  return complete && painted && (world.pipelines || !target.kinds);
}

}  // namespace pvw
