/*
 * Builds and draws a fixed test scene: a ground with boxes, cards, a bending strip, stars and two
 * blended panes, with a shadow map for the sun. make has to succeed before draw, since it fills
 * the pipelines, textures and buffers that draw binds. Each draw fits the targets to the size of
 * the picture, writes constants and joints, records the shadow pass and then the world pass, and
 * resolves and copies into the caller's texture. Submitting is left to the caller. The structs are
 * uploaded as raw bytes, so their layout has to agree with the input layouts and the shaders.
 */
#include "gpu_scene.h"

#include <array>
#include <cmath>
#include <vector>

#include "platform/error.h"
#include "pv/math/matrix.h"

using namespace platform::gpu;
using platform::ShaderStage;
using pv::float3;
using pv::float4;
using pv::float4x4;

namespace {

// The include expands to the shader source as a string literal; each entry point in makePipelines
// is compiled from this one text.
constexpr const char* shaders =
#include "gpu_scene_shaders.inc"
    ;
// boxCount and cardCount have to equal the number of rows in the tables of makeBuffers, or the
// draws would miss instances or read past them. starCount drives the loop that makes the stars, so
// it needs no table.
constexpr std::uint32_t boxCount = 6, cardCount = 7, starCount = 60;

// Bound to constant slot 1 and written once a frame. It consists of whole four-float rows, so the
// packing rules of HLSL add no gaps.
struct SceneBlock {
  float4x4 viewProj, shadowVP;
  float4 sun, right;
};
// Bound to constant slot 2 and written anew for each pane.
struct DrawBlock {
  float4 place, tint;
};
// The offsets 0 and 12 in boxLayout describe these two fields; a new field or another order has to
// be repeated there.
struct BoxVertex {
  float3 position, normal;
};
struct BoxInstance {
  float4 middle, size, colour;
};
// Tightly packed: 12 bytes of position, 8 of joints and 16 of weights, which gives the offsets 0,
// 12 and 20 in stripLayout.
struct StripVertex {
  float3 position;
  std::array<std::uint16_t, 4> joints;
  std::array<float, 4> weights;
};

const float3 towardsSun = pv::normalize({0.5f, 0.8f, 0.35f});

// Rows of a matrix, the way it is thought of.
float4x4 fromRows(const float4& x, const float4& y, const float4& z, const float4& w) {
  // The initialiser takes its values column by column, so the first four are the first component
  // of each row.
  return {{x.x, y.x, z.x, w.x, x.y, y.y, z.y, w.y, x.z, y.z, z.z, w.z, x.w, y.w, z.w, w.w}};
}
// A matrix row that turns a point p into scale * dot(axis, p - origin), its scaled distance along
// the axis. With axis {0, 0, 1}, origin {0, 0, 3} and scale 2 the row is {0, 0, 2, -6}, and a
// point at z = 5 gives 4.
float4 row(const float3& axis, const float3& origin, float scale) {
  const float3 scaled = axis * scale;
  return {scaled.x, scaled.y, scaled.z, -pv::dot(scaled, origin)};
}

// The eye circles the middle at radius 9 and height 4.5, looking at a point 1.2 above the ground.
// At 0.3 radians a second one round takes about 21 seconds.
SceneBlock sceneBlock(float aspect, double seconds) {
  const float turn = static_cast<float>(seconds) * 0.3f;
  const float3 eye = {9 * std::sin(0.5f + turn), 4.5f, 9 * std::cos(0.5f + turn)};
  const float3 forward = pv::normalize(float3{0, 1.2f, 0} - eye);
  const float3 right = pv::normalize(pv::cross(forward, {0, 1, 0}));
  const float3 up = pv::cross(right, forward);
  // lens scales x and y before the division by distance: 2 up at 10 ahead lands at 1.7 * 2 / 10 =
  // 0.34. Depth becomes nearest / distance, so 0.1 gives 1 and 10 gives 0.01. reach is half the
  // width of the square the shadow map covers.
  constexpr float lens = 1.7f, nearest = 0.1f, reach = 10;
  SceneBlock block;
  // Reversed depth without a far end: 1 at the nearest plane, 0 at the horizon.
  block.viewProj =
      fromRows(row(right, eye, lens / aspect), row(up, eye, lens), {0, 0, 0, nearest}, row(forward, eye, 1));
  // The cross product would vanish for a sun straight overhead, so towardsSun has to keep a
  // sideways part.
  const float3 side = pv::normalize(pv::cross(towardsSun, {0, 1, 0}));
  // Depth along the light is the distance divided by 20, plus 0.5: 0 at 10 units towards the sun,
  // 0.5 at the origin and 1 at 10 units beyond it. Unlike the view's depth it is not reversed,
  // hence the clear to 1 and lessEqual for shadows.
  float4 depth = row(-towardsSun, {}, 0.5f / reach);
  depth.w = 0.5f;
  block.shadowVP = fromRows(row(side, {}, 1 / reach), row(pv::cross(side, -towardsSun), {}, 1 / reach), depth,
                            {0, 0, 0, 1});
  block.sun = {towardsSun.x, towardsSun.y, towardsSun.z, 0};
  block.right = {right.x, right.y, right.z, 0};
  return block;
}

}  // namespace

