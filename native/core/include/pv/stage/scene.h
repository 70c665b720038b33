#pragma once
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/glb.h"
#include "pv/base/image.h"
#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "pv/route/route_line.h"
#include "pv/route/traversals.h"
#include "pv/stage/animals.h"
#include "pv/stage/bytes.h"
#include "pv/stage/environment.h"
#include "pv/stage/road_mesh.h"
#include "pv/stage/structures.h"
#include "pv/stage/uniforms.h"
#include "pv/stage/water_palette.h"

// The description of one ridable stage: what the renderer draws and the ride asks. Records only. Built on a
// worker by buildStage or buildRouteStage, then shared and no longer changed by the main thread.
//
// Two frames of reference: meshes and instances stay in package coordinates (the vertex frame); the road line
// is relative to the stage's origin (the road frame).
namespace pv {

struct Pack;

// A picture that lies in the package as RGBA8 texels.
struct RawPicture {
  ByteView texels;
  std::int32_t width = 0, height = 0;
};

// When a mesh is skipped: farther from the camera than the pass's limit.
struct CullRecord {
  bool on = false;
  float centreX = 0, centreZ = 0, radius = 0;

  float distanceTo(float x, float z) const { return std::hypot(centreX - x, centreZ - z) - radius; }
};

// A piece of land: backdrop tiles, the strip along the road, far hills, gates, birds.
struct TileMesh {
  std::string name;
  std::uint64_t vertexCount = 0;
  ByteView positions;  // 3 floats
  ByteView uvs;        // 2 x u16, 0 to 1
  ByteView normals;    // 3 floats
  ByteView colours;    // 4 x u8
  ByteView splat;      // 4 x u8: grass, rock, dirt, scree
  IndexView indices;
  RawPicture macro;  // the land's normal in world axes, * 0.5 + 0.5
  CullRecord cull;
};

struct CobbleMesh {
  std::uint64_t vertexCount = 0;
  ByteView positions;                              // 3 floats
  std::vector<float> uvs, normals, surf, colours;  // 2, 3, 1 and 3 a vertex
  IndexView indices;
};

// A band of far scenery.
struct Drape {
  std::uint64_t vertexCount = 0;
  ByteView positions;               // 3 floats
  std::vector<float> uvs, weights;  // 2 and 1 a vertex
  IndexView indices;
  std::string texture;
  float anchorD = 0;
};

struct WaterMesh {
  std::uint64_t vertexCount = 0;
  ByteView positions;                                       // 3 floats
  std::vector<float> normals, uvs, flows, waterAttributes;  // 3, 2, 2 and 4 a vertex
  IndexView indices;
  std::string kind = "lake";  // "fall" and "mist" are drawn after all others
  std::string body;
  std::array<float, 6> bbox = {};  // min x, y, z, max x, y, z
};

struct TextureSlot {
  std::string path;
  bool isColour = true;  // false: a normal map
};

// One plant, rock or model as the GPU reads it.
struct CardInstance {
  float4 position;  // x, y, z and the signed size, negative when mirrored; for models the scale
  float4 params;    // cards: size, yaw, 0, 0; models: yaw, tilt, 0, 0
  float4 tint = {1, 1, 1, 1};
};
static_assert(sizeof(CardInstance) == 48);

// All instances of one card within 200 m of road.
struct CardBatch {
  std::string texture;
  std::string light;  // a picture of how much light gets to it from the left, above and the right; or empty
  std::string name;
  std::vector<CardInstance> instances;
  DrawUniforms draw;
  std::optional<std::int32_t> bucket;  // floor(distance / 200); none: seen from everywhere
  bool forest = false;                 // casts shadows
};

// One model of a kind of plant or rock, shared by all batches that draw it.
struct ModelVariant {
  std::string id;
  std::shared_ptr<const GLB> glb;
  std::vector<GLB::Mesh> meshes;
  std::int32_t triangleCount = 0;
};

struct ModelBatch {
  std::shared_ptr<const ModelVariant> variant;
  std::vector<CardInstance> instances;
  std::int32_t bucket = 0;
  DrawUniforms draw;
  bool isRock = false;
};

// A level of detail of an animal. A frame is the list of meshes of one node.
struct AnimalLod {
  float maxM = 600;
  std::shared_ptr<const GLB> model;
  std::vector<std::vector<GLB::Mesh>> walk, graze;
};

// Where trees shade the road.
struct ForestField {
  RawPicture texture;
  float x0 = 0, z0 = 0, texelsPerMetre = 0, pageT = 0;
  float pagesAcross = 0, pagesDown = 0, invWidth = 0, invHeight = 0;
  float rT = 0, pageStride = 0;
};

// Colours and photographs that take over the look of the land. rows is copied into the frame constants.
struct GroundArt {
  std::int32_t mode = 0;  // 1: a ground map; 2: a canopy photograph over the far forest
  RawPicture groundMap;
  std::string canopyTile;
  float4 art;  // x0, z0, 1 / width, 1 / depth in metres
  struct Rows {
    float4 artP, artFloor, artRock, artSoil, artVerge, artCool, artWarm;
    std::array<float4, 8> artMean;  // grass, rock, dirt, scree, canopy, verge, soil, litter
  } rows;
  float3 broadleafTint = {1, 1, 1};
  float3 coniferTint = {1, 1, 1};
};

// What land, road and verge are made of. Paths are loaded by the renderer.
struct SurfaceMaterials {
  std::array<TextureSlot, 7> ground;  // grass, its normals, rock, its normals, dirt, its normals, scree
  TextureSlot asphaltColour, asphaltNormal, vergeColour;
  std::optional<TextureSlot> shoulderBandsDirt, shoulderLitter;
  float asphaltTexelScale = 0, asphaltContrast = 0, asphaltContrastMid = 0, asphaltNormalScale = 0;
  float4 asphaltBleach, asphaltTint = {1, 1, 1, 1}, asphaltDetail, asphaltCrack;
  float4 shoulderParams, shoulderTint;
  TextureSlot cobbleColour, cobbleNormal;
  float4 cobbleParams, cobbleEarth, cobbleTint = {1, 1, 1, 1}, cobbleVerge;
  std::optional<std::string> skyPanorama;
};

// A picture made by the build itself. Its name begins with "#" and stands where a path would.
struct StageImage {
  RgbaImage picture;
  bool srgb = true;
  bool makeMips = true;
};

struct Bird {
  float3 centre;
  float radius = 0, rate = 0, phase = 0, scale = 1, heading = 0, halfPath = 0;
  bool soaring = false;
};

struct SceneData {
  std::string worldId, worldVersion;
  std::string tier = "high";  // or "low", "ribbon"
  std::string lookSource = "bundled";
  Json look;
  std::shared_ptr<const Pack> pack;
  bool importedRoute = false;  // made from a GPX file
  bool reversed = false;       // ridden back

