/*
 * Loads and draws what a world with an environment of its own brings: land and road materials,
 * masonry and plants. uploadEnvironment sets the ready flag as its last step, and the functions
 * that bind or draw look at it, directly or through drawsLand and drawsRoad. Without it the bind
 * functions fall back to the ordinary materials and the draw functions do nothing. Plants are
 * handled in chunks, which are culled, sorted and thinned out as a whole.
 */
#include "picture/layers/environment.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace pvw {

namespace {

using platform::ShaderStage;

constexpr pv::DrawUniforms plainDraw = {.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}};
constexpr float masonryReach = 3000;  // metres
constexpr std::uint32_t speciesSlot = 17;

// The land and the road are asked about separately, since a stage can bring one part and leave the
// other to the ordinary materials.
bool drawsLand(const GpuWorld& world) {
  return world.environment.ready && world.stage->environment.groundPart;
}
bool drawsRoad(const GpuWorld& world) {
  return world.environment.ready && world.stage->environment.roadPart;
}

// --- upload ---

bool loadPictures(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  const pv::Environment& from = world.stage->environment;
  EnvironmentObjects& to = world.environment;
  // Pairs each texture of the world with its path by reference, so that the loop below fills the
  // world directly.
  const struct {
    platform::gpu::Texture& texture;
    const std::string& path;
  } tiles[] = {{to.grass, from.grassTexture},
               {to.rock, from.rockTexture},
               {to.stone, from.stoneTexture},
               {to.plants, from.plantsTexture}};
  for (const auto& tile : tiles) {
    tile.texture = target.textures.byPath(*world.stage, files, tile.path, TextureStore::Content::linear,
                                          TextureStore::Need::required);
    if (!tile.texture) return false;
  }
  const auto raster = [&](const char* name, const void* texels, std::int32_t width, std::int32_t height) {
    return target.textures.create(name + world.stage->worldId, texels, static_cast<std::uint32_t>(width),
                                  static_cast<std::uint32_t>(height), platform::gpu::Format::rgba8,
                                  TextureStore::Levels::one);
  };
  // The world's id is part of the name, so rasters of two worlds get different names in the store.
  world.groundMap = raster("#envcover:", from.cover.data, from.coverWidth, from.coverHeight);
  std::vector<std::uint32_t> slopes;
  const auto cells =
      static_cast<std::size_t>(from.skylineWidth) * static_cast<std::size_t>(from.skylineHeight);
  for (std::size_t i = 0; i < cells; i++) {
    // Repeats the one byte of a cell in all four channels of the rgba8 texel: 0x80 becomes
    // 0x80808080.
    slopes.push_back(0x01010101u * pv::readAt<std::uint8_t>(from.skyline, i));
  }
  world.canopyPhoto = raster("#envsky:", slopes.data(), from.skylineWidth, from.skylineHeight);
  return world.groundMap && world.canopyPhoto;
}

bool uploadPlants(const UploadTarget& target) {
  const pv::Environment& from = target.world.stage->environment;
  EnvironmentObjects& to = target.world.environment;
  using platform::gpu::BufferUse;
  to.species = makeBuffer(target.log, from.species.data(), from.species.size() * sizeof(from.species[0]),
                          BufferUse::shader, "environment species");
  // A world without plants is complete with the species alone. Its plantPositions stay null, which
  // is how the draw functions know that there are no plants.
  if (!to.species || from.plantPositions.empty()) return to.species != nullptr;
  to.plantPositions = makeBuffer(target.log, from.plantPositions.data, from.plantPositions.bytes,
                                 BufferUse::shader, "environment plants");
  to.plantAttributes = makeBuffer(target.log, from.plantAttributes.data, from.plantAttributes.bytes,
                                  BufferUse::shader, "environment plants", platform::gpu::Format::rgba8Uint);
  return to.plantPositions && to.plantAttributes;
}