bool GpuScene::make(const Device& device, std::string& error) {
  // Kept first, because the three steps below make everything through device_.
  device_ = device;
  if (!makePipelines(error)) return false;
  if (makeTextures() && makeBuffers()) return true;
  // These two steps answer with true or false alone, hence the general text.
  error = "the scene's textures or buffers could not be made";
  return false;
}

bool GpuScene::makePipelines(std::string& error) {
  // Stream 0 advances with each vertex and stream 1, marked true, with each instance, so the 36
  // indices of a box share one BoxInstance.
  const InputLayout boxLayout = {{{"POSITION", Format::rgb32Float, 0, 0},
                                  {"NORMAL", Format::rgb32Float, 0, 12},
                                  {"IMIDDLE", Format::rgba32Float, 1, 0},
                                  {"ISIZE", Format::rgba32Float, 1, 16},
                                  {"ICOLOUR", Format::rgba32Float, 1, 32}},
                                 {{sizeof(BoxVertex)}, {sizeof(BoxInstance), true}}};
  // The single stream advances per card. Nothing here differs between the six vertices of a card,
  // so the vertex shader has to place the corners from the vertex number.
  const InputLayout cardLayout = {{{"IFOOT", Format::rgba32Float, 0, 0}}, {{sizeof(float4), true}}};
  const InputLayout stripLayout = {{{"POSITION", Format::rgb32Float, 0, 0},
                                    {"JOINTS", Format::rgba16Uint, 0, 12},
                                    {"WEIGHTS", Format::rgba32Float, 0, 20}},
                                   {{sizeof(StripVertex)}}};
  // Nearer means greater in the world's reversed depth. read tests without writing, so a pane is
  // hidden by solid things but leaves no depth behind.
  const DepthState write = {Compare::greaterEqual, true}, read = {Compare::greaterEqual, false};
  // equal lets card_ colour just the places where cardDepth_ left its depth. shadow goes the other
  // way round because the shadow map's depth is not reversed.
  const DepthState equal = {Compare::equal, false}, shadow = {Compare::lessEqual, true}, none;
  const RasterState both, back = {Cull::back, 0, 0, true}, casters = {Cull::none, 2, 2.5f, false};
  const BlendState opaque, alpha = {Blend::alpha, false, true}, additive = {Blend::additive, false, true};
  const BlendState coverageOnly = {Blend::off, true, false};

  // One pipeline to make. out refers to the member that receives it, and a null pixel entry means
  // that there is no pixel stage, as for the shadow map, which needs depth alone.
  struct Row {
    Pipeline& out;
    const char *vertex, *pixel;
    InputLayout layout;
    RasterState raster;
    DepthState depth;
    BlendState blend;
    Topology topology = Topology::triangles;
  };
  const Row rows[] = {
      {sky_, "sky_v", "sky_f", {}, both, none, opaque},
      {star_, "star_v", "star_f", {}, both, none, additive},
      {box_, "box_v", "box_f", boxLayout, back, write, opaque},
      {boxShadow_, "box_shadow_v", nullptr, boxLayout, casters, shadow, opaque},
      {cardDepth_, "card_v", "card_f", cardLayout, both, write, coverageOnly},
      {card_, "card_v", "card_f", cardLayout, both, equal, opaque},
      {strip_, "strip_v", "strip_f", stripLayout, both, write, opaque, Topology::triangleStrip},
      {pane_, "pane_v", "pane_f", {}, both, read, alpha},
  };
  for (const Row& row : rows) {
    PipelineDesc desc = {row.vertex, nullptr,   nullptr,   row.layout,
                         row.raster, row.depth, row.blend, row.topology};
    for (const auto stage : {ShaderStage::vertex, ShaderStage::pixel}) {
      const bool vertex = stage == ShaderStage::vertex;
      const char* entry = vertex ? row.vertex : row.pixel;
      if (!entry) continue;
      const auto compiled = platform::compileShader(shaders, "scene.hlsl", entry, stage);
      // Copied on success too, so error may hold text although all went well; the return value
      // decides.
      error = compiled.messages;
      if (!compiled.ok) return false;
      if (device_.makeShader(entry, compiled.code, vertex ? desc.vertex : desc.pixel)) return false;
    }
    if (const Code code = device_.makePipeline(desc, row.out)) {
      error = std::string(row.vertex) + ": " + platform::errorText(code);
      return false;
    }
  }
  return !device_.makeSampler({"repeat", Filter::anisotropic, Address::wrap, Address::wrap, 8}, repeat_) &&
         !device_.makeSampler({"clamp", Filter::anisotropic, Address::clamp, Address::clamp, 4}, clamp_) &&
         !device_.makeSampler({"shadow", Filter::linear, Address::clamp, Address::clamp, 1, true}, compare_);
}

