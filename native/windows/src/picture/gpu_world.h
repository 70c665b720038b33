#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "picture/mesh.h"
#include "pv/stage/lighting.h"
#include "pv/stage/scene.h"

namespace pvw {

struct WorldPipelines;

// A piece of land with its own limit of sight.
struct LandMesh : Mesh {
  pv::CullRecord cull;
  bool castsShadows = false;  // something that stands on the ground
};

// Instances that stand close together, so that those beside the picture are left out.
struct InstanceCell {
  std::uint32_t first = 0, count = 0;
  Bounds bounds;
};

// All instances of one card or model in 200 m of road.
struct InstanceRow {
  platform::gpu::Buffer instances;
  std::uint32_t count = 0;
  pv::DrawUniforms draw;
  std::int32_t segment = 0;
  bool segmented = false;  // drawn only while its segment is near
  bool castsShadows = false;
  std::int32_t sourceIndex = -1;  // of the stage's row
  Bounds bounds;
  std::vector<InstanceCell> cells;  // one after the other; none: all instances are one
};

struct CardRow : InstanceRow {
  platform::gpu::Texture texture, light;
};

// One primitive of a glTF model.
struct GpuPrimitive {
  platform::gpu::Buffer vertices, indices;
  std::uint32_t indexCount = 0;
  platform::gpu::Texture texture;  // none: plain colour
  pv::float4 baseColour = {1, 1, 1, 1};
  bool cutout = false;
};
using PrimitiveList = std::shared_ptr<const std::vector<GpuPrimitive>>;

struct ModelRow : InstanceRow {
  PrimitiveList primitives;
};

// The frames of a species as they are drawn up to a distance.
struct AnimalLevel {
  float maxM = 0;
  std::vector<PrimitiveList> walk, graze;
};
struct DrawnAnimal {
  PrimitiveList frame;
  pv::CardInstance place;
  float distance = 0;
};
struct Animals {
  std::map<std::int32_t, std::vector<AnimalLevel>> species;
  std::vector<DrawnAnimal> drawn;  // in this frame, nearest first
  std::vector<pv::CardInstance> places;
  platform::gpu::Buffer instances;  // the same on the GPU; null without animals
};

// What the world's creators placed; its rows stand behind the stage's own.
struct CreatorObjects {
  struct Rows {
    std::size_t cards = 0, models = 0;
  };
  std::optional<Rows> firstRows;  // none before the first objects came
  // Holds the models: a new one at a dropped one's address would be taken for it.
  std::map<std::shared_ptr<const pv::ModelVariant>, PrimitiveList> models;
  std::int32_t objectCount = 0, drawnCount = 0;
};

// What a world brings whose land is painted by rules. Its maps of the land stand where others have a ground
// map and a canopy photograph.
struct EnvironmentObjects {
  bool ready = false;  // all of it is here
  platform::gpu::Texture grass, rock, stone, plants;
  platform::gpu::Buffer plantPositions, plantAttributes, species;
  std::vector<Mesh> roads;
  std::vector<LandMesh> masonry;
};

// Ground out of which the shader lets grass grow, by squares of the land.
struct SwardCell : InstanceCell {
  float sodM2 = 0;  // its largest piece
};
struct SwardField {
  platform::gpu::Buffer sods;
  std::vector<SwardCell> cells;
  Bounds bounds;
};
struct Sward {
  platform::gpu::Texture tufts;
  std::vector<SwardField> fields;
};

struct DrapeMesh : Mesh {
  float roadPosition = 0;  // metres along the road
};

// What the cloth shader knows about a rider's clothes besides their colours: seams, folds and fabrics, as
// pv::apparel::GarmentMap has them.
struct ClothSurface {
  platform::gpu::Texture material, panels, fabrics, panelTable;
  float metresAcross = 1;  // of cloth, the whole atlas
  float tileMetres = 1;    // of cloth, one tile of a fabric
};

// A part of a rider: 64-byte vertices that follow joints of the palette.
struct SkinnedPart : GpuPrimitive {
  std::uint32_t firstJoint = 0;  // of its skin within the palette
  bool hidden = false;
  std::int32_t image = -1;                    // its picture's number in the model
  bool onAtlas = false;                       // cloth that a kit's texture fits, and no other
  bool hair = false;                          // drawn from both sides, cut out
  std::shared_ptr<const ClothSurface> cloth;  // its fabric; null: a plain picture
};

// One stage on the GPU: what the passes draw. Filled by uploadWorld on any thread, then only read; a replaced
// buffer is a new object. Geometry stays in package coordinates, the shaders subtract the stage's origin.
struct GpuWorld {
  std::shared_ptr<const pv::SceneData> stage;
  std::shared_ptr<const WorldPipelines> pipelines;  // made for this kind of world; null: the renderer's

  std::vector<LandMesh> backdrop, ribbon, gates, birds;
  std::vector<Mesh> roads, shoulders;
  std::vector<Mesh> cobbles, water;  // layers of their own: none is uploaded without its pass
  std::array<platform::gpu::Texture, 2> waterTextures;  // ripples, foam
  std::array<platform::gpu::Texture, 2> setts;          // of the cobbles, and their normals
  std::array<platform::gpu::Texture, 7>
      ground;  // grass, its normals, rock, its normals, dirt, its normals, scree
  std::array<platform::gpu::Texture, 2> slopes;  // far off: their rock, their woods
  std::array<platform::gpu::Texture, 5> road;  // asphalt, its normals, verge, soil, leaf litter
  pv::DrawUniforms roadDraw, vergeDraw, drapeDraw, waterDraw, cobbleDraw;

  std::vector<CardRow> cards;
  std::vector<ModelRow> models;
  Animals animals;
  CreatorObjects creators;
  EnvironmentObjects environment;
  Sward sward;
  std::vector<DrapeMesh> drapes;

  float skySunAzimuth = 0, skySunHeight = 0;  // in the picture of the sky, radians
  platform::gpu::Texture sky, canopy, groundMap, canopyPhoto;
  pv::SceneLighting look;  // what the stage says; frames begin from it

  // Those who ride there. They come along when another stage takes this one's place: Renderer::exchangeStage.
  std::vector<SkinnedPart> rider;
  platform::gpu::Buffer riderJoints;  // four columns a joint, rewritten each frame

  std::vector<std::vector<SkinnedPart>> otherRiders;  // the finest level first; none: only the user is drawn
  std::vector<std::vector<SkinnedPart>> dressedRiders;  // the same for those who wear a kit
  std::map<std::int32_t, SkinnedPart> otherHair;        // by the hair style of a look
  std::vector<SkinnedPart> otherHelmets;                // shapes that take the place of the model's own
  platform::gpu::Buffer otherJoints;                    // of all of them, one rider after the other
};

}  // namespace pvw
