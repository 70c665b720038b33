/*
 * Draws small stages on the software device, reads the pictures back and judges them by the mean
 * colour of squares or by the number of pixels that differ between two pictures. Most tests build
 * a stage, change it, hand it to a helper that uploads it, and then look at it through a pinned or
 * fixed camera. Limits are loose on purpose, since they compare one place with another, or the
 * same place with and without a thing, instead of exact values. Other tests need no picture and
 * check the upload log, the output size or the cutting of the grass.
 */
#include "picture/renderer.h"

#include <algorithm>
#include <cmath>

#include "gpu_support.h"
#include "picture/layers/sward.h"
#include "picture/stage_joint.h"
#include "program/renderer_setup.h"
#include "program/rider_preview.h"
#include "pv/ride/ride_step.h"
#include "pv/stage/gates.h"
#include "ride/company.h"
#include "small_stage.h"
#include "support.h"

namespace {

// Small pictures: the software device draws them in milliseconds.
constexpr std::uint32_t width = 320, height = 180;

// One stage with all that is needed to draw it. Members are destroyed in reverse order, so the
// command list and the renderer go before the device they were made from. The switches live as
// long as the object: a test that turns shadows off keeps them off for its later pictures.
struct Drawing {
  pvw::Device device;
  std::unique_ptr<pvw::Renderer> renderer;
  platform::gpu::Commands commands;
  pv::FolderFiles files{"/nowhere"};
  pvw::PictureSwitches switches = pvw::pictureSwitches({});

  // The sample count and the kind of shaders are set before createPipelines, which builds for
  // them. The world comes last. Failures are reported with EXPECT, so a test goes on after them
  // and may fail again further down.
  explicit Drawing(std::shared_ptr<const pv::SceneData> stage, int samples = 4, bool plainShaders = false) {
    device.gpu = support::gpuDevice();
    renderer = std::make_unique<pvw::Renderer>(device);
    renderer->msaaRequested = samples;
    renderer->plainShaders = plainShaders;
    commands = platform::gpu::Commands(device.gpu, "test frame");
    EXPECT_TRUE(renderer->createPipelines()) << renderer->log.errors.back();
    EXPECT_TRUE(renderer->setOutputSize(width, height));
    EXPECT_TRUE(renderer->uploadWorld(std::move(stage), files, "", nullptr)) << renderer->log.errors.back();
  }