  RouteLine roadLine;  // relative to origin
  float3 origin;
  std::optional<double> refLat, refLon;
  std::optional<RoadTraversals> physicalRoad;

  std::vector<TileMesh> backdropTiles, ribbonTiles;
  std::vector<std::string> backdropKeys;  // one for each backdrop tile
  std::vector<RoadMesh> roadMeshes, shoulderMeshes;
  std::vector<CobbleMesh> cobbleMeshes;
  SurfaceMaterials materials;

  std::vector<CardBatch> cardBatches;
  std::vector<ModelBatch> modelBatches;
  std::vector<Drape> drapes;
  float4 drapeTint = {0.66f, 0.64f, 0.42f, 1};
  ForestField forestField;
  GroundArt groundArt;
  Environment environment;

  water::Palette waterPalette;
  std::string waterNormalTexture = "/textures/water/water_nor.png";
  std::string waterFoamTexture = "/textures/water/water_foam.png";
  std::vector<WaterMesh> waterMeshes;

  BridgeData bridges;
  VenueData venue;
  std::vector<animals::Animal> animals;
  std::map<std::int32_t, std::vector<AnimalLod>> animalModels;

  std::vector<TileMesh> gateMeshes;  // made when a ride begins
  std::int32_t startGateIndex = -1, finishGateIndex = -1;
  float finishRevealDistance = 0;
  std::vector<Bird> birds;
  std::vector<TileMesh> birdMeshes;

  std::map<std::string, StageImage> images;

  std::vector<std::string> missingCards;
  std::map<std::string, std::int32_t> statistics;
  std::uint64_t triangleCount = 0;
  std::vector<std::string> notes;  // what the build left out, and why
};

}  // namespace pv