void uploadMasonry(const UploadTarget& target) {
  for (const pv::Environment::Masonry& piece : target.world.stage->environment.meshes) {
    // The last number of each stream is its stride in bytes: 12 for three floats, 4 for a colour,
    // 8 for loc.
    const MeshStream streams[] = {{piece.positions.data, piece.positions.bytes, 12},
                                  {piece.normals.data, piece.normals.bytes, 12},
                                  {piece.colours.data, piece.colours.bytes, 4},
                                  {piece.loc.data, piece.loc.bytes, 8}};
    LandMesh mesh;
    // A piece that fails is left out and the world still loads, unlike a missing picture or plant
    // buffer.
    if (!createMesh(target.log, mesh, streams, indicesOf(piece.indices), "environment masonry")) continue;
    mesh.cull = {.on = true, .centreX = piece.centreX, .centreZ = piece.centreZ, .radius = piece.radius};
    target.world.environment.masonry.push_back(std::move(mesh));
  }
}

// --- plants ---

// A box of plants relative to the origin of the frame.
struct Chunk {
  pv::float3 low, high;

  // The camera of the frame's constants is relative to the origin, so the box has to be moved
  // there before the two are compared.
  Chunk(const pv::Environment::PlantChunk& chunk, const pv::float4& origin)
      : low(chunk.min - pv::float3{origin.x, origin.y, origin.z}),
        high(chunk.max - pv::float3{origin.x, origin.y, origin.z}) {}
  // From a point to the nearest one of the box.
  pv::float3 gap(pv::float3 p) const {
    // On each axis at most one of the two differences is positive, and inside the box neither is.
    // For a box from 10 to 20, a point at 4 gives 6, one at 25 gives 5 and one at 15 gives 0. The
    // result holds lengths without a direction.
    return {std::max({low.x - p.x, 0.0f, p.x - high.x}), std::max({low.y - p.y, 0.0f, p.y - high.y}),
            std::max({low.z - p.z, 0.0f, p.z - high.z})};
  }
};

// The shader fades single plants out a little before or after these distances.
bool faded(const pv::Environment::PlantChunk& chunk, pv::float3 gap, const pv::float4& fade) {
  // The factors keep a chunk somewhat beyond the nominal distance, so that it isn't dropped while
  // the shader still shows some of its plants. Verges are measured in all three dimensions, the
  // others on the ground alone. With fade.w at 400 a wood goes beyond 500 m; with 0 it is not
  // dropped for its distance.
  if (chunk.verge) return pv::length(gap) > 1.17f * fade.y;
  return fade.w > 0 && std::hypot(gap.x, gap.z) > 1.25f * fade.w;
}

void bindPlants(FrameContext& frame, const EnvironmentObjects& objects) {
  frame.commands.setBuffer(ShaderStage::vertex, 20, objects.plantPositions);
  frame.commands.setBuffer(ShaderStage::vertex, 21, objects.plantAttributes);
  // The vertex and the pixel shader both read the species, from the same slot.
  for (const ShaderStage stage : {ShaderStage::vertex, ShaderStage::pixel})
    frame.commands.setBuffer(stage, speciesSlot, objects.species);
  frame.setTexture(0, objects.plants);
}

// The highest of a cell come first, and where the processor draws they have to do: a verge's everywhere, a wood's far
// away, where a tree costs as much as a near one.
std::uint32_t shownOf(const FrameContext& frame, const GpuWorld& world,
                      const pv::Environment::PlantChunk& chunk, float awayM) {
  constexpr float wholeM = 200, leastShare = 0.3f;  // of a wood
  // Rounds up, so that a chunk with any plants keeps at least one: 8 plants leave 2.
  if (frame.plain && chunk.verge) return (chunk.count + 6) / 7;
  // The share falls with distance until it reaches leastShare: at 400 m it is a half, so 101
  // plants leave 51, and at 1000 m it is 0.3 instead of 0.2. Both sides meet at wholeM, where the
  // share is 1, so no step shows there.
  if (frame.plain && awayM > wholeM)
    return static_cast<std::uint32_t>(
        std::ceil(static_cast<float>(chunk.count) * std::max(wholeM / awayM, leastShare)));
  if (!chunk.verge) return chunk.count;
  // On the low tier half of a verge is drawn, rounded up: 5 plants leave 3.
  return world.stage->tier == "low" ? (chunk.count + 1) / 2 : chunk.count;
}