  // Each call replaces the pinned camera but leaves the other switches alone. The ride is a fresh
  // one, so it carries nothing from one picture to the next.
  support::Picture take(pv::float3 eye, pv::float3 target) {
    switches.pinned = pvw::PinnedCamera{eye, target};
    pv::Ride ride;
    renderer->renderAlone(commands, ride, switches);
    support::Picture picture;
    EXPECT_TRUE(renderer->readback(commands, picture.rgba, picture.width, picture.height));
    return picture;
  }
};

struct Colour {
  double r = 0, g = 0, b = 0;
  double brightness() const { return r + g + b; }
};

// Averages a square whose upper left corner is x, y: i % size walks along a row and i / size down
// the rows. The square must lie within the picture. Channels run from 0 to 255, so a brightness
// runs from 0 to 765.
Colour meanOf(const support::Picture& picture, std::uint32_t x, std::uint32_t y, std::uint32_t size = 8) {
  Colour mean;
  for (std::uint32_t i = 0; i < size * size; i++) {
    const std::uint8_t* pixel = picture.at(x + i % size, y + i / size);
    mean.r += pixel[0];
    mean.g += pixel[1];
    mean.b += pixel[2];
  }
  const double count = size * size;
  return {mean.r / count, mean.g / count, mean.b / count};
}

// The parameter is the number of samples per pixel. Only the TEST_P below uses this fixture; a
// plain TEST with the same suite word derives from testing::Test and has no parameter.
struct renderer : testing::TestWithParam<int> {};

// The sun stands in the south-east, so shadows fall to the north-west.
TEST_P(renderer, drawsLightShadowAndSkyWhereTheyBelong) {
  Drawing drawing(support::smallStage(), GetParam());
  const support::Picture ahead = drawing.take({-30, 2.2f, 0.5f}, {0, 1.6f, 0.5f});
  // The camera looks along +x, almost level: row 20 is well above the horizon, row 160 is the road
  // just before the eye, and the square at column 270 lies to the right of the road.
  const Colour sky = meanOf(ahead, 160, 20), road = meanOf(ahead, 156, 160),
               meadow = meanOf(ahead, 270, 130, 16);
  EXPECT_GT(sky.b, sky.r);
  EXPECT_GT(sky.brightness(), 450);
  EXPECT_NEAR(road.r, road.g, 12);  // grey
  EXPECT_GT(meadow.g, meadow.b * 1.3);
  EXPECT_LT(meadow.brightness(), sky.brightness());

  // The box from both sides: one is lit, the other dim but not black.
  const Colour lit = meanOf(drawing.take({30, 2, 25}, {30, 1.7f, 8}), 156, 86);
  const Colour dim = meanOf(drawing.take({30, 2, -9}, {30, 1.7f, 8}), 156, 86);
  EXPECT_GT(lit.r, 1.4 * dim.r);
  EXPECT_GT(dim.r, 20);
  EXPECT_GT(lit.r, 1.5 * lit.g);

  // From above: the crowns' shadows lie beside their row, on the side away from the sun.
  const support::Picture above = drawing.take({10, 60, -18}, {10, 0, -18.5f});
  double darkest = 1e9, brightest = 0;
  // Walks along one row of the picture in 25 squares that touch each other, so both the shadows
  // and the gaps between them are met, wherever exactly they fall.
  for (std::uint32_t x = 60; x < 260; x += 8) {
    const double brightness = meanOf(above, x, 94).brightness();
    darkest = std::min(darkest, brightness);
    brightest = std::max(brightest, brightness);
  }
  EXPECT_LT(darkest, 0.75 * brightest);
  drawing.switches.shadows = false;
  const support::Picture without = drawing.take({10, 60, -18}, {10, 0, -18.5f});
  // Without shadows even the darkest square has to be clearly brighter than before. This shows
  // that the dark squares were shadows and not dark ground.
  for (std::uint32_t x = 60; x < 260; x += 8) EXPECT_GT(meanOf(without, x, 94).brightness(), 1.1 * darkest);
}
// One sample and four take different ways to the finished picture, and both must pass the same
// checks.
INSTANTIATE_TEST_SUITE_P(samples, renderer, testing::Values(1, 4));

TEST(renderer, groundHasNoHolesAlsoFarFromZero) {
  // Near 20480 a 32-bit float can only step by about 2 mm, which is enough to open seams between
  // meshes that do not share their corners exactly. The camera uses the same small coordinates for
  // both origins.
  for (const pv::float3 origin : {pv::float3{}, pv::float3{20480, 400, 20480}}) {
    for (const bool imported : {true, false}) {
      Drawing drawing(support::smallStage({.importedRoad = imported, .origin = origin, .hills = 12}));
      for (const float x : {-250.0f, 0.0f, 250.0f}) {
        // The target is a metre aside, so that the view is steep but not exactly vertical.
        const support::Picture picture = drawing.take({x, 90, 0}, {x + 1, 0, 0});
        for (std::uint32_t i = 0; i < width * height; i++) {
          const std::uint8_t* pixel = &picture.rgba[std::size_t{i} * 4];
          // Looking down, only ground may be seen. Blue that leads both red and green by more than
          // 12 counts as sky shining through; the first such pixel ends the test, with its place
          // in the message.
          ASSERT_LE(pixel[2], std::max(pixel[0], pixel[1]) + 12)
              << "sky at " << i % width << ", " << i / width;
        }
      }
    }
  }
}

// The road wins over its land by a distance that grows with the slope, along the ground without end.
TEST(renderer, theSkyStaysBehindLandThatIsSeenAlongTheGround) {
  Drawing drawing(support::smallStage());
  const support::Picture picture = drawing.take({-200, 0.7f, 100}, {200, 0.7f, 100});
  // Eye and target are equally high, so the horizon is at half the height. Row 90 is the first
  // below it; row 91 leaves one row for the edge itself.
  constexpr std::uint32_t belowHorizon = height / 2 + 1;
  for (std::uint32_t x = 0; x < width; x++) {
    const std::uint8_t* pixel = picture.at(x, belowHorizon);
    ASSERT_LE(pixel[2], pixel[1]) << "sky at " << x;
  }
}

// A white pillar of two joints: its foot stands still, its top is bent aside. A share of the top can
// follow the foot.
pvw::SkinnedPart pillar(pvw::RenderLog& log, float share = 0) {
  // The layout that the skinning reads: 12 + 4 + 12 + 4 + 8 + 8 + 16 = 64 bytes. The two gaps fill
  // each three-part vector up to 16 bytes and must stay, since the vertices are uploaded as raw
  // bytes.
  struct Vertex {
    pv::float3 position;
    float gap = 0;
    pv::float3 normal;
    float gap2 = 0;
    float uv[2] = {};
    std::uint16_t joints[4] = {};
    float weights[4] = {1, 0, 0, 0};
  };
  static_assert(sizeof(Vertex) == 64);
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> indices;
  for (int side = 0; side < 4; side++) {
    // A quarter turn per side. The normal points outwards and along is at right angles to it in
    // the ground plane, so normal * 0.3 plus or minus along * 0.3 gives the corners of a square
    // 0.6 m wide.
    const float a = static_cast<float>(side) * 1.5707963f;
    const pv::float3 normal = {std::cos(a), 0, std::sin(a)}, along = {-normal.z, 0, normal.x};
    const auto first = static_cast<std::uint32_t>(vertices.size());
    for (int i = 0; i < 4; i++) {
      Vertex vertex;
      // Corners 0 and 1 are at the foot, 2 and 3 at 1.5 m. Corners are not shared between sides,
      // because each side needs its own normal.
      const bool top = i > 1;
      vertex.position =
          normal * 0.3f + along * (i == 0 || i == 3 ? -0.3f : 0.3f) + pv::float3{0, top ? 1.5f : 0, 0};
      vertex.normal = normal;
      vertex.joints[0] = top ? 1 : 0;
      // The second joint index stays 0, so this weight belongs to the foot's joint. The two
      // weights still add up to 1, as skinning needs.
      if (top) vertex.weights[0] = 1 - share, vertex.weights[1] = share;
      vertices.push_back(vertex);
    }
    // Two triangles that share the diagonal from corner 0 to corner 2. Four sides give 24 indices;
    // the pillar has no lid.
    for (const std::uint32_t k : {0, 2, 1, 0, 3, 2}) indices.push_back(first + k);
  }
  using platform::gpu::BufferUse;
  pvw::SkinnedPart part;
  part.vertices =
      pvw::makeBuffer(log, vertices.data(), vertices.size() * sizeof(Vertex), BufferUse::vertices, "pillar");
  part.indices = pvw::makeBuffer(log, indices.data(), indices.size() * 4, BufferUse::indices32, "pillar");
  part.indexCount = static_cast<std::uint32_t>(indices.size());
  return part;
}

void addRider(pvw::Renderer& renderer, pv::float4 colour = {1, 1, 1, 1}, float x = 0) {
  std::vector<pv::float4x4> joints(2);
  // Elements 12 and 14 are the shift along x and z. Both joints go to x, and only the second goes
  // a further 1.2 m along z, which bends the pillar.
  joints[0].m[12] = joints[1].m[12] = x;
  joints[1].m[14] = 1.2f;  // the top moves to the right
  const platform::gpu::BufferDesc desc = {.name = "joint palette",
                                          .use = platform::gpu::BufferUse::shader,
                                          .contents = platform::gpu::bytesOf(joints),
                                          .dynamic = true};
  // An ASSERT in a helper leaves only the helper: after a failure here the test goes on without a
  // rider.
  ASSERT_EQ(renderer.log.gpu.makeBuffer(desc, renderer.world.riderJoints), 0u);
  renderer.world.rider.push_back(pillar(renderer.log));
  renderer.world.rider.back().baseColour = colour;
}

TEST(renderer, aRiderFollowsItsJointsAndThrowsAShadow) {
  const auto stage = support::smallStage();
  stage->cardBatches.clear();
  // The road is 200 m long with its middle at zero, so a ride at 100 m is at the pillar's foot.
  // The line has to be measured again after its positions were replaced.
  stage->roadLine.positions = {{-100, 0, 0}, {100, 0, 0}};
  stage->roadLine.measure();
  Drawing drawing(stage);
  pvw::Renderer& renderer = *drawing.renderer;
  pv::Ride ride;
  ride.distanceM = 100;
  ride.paused = true;
  ride.fixedCamera = true;
  ride.fixedEye = {-6, 5, 0};
  // Ride and camera are the same for both pictures, so a difference can only come from the rider
  // added between them.
  const auto frame = [&] {
    renderer.renderAlone(drawing.commands, ride, drawing.switches);
    support::Picture picture;
    EXPECT_TRUE(renderer.readback(drawing.commands, picture.rgba, picture.width, picture.height));
    return picture;
  };
  const support::Picture empty = frame();

  addRider(renderer);
  const support::Picture ridden = frame();

  // The camera looks at the foot; up and to the right the pillar is brighter than the road, and to the left
  // of the foot, away from the sun, its shadow is darker.
  int brighter = 0, darker = 0;
  for (std::uint32_t i = 0; i < width * height; i++) {
    // Compares the green channel. A change of 20 or less is taken as noise, and the halves of the
    // picture tell the pillar from its shadow.
    const int change = ridden.rgba[std::size_t{i} * 4 + 1] - empty.rgba[std::size_t{i} * 4 + 1];
    brighter += change > 20 && i % width > width / 2;
    darker += change < -20 && i % width < width / 2;
  }
  EXPECT_GT(brighter, 100);
  EXPECT_GT(darker, 100);
}

// Joints place a vertex in the world, so a share that gets lost would pull it far towards the world's zero.
TEST(renderer, aRiderKeepsItsShapeFarFromZero) {
  constexpr float away = 1500;
  const auto stage = support::smallStage({.importedRoad = true, .origin = {}, .hills = 0, .halfSize = 2000});
  stage->cardBatches.clear();
  // The road is moved along with the rider: its middle, at 100 m, is x 1500.
  stage->roadLine.positions = {{away - 100, 0, 0}, {away + 100, 0, 0}};
  stage->roadLine.measure();
  Drawing drawing(stage);
  pvw::Renderer& renderer = *drawing.renderer;
  addRider(renderer, {1, 1, 1, 1}, away);
  pv::Ride ride;
  ride.distanceM = 100;
  ride.paused = true;
  ride.fixedCamera = true;
  ride.fixedEye = {away - 6, 5, 0};
  ride.fixedTarget = {away, 0, 0};
  // Swaps only the rider's meshes; the joints made by addRider stay in place for all three
  // pictures.
  const auto frame = [&](const std::vector<pvw::SkinnedPart>& rider) {
    renderer.world.rider = rider;
    renderer.renderAlone(drawing.commands, ride, drawing.switches);
    support::Picture picture;
    EXPECT_TRUE(renderer.readback(drawing.commands, picture.rgba, picture.width, picture.height));
    return picture;
  };
  const auto differences = [](const support::Picture& a, const support::Picture& b) {
    int count = 0;
    for (std::size_t i = 0; i < a.rgba.size(); i += 4) count += std::abs(a.rgba[i + 1] - b.rgba[i + 1]) > 20;
    return count;
  };
  const support::Picture ridden = frame({pillar(renderer.log)});
  EXPECT_GT(differences(frame({}), ridden), 300);
  // With this share the top should move by 0.0008 * 1.2 m, about a millimetre, which nobody sees.
  // If the share were lost, the top would be pulled by 0.0008 * 1500 m = 1.2 m, which changes far
  // more than 10 pixels.
  EXPECT_LT(differences(frame({pillar(renderer.log, 0.0008f)}), ridden), 10);
}

TEST(renderer, missingThingsCostWhatTheyMust) {
  // Each row damages one thing and says what it costs. A missing ground photograph is an error and
  // the world does not open; a missing card picture or litter is a warning; a row without plants
  // is left out without a word.
  const struct {
    const char* name;
    void (*damage)(pv::SceneData&);
    bool opens;
    std::size_t errors, warnings, cards;
  } rows[] = {
      {"nothing", [](pv::SceneData&) {}, true, 0, 0, 1},
      {"a ground photograph", [](pv::SceneData& s) { s.materials.ground[2].path = "/no/rock.jpg"; }, false, 1,
       0, 0},
      {"a card's picture", [](pv::SceneData& s) { s.cardBatches[0].texture = "/no/tree.png"; }, true, 0, 1,
       0},
      {"a row without plants", [](pv::SceneData& s) { s.cardBatches[0].instances.clear(); }, true, 0, 0, 0},
      {"leaf litter",
       [](pv::SceneData& s) {
         s.materials.shoulderLitter = {"/no/litter.jpg", true};
       },
       true, 0, 1, 1},
  };
  pvw::Device device;
  device.gpu = support::gpuDevice();
  support::forEachRow(rows, [&](const auto& row) {
    // A new renderer for each row, so that the log starts empty and the counts are of this row
    // alone. The device is shared.
    pvw::Renderer renderer(device);
    const auto stage = support::smallStage();
    row.damage(*stage);
    pv::FolderFiles files("/nowhere");
    EXPECT_EQ(renderer.uploadWorld(stage, files, "", nullptr), row.opens);
    EXPECT_EQ(renderer.log.errors.size(), row.errors);
    EXPECT_EQ(renderer.log.warnings.size(), row.warnings);
    EXPECT_EQ(renderer.world.cards.size(), row.cards);
  });
}

// The verge was cut into ever smaller pieces, until the program ended.
TEST(renderer, aDamagedCornerCostsNoMoreThanItsGrass) {
  pvw::RenderLog log{support::gpuDevice(), {}, {}};
  // The two values fail in different ways: 1e20 is finite but makes a huge edge, while NAN makes
  // every ordered comparison false, so a loop that waits for a length to become small may never
  // see it.
  for (const float x : {1e20f, NAN}) {
    SCOPED_TRACE(x);
    const auto stage = support::smallStage();
    pv::RoadMesh& verge = stage->shoulderMeshes[0];
    // The mesh's bytes are read into a list of our own, one corner is spoilt, and the list then
    // takes the place of the old bytes. The other corners are untouched, so the grass field must
    // still come out.
    std::vector<pv::float3> corners;
    for (std::size_t i = 0; i < verge.vertexCount; i++)
      corners.push_back(pv::readAt<pv::float3>(verge.positions, i));
    corners[9].x = x;
    verge.positions = pv::ownBytes(std::move(corners));
    EXPECT_EQ(pvw::cutSward(log, *stage).fields.size(), 1u);
  }
}

TEST(renderer, readsItsOutputBackAndNeverHasNoSize) {
  pvw::Device device;
  device.gpu = support::gpuDevice();
  pvw::Renderer renderer(device);
  std::vector<std::uint8_t> pixels;
  std::uint32_t w = 0, h = 0;
  platform::gpu::Commands commands(device.gpu, "test");
  // No output size has been set yet, so there is nothing to read and the answer is false.
  EXPECT_FALSE(renderer.readback(commands, pixels, w, h));
  ASSERT_TRUE(renderer.setOutputSize(0, 0));
  // A size of 0 by 0 is raised to 1 by 1. Asking for 1 by 1 afterwards therefore changes nothing
  // and must keep the same texture, and reading it back gives one pixel of 4 bytes.
  const auto before = renderer.targets.resolve;
  ASSERT_TRUE(renderer.setOutputSize(1, 1));
  EXPECT_EQ(before, renderer.targets.resolve);
  EXPECT_TRUE(renderer.readback(commands, pixels, w, h));
  EXPECT_EQ(pixels.size(), 4u);
}

// 40 by 20 m beside the road, level with it.
pv::WaterMesh lake() {
  pv::WaterMesh mesh;
  mesh.vertexCount = 4;
  mesh.positions = pv::ownBytes(std::vector<float>{-20, 0.1f, 10, -20, 0.1f, 30, 20, 0.1f, 10, 20, 0.1f, 30});
  mesh.normals = {0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0};
  // Texture coordinates are metres from the corner at x -20, z 10: the opposite corner at x 20, z
  // 30 has 40, 20.
  mesh.uvs = {0, 0, 0, 20, 40, 0, 40, 20};
  mesh.flows.assign(8, 0);
  // Four values for each vertex, the same at all corners.
  for (int i = 0; i < 4; i++) mesh.waterAttributes.insert(mesh.waterAttributes.end(), {3, 9, 0, 1});
  mesh.indices.bytes = pv::ownBytes(std::vector<std::uint16_t>{0, 1, 2, 2, 1, 3});
  mesh.indices.count = 6;
  mesh.bbox = {-20, 0, 10, 20, 0.2f, 30};
  return mesh;
}

// A red post of 4 by 6 m.
pv::BridgeData post(pv::float3 foot) {
  pv::BridgeData data;
  // Half sizes, so the box is 4 m wide, 6 m high and 2 m deep. Its centre is half[1] above the
  // foot: a foot at -0.3 puts it at 2.7.
  const float half[] = {2, 3, 1};
  const std::vector<float> box = {foot.x, foot.y + half[1], foot.z,  1,       0, 0, 0, 1,
                                  0,      half[0],          half[1], half[2], 0, 0, 0, 0};
  const double tiles[] = {2};
  data.materials.push_back({.id = "paint", .diff = "", .nor = "", .tint = {0.6f, 0.05f, 0.05f}});
  data.meshes = pv::buildStructureMeshes(box, tiles);
  return data;
}

// A picture of a single opaque pixel. It is marked as not sRGB, so the bytes count as linear
// values, and it needs no smaller copies.
pv::StageImage plain(std::uint8_t r, std::uint8_t g, std::uint8_t b) {
  pv::StageImage image;
  image.picture.width = image.picture.height = 1;
  image.picture.pixels = {r, g, b, 255};
  image.srgb = image.makeMips = false;
  return image;
}

// One leafy square of 8 m on land that keeps its own materials.
void addPlant(pv::SceneData& stage, pv::float3 foot) {
  pv::Environment& e = stage.environment;
  e.present = true;
  e.sunDir = {0.45f, 0.7f, 0.55f}, e.sunColor = {1, 1, 1};
  e.hemiSky = e.hemiGround = {0.3f, 0.3f, 0.3f};
  e.uniforms.tone = {0, 1, 1, 1};
  // The sizes set below are 1 by 1, and the bytes must match them: four for the cover, one for the
  // skyline.
  e.cover = pv::ownBytes(std::vector<std::uint8_t>(4));
  e.skyline = pv::ownBytes(std::vector<std::uint8_t>(1));
  e.coverWidth = e.coverHeight = e.skylineWidth = e.skylineHeight = 1;
  e.grassTexture = e.rockTexture = e.stoneTexture = "#white";
  e.plantsTexture = "#leaf";
  stage.images["#leaf"] = plain(60, 120, 40);
  e.species = {{0, 0, 1, 1}, {1, 1, 1, 1}, {0, 0, 0, 3}, {}};
  e.plantPositions = pv::ownBytes(std::vector<float>{foot.x, foot.y, foot.z, 8});
  e.plantAttributes = pv::ownBytes(std::vector<std::uint8_t>(4));
  // The bounds have to enclose the whole plant: 4 m to each side and 8 m up for a square of 8 m. A
  // foot at 12, -0.3, 6 gives 8, -0.3, 2 to 16, 7.7, 10.
  e.plantChunks = {
      {.first = 0, .count = 1, .min = foot - pv::float3{4, 0, 4}, .max = foot + pv::float3{4, 8, 4}}};
}

void paint(pv::SceneData& stage) {
  // This has to come first, because it writes a tone of its own that is replaced below.
  addPlant(stage, {12, -0.3f, 6});
  pv::EnvironmentUniforms& u = stage.environment.uniforms;
  u.tone = {1, 1, 1, 1.4f};
  u.air = {0.0005f, 1, 1, 0};
  u.zen = {0.1f, 0.2f, 0.5f, 0}, u.hor = {0.4f, 0.5f, 0.6f, 1}, u.glow = {0.6f, 0.5f, 0.4f, 1};
}

TEST(renderer, waterStructuresAndPlantsStandWhereTheStagePutsThem) {
  const auto stage = support::smallStage();
  stage->waterMeshes.push_back(lake());
  stage->waterPalette = pv::water::paletteForStyle("clear");
  stage->waterNormalTexture = "#flat", stage->waterFoamTexture = "#black";
  stage->images["#black"] = plain(0, 0, 0);
  stage->images["/textures/meadow/sward.webp"] = plain(0, 0, 0);
  stage->images["/textures/meadow/sward.webp"].picture.pixels[3] = 0;  // grass would hide what is looked for
  stage->bridges = post({-10, -0.3f, 6});
  addPlant(*stage, {12, -0.3f, 6});
  Drawing drawing(stage);
  // A picture that is not found would be a warning, so the empty list shows that the names set
  // above were all resolved.
  EXPECT_EQ(drawing.renderer->log.warnings, std::vector<std::string>()) << "all that it needs is there";
  const support::Picture picture = drawing.take({0, 10, 45}, {0, 0, 12});
  // Finds a point of the world in the picture by the matrix of the last frame, so it must be
  // called after take. Dividing by w gives -1 to 1, which becomes 0 to the size. The 2 taken off
  // centres the square of 4: a point in the middle of 320 columns starts at 158. The y axis is
  // turned over because rows count downwards. The point must be in view.
  const auto colourAt = [&](pv::float3 p) {
    const pv::float4 clip = pv::transform(drawing.renderer->frameConstants.viewProj, {p.x, p.y, p.z, 1});
    const auto pixel = [&](float along, std::uint32_t size) {
      return static_cast<std::uint32_t>((along / clip.w * 0.5f + 0.5f) * static_cast<float>(size)) - 2;
    };
    return meanOf(picture, pixel(clip.x, width), pixel(-clip.y, height), 4);
  };
  // The water is taken at the lake's middle, the red on the post's front face at z 6 + 1, and the
  // leaves near the middle of the 8 m square.
  const Colour water = colourAt({0, 0.1f, 20}), meadow = colourAt({-24, -0.3f, 15}),
               red = colourAt({-10, 2.7f, 7}), leaves = colourAt({12, 4, 6});
  EXPECT_GT(water.b, water.r);
  EXPECT_GT(meadow.g, 1.2 * meadow.b);
  EXPECT_GT(red.r, 3 * red.g);
  EXPECT_GT(leaves.g, 1.5 * leaves.r);
}

// They kept the colours of a toy.
TEST(renderer, ridersTakeOnTheLightOfAPaintedWorld) {
  const auto stage = support::smallStage();
  paint(*stage);
  stage->environment.uniforms.tree.x = 1.5f;  // its trees have lost much of their colour
  Drawing drawing(stage);
  addRider(*drawing.renderer, {1, 0.05f, 0.05f, 1});
  pv::Ride ride;
  ride.distanceM = 100;
  ride.fixedCamera = true;
  // The eye is placed from where the renderer puts the rider, 4 m behind and 1 m up, and it looks
  // level along +x.
  ride.fixedEye = drawing.renderer->follow(ride, 0).riderPosition + pv::float3{-4, 1, 0};
  ride.fixedTarget = ride.fixedEye + pv::float3{4, 0, 0};
  double red[2] = {};
  for (const bool art : {false, true}) {
    drawing.switches.riderArt = art;
    drawing.renderer->renderAlone(drawing.commands, ride, drawing.switches);
    support::Picture picture;
    EXPECT_TRUE(drawing.renderer->readback(drawing.commands, picture.rgba, picture.width, picture.height));
    for (std::size_t i = 0; i < picture.rgba.size(); i += 4)
      red[art] += std::max(picture.rgba[i] - picture.rgba[i + 1] - 40, 0);
  }
  EXPECT_GT(red[0], 10000);
  EXPECT_LT(red[1], 0.9 * red[0]);
}

TEST(renderer, treesAreAsLargeWithOneSampleAsWithFour) {
  const auto bare = support::smallStage();
  bare->cardBatches.clear();
  double covered[2] = {};
  for (const int samples : {1, 4}) {
    // Both are drawn with the same number of samples, so their difference is the trees alone and
    // not the smoothing of other edges.
    Drawing with(support::smallStage(), samples), without(bare, samples);
    // Crowns of some pixels before the sky.
    const pv::float3 eye = {30, 0.5f, 150}, target = {30, 5, -12};
    const support::Picture trees = with.take(eye, target), sky = without.take(eye, target);
    // Starts at 2 to compare the blue channel, in which crowns and sky differ. Differences are
    // summed instead of counting pixels, so a half-covered pixel adds about half as much as a full
    // one.
    for (std::size_t i = 2; i < trees.rgba.size(); i += 4)
      covered[samples == 4] += std::abs(trees.rgba[i] - sky.rgba[i]);
  }
  EXPECT_GT(covered[1], 10000);
  EXPECT_NEAR(covered[0] / covered[1], 1, 0.1);
}

TEST(renderer, anEnlargedPictureKeepsItsColours) {
  Drawing drawing(support::smallStage());
  const support::Picture drawn = drawing.take({-30, 2.2f, 0.5f}, {0, 1.6f, 0.5f});
  platform::gpu::Texture screen;
  platform::gpu::TextureDesc desc;
  desc.name = "screen", desc.width = 2 * width, desc.height = 2 * height, desc.target = true;
  desc.format = platform::gpu::Format::bgra8;
  ASSERT_EQ(drawing.device.gpu.makeTexture(desc, screen), 0u);
  drawing.renderer->upscale(drawing.commands, screen);
  platform::gpu::Readback copy;
  // The copy is only recorded here. It can be taken once submit has sent the commands.
  drawing.commands.read(screen, copy);
  support::Picture shown;
  ASSERT_EQ(drawing.commands.submit(), 0u);
  ASSERT_EQ(copy.take(shown.rgba, true), 0u);
  shown.width = 2 * width, shown.height = 2 * height;
  for (const std::uint32_t x : {40u, 156u, 270u}) {
    // The screen is twice as large, so the square of 16 at x, 140 and the square of 32 at 2x, 280
    // show the same part of the picture.
    const Colour small = meanOf(drawn, x, 140, 16), large = meanOf(shown, 2 * x, 280, 32);
    EXPECT_NEAR(small.r, large.r, 2) << x;
    EXPECT_NEAR(small.g, large.g, 2) << x;
  }
}

// A fact about a world that is answered wrongly draws it as another kind, without an error.
TEST(renderer, plainShadersDrawEachKindOfWorldAsTheFullOnesDo) {
  const struct {
    const char* name;
    bool importedRoad;
    void (*change)(pv::SceneData&);
  } rows[] = {
      {"an imported road", true, [](pv::SceneData&) {}},
      {"photographs", false, [](pv::SceneData&) {}},
      {"a ground map", false,
       [](pv::SceneData& s) {
         s.groundArt.rows.artP = {1, 0.75f, 0.1f, 0.5f};
       }},
      {"painted by rules", false, paint},
  };
  support::forEachRow(rows, [](const auto& row) {
    const auto stage = support::smallStage({.importedRoad = row.importedRoad, .origin = {}, .hills = 12});
    // The change must be made before the two renderers upload the stage, which they share.
    row.change(*stage);
    Drawing full(stage, 1), plain(stage, 1, true);
    const pv::float3 eye = {-30, 4, 0.5f}, target = {0, 2, -3};
    const support::Picture expected = full.take(eye, target), picture = plain.take(eye, target);
    // Means over large squares let fine detail differ while a wrong kind of ground or light still
    // shows. Three rows of five squares fit; the last 20 columns are not compared.
    constexpr std::uint32_t square = 60;
    for (std::uint32_t y = 0; y < height; y += square) {
      for (std::uint32_t x = 0; x + square <= width; x += square) {
        const Colour a = meanOf(expected, x, y, square), b = meanOf(picture, x, y, square);
        EXPECT_NEAR(a.r, b.r, 12) << x << ", " << y;
        EXPECT_NEAR(a.g, b.g, 12) << x << ", " << y;
        EXPECT_NEAR(a.b, b.b, 12) << x << ", " << y;
      }
    }
  });
}

// They were nearly black below a summer's sun.
TEST(renderer, plainCrownsAreNoDarkerAtNoonThanInTheAfternoon) {
  Drawing drawing(support::smallStage(), 1, true);
  const auto crownsBelow = [&](float sunHeight) {
    // The square root keeps the direction at length 1: a height of 0.6 goes with 0.8 along z, and
    // 0.95 with 0.31. The sun is on the camera's side, so the crowns show their lit faces.
    drawing.renderer->frameConstants.sunDir = {0, sunHeight, std::sqrt(1 - sunHeight * sunHeight), 0};
    return meanOf(drawing.take({30, 3, 10}, {30, 5, -12}), 130, 50, 60).brightness();
  };
  const double afternoon = crownsBelow(0.6f);
  EXPECT_GT(crownsBelow(0.95f), 0.9 * afternoon);
}

// Its shadow vanished at once from the road when the rider had come 165 m away from it.
TEST(renderer, aLowSunThrowsATreesShadowOverFarMeadows) {
  const auto stage = support::smallStage();
  pv::CardBatch& trees = stage->cardBatches[0];
  trees.instances.resize(1);  // at x -20
  trees.draw.a.x = trees.draw.a.y = 25;
  Drawing drawing(stage);
  // The shadow is about ten times as long as its tree is high (0.995 / 0.1) and falls towards -x.
  // The meadow looked at is at x -216, 196 m from the trunk, so it takes about 20 m of height to
  // reach it.
  drawing.renderer->frameConstants.sunDir = {0.995f, 0.1f, 0, 0};
  const auto meadow = [&] {
    return meanOf(drawing.take({-215, 12, -12}, {-216, 0, -12}), 152, 82, 16).brightness();
  };
  const double shaded = meadow();
  drawing.switches.shadows = false;
  EXPECT_LT(shaded, 0.9 * meadow());
}

TEST(renderer, aLoopLeadsThroughTheStartHouseOnlyOnce) {
  const auto stage = support::smallStage();
  stage->roadLine.positions = {{-100, 0, 0}, {100, 0, 0}};
  stage->roadLine.measure();
  pv::buildGates(*stage, {.startDistance = 0, .withStart = true, .withFinish = false, .climbs = {}});
  Drawing drawing(stage, 1);
  pv::Ride ride;
  ride.fixedCamera = true;
  ride.fixedEye = {-120, 3, 0};
  // 36 km/h are 10 m/s, so each step of 0.1 s moves the ride by one metre.
  ride.speedPinned = true, ride.pinnedSpeedKmh = 36;
  ride.startRamp = true;
  pvw::Company nobody;
  const auto trianglesAfter = [&](double seconds) {
    pvw::stepRide(ride, nobody, stage->roadLine, seconds);
    drawing.renderer->renderAlone(drawing.commands, ride, drawing.switches, seconds);
    // The start house is counted among the terrain's triangles, so their number tells whether it
    // was drawn.
    return drawing.renderer->drawStats["terrain"].triangles;
  };
  const auto withHouse = trianglesAfter(0.1);
  EXPECT_TRUE(ride.startRamp);
  // Half a metre before the end of the 200 m road, so the next step crosses it. That call is made
  // for the crossing alone, and its count is not used.
  ride.distanceM = 199.5;
  trianglesAfter(0.1);
  ASSERT_TRUE(ride.crossing);
  pv::beginLap(ride, stage->roadLine);
  const auto second = trianglesAfter(0.1);
  EXPECT_LT(second, withHouse);
}

// Seen from behind, the rider is a metre past the line when the gate still stands before the camera.
TEST(renderer, theFinishGateStaysInThePictureBehindTheJoint) {
  const auto stageFrom = [](float x) {
    const auto stage = support::smallStage({.importedRoad = false, .origin = {x, 0, 0}});
    stage->origin = {};
    stage->refLat = 46, stage->refLon = 10;
    // Each road reaches 400 m to both sides of x: the left one runs from -800 to 0 and the ridden
    // one from 0 to 800, so they meet at zero. Both have the same origin and reference place,
    // which puts them on one map.
    stage->roadLine.positions = {{x - 400, 0, 0}, {x, 0, 0}, {x + 400, 0, 0}};
    stage->roadLine.measure();
    return stage;
  };
  const auto ridden = stageFrom(400), left = stageFrom(-400);
  pv::buildGates(*left, {.withFinish = true, .climbs = {}});
  std::string why;
  const auto link = pv::stage::linkStages(*left, *ridden, &why, [] { return 0.0; });
  ASSERT_TRUE(link) << why;

  Drawing drawing(ridden), behind(left);
  // The neighbour's world is passed by pointer and not owned, so it has to outlive the link.
  drawing.renderer->link({.world = &behind.renderer->world,
                          .gpu = pvw::makeJointGpu(drawing.renderer->log, *link),
                          .link = std::make_shared<pv::stage::StageLink>(*link),
                          .ahead = false});
  const pv::float3 eye = {-12, 3, 0}, target = {0, 3, 0};
  const support::Picture seen = drawing.take(eye, target);
  // The link still points at this world, so the next picture is the same view without the gate.
  behind.renderer->world.gates.clear();
  const support::Picture without = drawing.take(eye, target);
  int changed = 0;
  for (std::size_t i = 0; i < seen.rgba.size(); i += 4)
    changed += std::abs(seen.rgba[i] - without.rgba[i]) > 30;
  EXPECT_GT(changed, 1000);
  // Of two variables declared together the second is destroyed first, so behind goes before
  // drawing. The link must be gone by then, or drawing would be left with a pointer to a dead
  // world.
  drawing.renderer->unlink();
}

// They vanished at the line, and he looked at bare land until he had swung round.
TEST(renderer, theWoodsBeyondAJointStayWhileTheRiderTurnsRound) {
  pvw::GpuWorld next;
  next.stage = support::smallStage();
  const auto ridden = support::smallStage();
  ridden->roadLine.positions = {{0, 0, 0}, {600, 0, 0}};
  ridden->roadLine.measure();
  ridden->reversed = true;
  // No device is needed, as inWindow is asked without anything being drawn. The outer parentheses
  // keep the macro from splitting its argument at the commas within the braces.
  EXPECT_TRUE((pvw::Neighbour{.world = &next, .gpu = {}, .link = {}}.inWindow(*ridden, 0, 1, 5)));
}

// A tree line of 80 m behind the lake, all white.
pv::Drape treeLine() {
  pv::Drape drape;
  drape.texture = "#white";
  drape.vertexCount = 4;
  // The band is 80 m wide and 20 m high at z 60, so its middle is at a height of 10 m.
  drape.positions = pv::ownBytes(std::vector<float>{-40, 0, 60, -40, 20, 60, 40, 0, 60, 40, 20, 60});
  drape.uvs = {0, 0, 0, 1, 1, 0, 1, 1};
  drape.weights = {1, 1, 1, 1};
  drape.indices.bytes = pv::ownBytes(std::vector<std::uint16_t>{0, 2, 1, 1, 2, 3});
  drape.indices.count = 6;
  return drape;
}

TEST(renderer, neitherLakesNorFarWoodsShineAtNight) {
  const auto stage = support::smallStage();
  stage->refLat = 46, stage->refLon = 10;
  stage->roadLine.positions = {{-100, 0, 0}, {100, 0, 0}};
  stage->roadLine.measure();
  stage->waterMeshes.push_back(lake());
  stage->waterPalette = pv::water::paletteForStyle("clear");
  stage->waterNormalTexture = "#flat", stage->waterFoamTexture = "#black";
  stage->images["#black"] = plain(0, 0, 0);
  stage->drapes.push_back(treeLine());
  stage->drapeTint = {0.12f, 0.12f, 0.08f, 1};
  Drawing drawing(stage);
  // The clock gives the same instant at each call, so the day and night pictures do not depend on
  // when the test runs.
  const auto driver = std::make_shared<pv::sky::Driver>([] { return 1'733'011'200'000.0; });  // a new moon
  drawing.renderer->setSky(driver);
  pv::Ride ride;
  ride.distanceM = 100;
  ride.paused = true;
  ride.fixedCamera = true;
  ride.fixedEye = {0, 6, -12}, ride.fixedTarget = {0, 4, 30};
  struct Seen {
    double water, woods, land;
  };
  // The driver is shared with the renderer, so new settings take effect in the next picture
  // without another setSky. The headlight is off, because it would light up the land that serves
  // as the measure.
  const auto seenAt = [&](const char* light) {
    pv::sky::Settings settings;
    settings.light = light;
    settings.headlightMode = pv::sky::HeadlightMode::off;
    driver->applySettings(settings);
    drawing.renderer->renderAlone(drawing.commands, ride, drawing.switches);
    support::Picture picture;
    EXPECT_TRUE(drawing.renderer->readback(drawing.commands, picture.rgba, picture.width, picture.height));
    const auto at = [&](pv::float3 p) {
      const pv::float4 clip = pv::transform(drawing.renderer->frameConstants.viewProj, {p.x, p.y, p.z, 1});
      const auto pixel = [&](float along, std::uint32_t size) {
        return static_cast<std::uint32_t>((along / clip.w * 0.5f + 0.5f) * static_cast<float>(size)) - 2;
      };
      return meanOf(picture, pixel(clip.x, width), pixel(-clip.y, height), 4).brightness();
    };
    return Seen{at({0, 0.1f, 20}), at({0, 9, 60}), at({-27, -0.3f, 22})};
  };
  const Seen day = seenAt("midday"), night = seenAt("night");
  // Woods and water must first be bright by day. Otherwise the checks of the night would also pass
  // if neither had been drawn.
  EXPECT_GT(day.woods, 60);
  EXPECT_GT(day.water, 60);
  EXPECT_LT(night.land, 0.5 * day.land);
  constexpr double nearlyAsDark = 30;  // of 765; what keeps its daylight has hundreds
  EXPECT_LT(night.water, night.land + nearlyAsDark);
  EXPECT_LT(night.woods, night.land + nearlyAsDark);
}

// Half an hour after sunset the sky was bright blue again, over a land darker than at midnight.
TEST(renderer, anEveningOnlyGetsDarker) {
  const auto stage = support::smallStage();
  stage->refLat = 46, stage->refLon = 10;
  stage->roadLine.positions = {{-100, 0, 0}, {100, 0, 0}};
  stage->roadLine.measure();
  Drawing drawing(stage);
  const auto driver = std::make_shared<pv::sky::Driver>([] { return 0.0; });
  drawing.renderer->setSky(driver);
  pv::Ride ride;
  ride.paused = true;
  ride.fixedCamera = true;
  ride.fixedEye = {0, 6, -12}, ride.fixedTarget = {0, 12, 30};
  std::vector<double> sky, horizon, land;
  constexpr double sunset = 1'799'337'300'000, minute = 60'000;  // on a January day without a moon
  for (int after = 30; after <= 110; after += 5) {
    pv::sky::Settings settings;
    settings.clock = pv::sky::Clock::road;
    // Times are in milliseconds: after = 30 adds 1,800,000. The instant in the settings decides
    // the light, so the driver's own clock may stay at zero.
    settings.instant = sunset + after * minute;
    settings.headlightMode = pv::sky::HeadlightMode::off;
    driver->applySettings(settings);
    drawing.renderer->renderAlone(drawing.commands, ride, drawing.switches);
    support::Picture picture;
    ASSERT_TRUE(drawing.renderer->readback(drawing.commands, picture.rgba, picture.width, picture.height));
    // The camera is tilted upwards, which puts the horizon below the middle: the sky is taken at
    // row 45, the horizon from row 101 and the land from row 160.
    sky.push_back(meanOf(picture, width / 2, height / 4, 16).brightness());
    horizon.push_back(meanOf(picture, width / 2, height * 9 / 16, 8).brightness());
    land.push_back(meanOf(picture, width / 2, height - 20, 16).brightness());
  }
  constexpr double unseen = 20;  // of 765
  for (std::size_t i = 1; i < sky.size(); ++i) {
    // Each picture is held against the one five minutes before. A small rise is allowed, twice as
    // much at the horizon as in the sky above, but no jump back to daylight.
    EXPECT_LT(sky[i], sky[i - 1] + unseen) << i;
    EXPECT_LT(horizon[i], horizon[i - 1] + 2 * unseen) << i;
  }
  // The last picture is the deepest night, so the land may at no earlier time be much darker than
  // it is there.
  EXPECT_GT(*std::min_element(land.begin(), land.end()), 0.7 * land.back());
}

// In the close views of the kit studio a short rider was below the picture, and a tall one's head above it.
TEST(renderer, theRidersPreviewShowsShortAndTallRidersAlike) {
  const std::string folder = support::programFolder();
  pvw::Device device;
  device.gpu = support::gpuDevice();
  pvw::RendererSetup setup;
  setup.msaa = 1;
  pvw::RiderPreview preview;
  preview.start(device,
                {.renderer = std::move(setup),
                 .files = std::make_unique<pv::FolderFiles>("/nowhere"),
                 .lookFile = folder + "/looks/gpx-ribbon.json",
                 .riderPath = folder + "/assets/cyclist.glb"},
                {});
  // The preview is finished before the first draw, so that the rider is there in the first
  // picture.
  preview.finish();
  platform::gpu::Commands commands(device.gpu, "test frame");
  // Searches pixel by pixel from the top left and turns the first red one into its row by whole
  // division. If none is red the search ends at 160 * 200 and the answer is 200, which is why the
  // usual size is first checked to be below 150. The numbers 160 and 200 must match the size asked
  // of draw.
  const auto jerseyTop = [&](float size) {  // rows from the picture's top
    const auto drawn = preview.draw(commands, {true, 160, 200, 3.14f, 0.05f, 1.4f, 1.5f},
                                    {.look = {}, .scale = {size, size, size}}, pvw::pictureSwitches({}), 0);
    const support::Picture picture = support::readPicture(commands, drawn);
    std::size_t pixel = 0;
    const auto isRed = [&](const std::uint8_t* rgba) { return rgba[0] > 100 && rgba[0] > 3 * rgba[1]; };
    while (pixel < 160 * 200 && !isRed(&picture.rgba[4 * pixel])) pixel++;
    return static_cast<double>(pixel / 160);
  };
  const double usual = jerseyTop(1);
  EXPECT_LT(usual, 150);
  // The camera has to follow the rider's size: 13 percent shorter or 12 percent taller, the jersey
  // may start at most 10 rows from its usual place.
  for (const float size : {0.87f, 1.12f}) EXPECT_NEAR(jerseyTop(size), usual, 10) << size;
}

}  // namespace