bool GpuScene::makeTextures() {
  constexpr std::uint32_t size = 64;
  std::vector<std::array<std::uint8_t, 4>> leaf, bricks, tiles;
  for (std::uint32_t y = 0; y < size; ++y) {
    for (std::uint32_t x = 0; x < size; ++x) {
      // Texel centres, with u from -1 to 1 across and v from 0 to 1 down the rows: x = 0 gives u =
      // -0.984 and x = 32 gives 0.016.
      const float u = (static_cast<float>(x) + 0.5f) / size * 2 - 1,
                  v = (static_cast<float>(y) + 0.5f) / size;
      // A round crown on a trunk.
      const bool crown = u * u + (v * 2 - 0.9f) * (v * 2 - 0.9f) < 0.75f;
      const bool trunk = std::fabs(u) < 0.1f && v > 0.5f;
      // Alpha cuts out the shape. Texels outside it keep the trunk's brown, so filtering across
      // the edge mixes in brown and not black.
      leaf.push_back({std::uint8_t(crown ? 60 : 90), std::uint8_t(crown ? 140 : 60), 40,
                      std::uint8_t(crown || trunk ? 255 : 0)});
      // Bricks are 32 by 16 texels with joints 2 wide, and each second course is shifted by half a
      // brick. At x = 16, course 1 gives (16 + 16) % 32 = 0, a joint, while course 0 gives 16, the
      // inside of a brick.
      const std::uint32_t course = y / 16;
      const bool joint = y % 16 < 2 || (x + course % 2 * 16) % 32 < 2;
      bricks.push_back({std::uint8_t(joint ? 200 : 190), std::uint8_t(joint ? 200 : 90),
                        std::uint8_t(joint ? 190 : 70), 255});
      const std::uint8_t shade = (x / 32 + y / 32) % 2 ? 235 : 150;
      tiles.push_back({shade, shade, shade, 255});
    }
  }
  // One entry per layer: of the walls, bricks are layer 0 and tiles layer 1. The entries point
  // into the vectors, which have to live until the textures are made.
  const Pixels leafPixels[] = {{leaf.data()}}, wallPixels[] = {{bricks.data()}, {tiles.data()}};
  TextureDesc desc = {"leaf", size, size, 1, Format::rgba8Srgb, Levels::generated};
  desc.pixels = leafPixels;
  if (device_.makeTexture(desc, leaf_)) return false;
  desc.name = "walls";
  desc.layers = 2;
  desc.pixels = wallPixels;
  if (device_.makeTexture(desc, walls_)) return false;
  // Replaces the whole description, so the pixels, layers and generated levels of the walls do not
  // carry over to the depth texture.
  desc = {"sun shadow map", 1024, 1024, 1, Format::depth32};
  desc.target = true;
  // The same value that drawShadows clears to, the far end of the shadow depth.
  desc.clear = {1};
  return !device_.makeTexture(desc, shadowMap_);
}