void drawPlants(FrameContext& frame, const GpuWorld& world) {
  const pv::SceneData& stage = *world.stage;
  const pv::FrameUniforms& f = frame.constants;
  const pv::float3 camera = {f.camPos.x, f.camPos.y, f.camPos.z};
  // The nearest first: no light is worked out for leaves behind leaves.
  std::vector<std::pair<float, const pv::Environment::PlantChunk*>> shown;
  // The list keeps pointers into the stage's chunks, which stay where they are during the frame.
  for (const pv::Environment::PlantChunk& chunk : stage.environment.plantChunks) {
    const pv::float3 gap = Chunk(chunk, f.origin).gap(camera);
    // While warming, distance drops nothing, but the test against the frustum below still applies.
    if (!frame.warming && faded(chunk, gap, f.e.fade)) continue;
    if (!frame.inFrustum({.valid = true, .min = chunk.min, .max = chunk.max})) continue;
    shown.emplace_back(pv::length(gap), &chunk);
  }
  // Chunks around the camera all have distance 0; a stable sort keeps them in the stage's order
  // from frame to frame.
  std::ranges::stable_sort(shown, {}, [](const auto& row) { return row.first; });
  frame.commands.setPipeline(frame.pipelines->environment.plants(frame.targets.multisampled()));
  bindPlants(frame, world.environment);
  // Woods and verges differ in a uniform, so each kind is drawn in a run of its own after one
  // upload. Within a run the order by distance holds.
  for (const bool verge : {false, true}) {
    pv::DrawUniforms draw = plainDraw;
    draw.a = {1, verge ? 1.0f : 0.0f, 0, 0};
    frame.uploadDraw(draw);
    for (const auto& [away, chunk] : shown) {
      if (chunk->verge != verge) continue;
      frame.drawSquares(shownOf(frame, world, *chunk, away), chunk->first);
    }
  }
}

}  // namespace

// Returns true for a world without an environment, since nothing is missing then. On false an
// error has been logged and ready stays unset, even if some textures were already loaded.
bool uploadEnvironment(const UploadTarget& target, pv::Files& files) {
  GpuWorld& world = target.world;
  if (!world.stage->environment.present) return true;
  // Checked before anything is loaded, because the pictures and plants would be of no use without
  // the shaders.
  if (!target.pipelines.environment.complete) {
    target.log.errors.push_back("this world needs the environment shaders, which did not compile on this PC");
    return false;
  }
  if (!loadPictures(target, files) || !uploadPlants(target)) {
    target.log.errors.push_back("the world's environment could not be loaded");
    return false;
  }
  uploadStrips(target, world.stage->environment.roads, world.environment.roads, "environment road");
  uploadMasonry(target);
  // Has to stay behind the uploads above: from here on the draw functions use the textures and
  // buffers without checking each one.
  world.environment.ready = true;
  return true;
}

// --- materials ---

void bindLand(FrameContext& frame, const GpuWorld& world) {
  // The slopes go to slots 22 and 23 for both kinds of land, so they are bound ahead of the
  // choice.
  for (std::uint32_t i = 0; i < world.slopes.size(); i++) frame.setTexture(22 + i, world.slopes[i]);
  if (drawsLand(world)) {
    const EnvironmentPipelines& made = frame.pipelines->environment;
    frame.commands.setPipeline(frame.linked ? made.terrainJoint : made.terrain);
    frame.setTexture(0, world.environment.grass);
    frame.setTexture(1, world.environment.rock);
    return;
  }
  frame.commands.setPipeline(frame.linked ? frame.pipelines->terrainJoint : frame.pipelines->terrain);
  for (std::uint32_t i = 0; i < world.ground.size(); i++) frame.setTexture(i, world.ground[i]);
}

void bindVerge(FrameContext& frame, const GpuWorld& world) {
  if (drawsLand(world)) {
    const EnvironmentPipelines& made = frame.pipelines->environment;
    frame.commands.setPipeline(frame.below() ? made.vergeBeside : made.verge);
    frame.setTexture(0, world.environment.grass);
    frame.setTexture(1, world.environment.rock);
    frame.setTexture(2, world.environment.stone);
    return;
  }
  frame.commands.setPipeline(frame.below() ? frame.pipelines->shoulderBeside : frame.pipelines->shoulder);
  // Slots 0 to 2 get the road's textures 2 to 4: verge, soil and leaf litter. The first two belong
  // to the asphalt and are bound by bindRoad.
  for (std::uint32_t i = 0; i < 3; i++) frame.setTexture(i, world.road[2 + i]);
}