bool GpuScene::makeBuffers() {
  std::vector<BoxVertex> vertices;
  std::vector<std::uint16_t> indices;
  // Each of the six faces has four corners of its own, because corners shared between faces could
  // not carry flat normals. That makes 24 vertices and the 36 indices the box draws ask for.
  for (int axis = 0; axis < 3; ++axis) {
    for (const float sign : {-1.0f, 1.0f}) {
      std::array<float, 3> n = {}, u = {}, v = {};
      n[static_cast<std::size_t>(axis)] = sign;
      u[static_cast<std::size_t>((axis + 1) % 3)] = sign;  // mirrored too, so that front faces stay in front
      // The cross product of u and v is n for both signs: for axis 0 and sign -1, -y cross z is
      // -x.
      v[static_cast<std::size_t>((axis + 2) % 3)] = 1;
      const auto first = static_cast<std::uint16_t>(vertices.size());
      for (const auto& [a, b] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {1.0f, 1.0f}, {-1.0f, 1.0f}}) {
        // Halving n ± u ± v puts the corners at ±0.5, a cube of side 1 around the origin.
        vertices.push_back({{(n[0] + u[0] * a + v[0] * b) / 2, (n[1] + u[1] * a + v[1] * b) / 2,
                             (n[2] + u[2] * a + v[2] * b) / 2},
                            {n[0], n[1], n[2]}});
      }
      for (const int corner : {0, 1, 2, 0, 2, 3})
        indices.push_back(static_cast<std::uint16_t>(first + corner));
    }
  }
  // The ground has to stay first, since the draws take instance 0 alone and the others from 1 on.
  // The others stand on y = 0 because their middle lies at half their height, as 1.5 for a height
  // of 3.
  const std::vector<BoxInstance> boxes = {
      {{0, -0.25f, 0, -1}, {14, 0.5f, 14, 0}, {0.25f, 0.4f, 0.12f, 0}},  // the ground
      {{-2.5f, 1, -1, 0}, {2, 2, 2, 0}, {1, 1, 1, 0}},
      {{2.5f, 0.75f, -2, 1}, {1.5f, 1.5f, 1.5f, 0}, {0.9f, 0.8f, 0.6f, 0}},
      {{0.5f, 0.4f, 2.5f, 1}, {0.8f, 0.8f, 0.8f, 0}, {0.4f, 0.6f, 1, 0}},
      {{-3.5f, 0.3f, 3, 0}, {0.6f, 0.6f, 2.4f, 0}, {1, 1, 1, 0}},
      {{4, 1.5f, 1.5f, 0}, {0.6f, 3, 0.6f, 0}, {1, 1, 0.8f, 0}},
  };
  const std::vector<float4> cards = {{-5.5f, 0, -5, 3},    {-3, 0, -5.5f, 2.5f},   {0, 0, -5, 3},
                                     {3, 0, -5.5f, 3.5f},  {5.5f, 0, -4.5f, 2.5f}, {-5.5f, 0, 0.5f, 2.5f},
                                     {2.5f, 0, 3.5f, 1.2f}};
  std::vector<StripVertex> strip;
  // 17 rows of two vertices, 34 in all, make a strip of 32 triangles. The weight moves evenly from
  // joint 0 at the foot to joint 1 at the top and adds up to 1: row 4 has 0.75 and 0.25.
  for (int i = 0; i <= 16; ++i) {
    const float along = static_cast<float>(i) / 16;
    for (const float side : {-0.3f, 0.3f}) {
      strip.push_back({{side, along * 3, 0}, {0, 1, 0, 0}, {1 - along, along, 0, 0}});
    }
  }
  stripCount_ = static_cast<std::uint32_t>(strip.size());
  std::vector<float> stars;
  for (std::uint32_t i = 0; i < starCount; ++i) {
    const float n = static_cast<float>(i);
    // Sines scatter the stars without a random generator, so each run makes the same sky. The size
    // lies between 0.002 and 0.006, the second value of a star between 0.13 and 0.97.
    const float size = 0.002f + 0.004f * std::fabs(std::sin(n * 7));
    stars.insert(stars.end(), {std::sin(n * 12.9f), 0.55f + 0.42f * std::sin(n * 78.2f), size, 0.9f, 0.7f});
  }
  // Buffers made by fixed get their contents here and are not written again. Those made by
  // changing start without any, and draw and drawWorld write them before they are used.
  auto fixed = [&](const char* name, BufferUse use, Bytes contents, Buffer& out) {
    return !device_.makeBuffer({name, use, contents, false, Format::rgba32Float}, out);
  };
  auto changing = [&](const char* name, BufferUse use, Buffer& out) {
    return !device_.makeBuffer({name, use, {}, true, Format::rgba32Float}, out);
  };
  return fixed("box", BufferUse::vertices, bytesOf(vertices), boxVertices_) &&
         fixed("box indices", BufferUse::indices16, bytesOf(indices), boxIndices_) &&
         fixed("boxes", BufferUse::vertices, bytesOf(boxes), boxes_) &&
         fixed("cards", BufferUse::vertices, bytesOf(cards), cards_) &&
         fixed("strip", BufferUse::vertices, bytesOf(strip), stripVertices_) &&
         fixed("stars", BufferUse::shader, bytesOf(stars), stars_) &&
         changing("joints", BufferUse::shader, joints_) &&
         changing("scene constants", BufferUse::constants, sceneConstants_) &&
         changing("draw constants", BufferUse::constants, drawConstants_);
}

bool GpuScene::resize(std::uint32_t width, std::uint32_t height) {
  // resolved_ is made last, so it takes a new size only after colour_ and depth_ have been made in
  // the same call.
  if (resolved_ && resolved_->width == width && resolved_->height == height) return true;
  // Colour and depth have to have the same sample count to be used in one pass. Unless both
  // formats can be drawn with 4, both fall back to 1.
  const std::uint32_t samples =
      device_.canDraw(Format::bgra8Srgb, 4) && device_.canDraw(Format::depth32, 4) ? 4 : 1;
  TextureDesc desc = {"colour", width, height, 1, Format::bgra8Srgb, Levels::one, samples, true};
  if (device_.makeTexture(desc, colour_)) return false;
  desc.name = "depth";
  desc.format = Format::depth32;
  if (device_.makeTexture(desc, depth_)) return false;
  return !device_.makeTexture({"resolved", width, height, 1, Format::bgra8Srgb, Levels::one, 1, true},
                              resolved_);
}

bool GpuScene::draw(Commands& commands, const Texture& target, double seconds) {
  // Has to come first, because drawWorld binds the targets made here.
  if (!resize(target->width, target->height)) return false;
  const float aspect = static_cast<float>(target->width) / static_cast<float>(target->height);
  commands.write(sceneConstants_, bytesOf(sceneBlock(aspect, seconds)));
  // Each joint: where its x and y axes point and where it is. The second one swings.
  const float swing = 0.9f + 0.3f * std::sin(static_cast<float>(seconds) * 2);
  const float c = std::cos(swing), s = std::sin(swing);
  const std::vector<float4> joints = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.5f, 0},  //
                                      {1, 0, 0, 0}, {0, c, s, 0}, {0, 0, 0.5f, 0}};
  commands.write(joints_, bytesOf(joints));
  // The bindings made here serve both passes, and their slot numbers have to agree with the shader
  // source.
  commands.setConstants(1, sceneConstants_);
  commands.setConstants(2, drawConstants_);
  commands.setSampler(0, repeat_);
  commands.setSampler(1, clamp_);
  commands.setSampler(2, compare_);
  drawShadows(commands);
  drawWorld(commands);
  // The copy needs a source with one sample and the target's size, so the samples are first joined
  // in resolved_.
  commands.resolve(colour_, resolved_);
  commands.copy(resolved_, target);  // which holds display colours
  return true;
}