// Setts bring a margin of earth of their own.
void drawVergeStrip(FrameContext& frame, const GpuWorld& world, const Mesh& strip) {
  // A negative index becomes a huge number in this cast, so the comparison below also catches a
  // strip without a source and gives it the margin.
  const auto source = static_cast<std::size_t>(strip.sourceIndex);
  const std::vector<pv::RoadMesh>& strips = world.stage->shoulderMeshes;
  const bool margin = source >= strips.size() || strips[source].withoutCobble;
  pv::DrawUniforms draw = world.vergeDraw;
  draw.b.y = margin ? 0.0f : 1.0f;
  // The two shaders take the flag from different fields and with opposite meaning: b.y is 0 for a
  // strip with a margin, while a.x is 1. The environment's variant starts from plainDraw, so
  // nothing of vergeDraw reaches it.
  if (drawsLand(world)) {
    draw = plainDraw;
    draw.a.x = margin ? 1.0f : 0.0f;
  }
  frame.uploadDraw(draw);
  frame.drawMesh(strip);
}

void bindRoad(FrameContext& frame, const GpuWorld& world) {
  // This branch uploads no uniforms, unlike the ordinary one below, which needs roadDraw.
  if (drawsRoad(world)) {
    const EnvironmentPipelines& made = frame.pipelines->environment;
    frame.commands.setPipeline(frame.below() ? made.roadBeside : made.road);
    frame.setTexture(0, world.environment.stone);
    return;
  }
  frame.commands.setPipeline(frame.below() ? frame.pipelines->roadBeside : frame.pipelines->road);
  frame.uploadDraw(world.roadDraw);
  frame.setTexture(0, world.road[0]);
  frame.setTexture(1, world.road[1]);
}

// The joint of two stages is cut along their ordinary meshes.
const std::vector<Mesh>& roadMeshes(const FrameContext& frame, const GpuWorld& world) {
  // A world whose own road strips are empty falls back to the ordinary meshes, though bindRoad
  // still picks the environment's material.
  const bool own = drawsRoad(world) && !world.environment.roads.empty() && !frame.linked;
  return own ? world.environment.roads : world.roads;
}

// --- plants and masonry ---

void drawEnvironment(FrameContext& frame, const GpuWorld& world) {
  const EnvironmentObjects& objects = world.environment;
  if (!objects.ready) return;
  frame.beginPass("environment");
  frame.commands.setPipeline(frame.pipelines->environment.masonry);
  frame.setTexture(1, objects.rock);
  const pv::float4 &eye = frame.constants.camPos, &origin = frame.constants.origin;
  for (const LandMesh& mesh : objects.masonry) {
    // The cull record is in package coordinates, so the origin is added back to the camera. With
    // an origin at x 5000 and the camera at 20, the distance is taken from 5020.
    const bool near = mesh.cull.distanceTo(eye.x + origin.x, eye.z + origin.z) <= masonryReach;
    if (near || frame.warming) frame.drawMesh(mesh);
  }
  // The plants follow the masonry and bind a pipeline of their own, so nothing after this may
  // count on the masonry's.
  if (objects.plantPositions) drawPlants(frame, world);
}

void drawEnvironmentShadows(FrameContext& frame, const GpuWorld& world) {
  const EnvironmentObjects& objects = world.environment;
  if (!objects.ready || !objects.plantPositions) return;
  frame.countFor("shadowEnvironment");
  frame.commands.setPipeline(frame.pipelines->environment.plantShadow);
  bindPlants(frame, objects);
  pv::DrawUniforms draw = plainDraw;
  draw.a = {0, 0, 1, 0};  // the map is kept for a while: no wind
  frame.uploadDraw(draw);
  // Draws the full count of a chunk, without the thinning of shownOf or the fading by distance.
  // Verge plants cast no shadow here.
  for (const pv::Environment::PlantChunk& chunk : world.stage->environment.plantChunks) {
    if (!chunk.verge && frame.shadesMap({true, chunk.min, chunk.max}))
      frame.drawSquares(chunk.count, chunk.first);
  }
  // The masonry needs another pipeline than the plants, which are drawn as squares from buffers
  // instead of from meshes.
  frame.commands.setPipeline(frame.pipelines->shadowPosition);
  for (const LandMesh& mesh : objects.masonry) {
    if (frame.shadesMap(mesh.bounds)) frame.drawMesh(mesh);
  }
}

}  // namespace pvw