void GpuScene::drawShadows(Commands& commands) {
  // Without a colour target the pass writes depth alone.
  commands.setTargets(nullptr, shadowMap_);
  commands.clearDepth(1);
  commands.setPipeline(boxShadow_);
  commands.setStream(0, boxVertices_);
  commands.setStream(1, boxes_);
  commands.setIndices(boxIndices_);
  // The five boxes from instance 1 on. The ground, the cards and the strip are not drawn here and
  // so cast no shadow.
  commands.drawIndexed(36, boxCount - 1, 0, 1);
}

// Relies on drawShadows having run before on the same commands: the shadow map has to be filled,
// and the boxes here use the streams and indices bound there.
void GpuScene::drawWorld(Commands& commands) {
  commands.setTargets(colour_, depth_);
  // 0 is the farthest value in reversed depth.
  commands.clearDepth(0);
  commands.setTexture(ShaderStage::pixel, 0, leaf_);
  commands.setTexture(ShaderStage::pixel, 1, walls_);
  commands.setTexture(ShaderStage::pixel, 8, shadowMap_);
  commands.setBuffer(ShaderStage::vertex, 2, stars_);
  commands.setBuffer(ShaderStage::vertex, 11, joints_);
  // Sky and stars come first so that the solid things cover them. They have no input streams;
  // their vertices come from the vertex stage, six for each star.
  commands.setPipeline(sky_);
  commands.draw(3);
  commands.setPipeline(star_);
  commands.draw(starCount * 6);

  commands.setPipeline(box_);
  commands.drawIndexed(36, 1);                   // the ground
  commands.drawIndexed(36, boxCount - 1, 0, 1);  // everything that stands on it

  // Takes the place of the box corners in stream 0, so no box can be drawn after this without
  // binding them again.
  commands.setStream(0, cards_);
  // The first pass settles depth and coverage, the second colours where the depth is equal. Both
  // use the entry card_v, because Compare::equal needs exactly the same positions from both.
  for (const Pipeline& pass : {cardDepth_, card_}) {
    commands.setPipeline(pass);
    commands.draw(6, cardCount);
  }
  commands.setPipeline(strip_);
  commands.setStream(0, stripVertices_);
  commands.draw(stripCount_);

  // Blending needs the finished picture behind the panes, so they come last.
  commands.setPipeline(pane_);
  for (const float x : {-1.0f, 1.2f}) {
    // Both panes read the same buffer, so each write has to stand before its own draw.
    commands.write(drawConstants_,
                   bytesOf(DrawBlock{{x, 1.5f, 3.5f, 1.4f}, {x < 0 ? 0.8f : 0.0f, 0.1f, 0.5f, 0.5f}}));
    commands.draw(6);
  }
}
