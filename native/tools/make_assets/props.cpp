// What riders place beside a road in the world editor: its library, the models and their thumbnails.
#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/edits/asset_library.h"
#include "shared/glb_writer.h"
#include "shared/painter.h"
#include "shared/trees.h"

namespace {
using pv::float2;
using pv::float3;

constexpr float pi = 3.14159265f;
constexpr float3 oak = {0.30f, 0.17f, 0.08f}, pine = {0.46f, 0.31f, 0.16f}, iron = {0.05f, 0.055f, 0.06f},
                 concrete = {0.42f, 0.41f, 0.38f}, red = {0.52f, 0.035f, 0.025f},
                 glass = {0.85f, 0.80f, 0.62f};

// A model out of boxes and turned shapes, one colour each. Metres; it stands on y = 0.
class Shape {
 public:
  // The ring and the two lids are wound for a from that is the lesser corner on every axis.
  // Swapping one axis would turn all the faces inward.
  Shape& box(float3 from, float3 to, float3 colour) {
    const std::vector<float2> ring = {{from.x, from.z}, {from.x, to.z}, {to.x, to.z}, {to.x, from.z}};
    tools::GlbPrimitive& part = begin(colour);
    for (std::size_t i = 0; i < 4; ++i) {
      const float2 a = ring[i], b = ring[(i + 1) % 4];
      face(part, {a.x, from.y, a.y}, {b.x, from.y, b.y}, {b.x, to.y, b.y}, {a.x, to.y, a.y});
    }
    face(part, {from.x, to.y, from.z}, {from.x, to.y, to.z}, {to.x, to.y, to.z}, {to.x, to.y, from.z});
    face(part, {from.x, from.y, from.z}, {to.x, from.y, from.z}, {to.x, from.y, to.z},
         {from.x, from.y, to.z});
    return *this;
  }

  // outline: radius and height, from the foot up.
  Shape& turned(const std::vector<float2>& outline, float3 colour, int sides = 20) {
    // A point of radius 0 lands on the same place for every side, so its row of faces shrinks to
    // triangles that close the shape. An outline that begins or ends off the axis stays open
    // there.
    tools::GlbPrimitive& part = begin(colour);
    const auto at = [&](float2 point, int side) {
      const float angle = 2 * pi * static_cast<float>(side) / static_cast<float>(sides);
      // With the minus on z, side + 1 lies anticlockwise of side as seen from above. Together with
      // an outline that climbs from the foot, this turns the faces outward.
      return float3{point.x * std::cos(angle), point.y, -point.x * std::sin(angle)};
    };
    for (std::size_t i = 0; i + 1 < outline.size(); ++i)
      for (int side = 0; side < sides; ++side)
        face(part, at(outline[i], side), at(outline[i], side + 1), at(outline[i + 1], side + 1),
             at(outline[i + 1], side));
    return *this;
  }

  // outline: z and height, anticlockwise as seen from +x.
  Shape& prism(const std::vector<float2>& outline, float length, float3 colour) {
    tools::GlbPrimitive& part = begin(colour);
    const float half = length / 2;
    const std::size_t count = outline.size();
    for (std::size_t i = 0; i < count; ++i) {
      // These faces look outward when the outline climbs on the +z side and comes down on the -z
      // side, as roadBarrier's does. The modulo joins the last point to the first, which makes the
      // underside.
      const float2 a = outline[i], b = outline[(i + 1) % count];
      face(part, {-half, a.y, a.x}, {half, a.y, a.x}, {half, b.y, b.x}, {-half, b.y, b.x});
    }
    // Point i is paired with point count - 1 - i across the end, so the outline needs an even
    // count with its two halves facing each other. With 8 points the strips are 0-1-6-7, 1-2-5-6
    // and 2-3-4-5.
    for (std::size_t i = 0; i + 1 < count / 2; ++i) {  // strips between the two sides
      const float2 a = outline[i], b = outline[i + 1], c = outline[count - 2 - i], d = outline[count - 1 - i];
      face(part, {half, d.y, d.x}, {half, c.y, c.x}, {half, b.y, b.x}, {half, a.y, a.x});
      face(part, {-half, a.y, a.x}, {-half, b.y, b.x}, {-half, c.y, c.x}, {-half, d.y, d.x});
    }
    return *this;
  }

  // Entry i of one list belongs to entry i of the other; begin() adds to both, and makeProp relies
  // on it when it writes one material per colour.
  std::vector<tools::GlbPrimitive> parts;
  std::vector<float3> colours;

  std::int64_t triangles() const {
    // Triangles folded flat on the axis count too. The barrel's body has 6 steps of outline and 20
    // sides, 6 * 20 * 2 = 240, and each of its four hoops 3 * 20 * 2 = 120, so 720 in all.
    std::size_t count = 0;
    for (const tools::GlbPrimitive& part : parts) count += part.indices.size() / 3;
    return static_cast<std::int64_t>(count);
  }

 private:
  // The reference holds only until the next begin(), because growing the list may move its parts.
  // Each shape method therefore finishes its part before another is begun.
  tools::GlbPrimitive& begin(float3 colour) {
    colours.push_back(colour);
    tools::GlbPrimitive& part = parts.emplace_back();
    part.material = static_cast<int>(colours.size()) - 1;
    return part;
  }

  // Anticlockwise as seen from outside; may have no width at one end.
  static void face(tools::GlbPrimitive& part, float3 a, float3 b, float3 c, float3 d) {
    // Crossing the diagonals gives a direction even where two neighbouring corners coincide, as on
    // the axis of a turned shape; two edges from one corner could give zero there.
    const float3 normal = pv::cross(c - a, d - b);
    // A face without area has no direction to normalise, so it is left out, for instance when both
    // ends of an outline step lie on the axis.
    if (pv::length(normal) < 1e-9f) return;
    // Corners are not shared between faces, so that each face keeps its own normal and edges stay
    // sharp. The indices count on from the corners already in the part.
    const auto first = static_cast<std::uint32_t>(part.positions.size());
    for (const float3 corner : {a, b, c, d}) {
      part.positions.push_back(corner);
      part.normals.push_back(pv::normalize(normal));
    }
    for (const std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) part.indices.push_back(first + corner);
  }
};

Shape barrel() {
  Shape shape;
  shape.turned(
      {{0, 0}, {0.28f, 0}, {0.33f, 0.22f}, {0.35f, 0.47f}, {0.33f, 0.72f}, {0.28f, 0.94f}, {0, 0.90f}}, oak);
  for (const float y : {0.05f, 0.27f, 0.64f, 0.84f}) {
    // The hoops follow the bulge of the staves by a parabola around the middle height of 0.47. At
    // y = 0.05 the radius is 0.365 - 0.34 * 0.395 * 0.395 = 0.312, about 0.015 outside the wood,
    // while the inner edge at 0.282 is hidden in it.
    const float radius = 0.365f - 0.34f * (y + 0.025f - 0.47f) * (y + 0.025f - 0.47f);
    shape.turned({{radius - 0.03f, y}, {radius, y}, {radius, y + 0.05f}, {radius - 0.03f, y + 0.05f}}, iron);
  }
  return shape;
}

Shape crate(float width, float height) {
  Shape shape;
  const float half = width / 2, post = 0.05f, gap = 0.012f;
  constexpr int planks = 4;
  // One gap is left at the foot and one above each plank. For a height of 0.5 a step is 0.488 / 4
  // = 0.122: planks 0.110 high start at 0.012, 0.134, 0.256 and 0.378.
  const float plank = (height - gap) / planks;
  // A dark core, 3 cm behind the planks, is what shows through the gaps; without it one would see
  // through the crate.
  shape.box({-half + 0.03f, 0.02f, -half + 0.03f}, {half - 0.03f, height - 0.04f, half - 0.03f},
            pine * 0.35f);
  for (int i = 0; i < planks; ++i) {
    const float y = gap + static_cast<float>(i) * plank;
    shape.box({-half, y, -half}, {half, y + plank - gap, half},
              pine * (0.85f + 0.08f * static_cast<float>(i % 3)));
  }
  for (const float x : {-1.0f, 1.0f})
    for (const float z : {-1.0f, 1.0f}) {
      // Here post is half the thickness of a post. With half = 0.31 the middle is at 0.30 and the
      // post spans 0.25 to 0.35, so it stands 4 cm out of the planks and shares no plane with them
      // that could flicker.
      const float3 middle = {x * (half - post / 2 + 0.015f), 0, z * (half - post / 2 + 0.015f)};
      shape.box(middle - float3{post, 0, post}, middle + float3{post, height + 0.015f, post}, oak);
    }
  return shape;
}

Shape roadBarrier() {
  return Shape().prism({{0.30f, 0},
                        {0.30f, 0.08f},
                        {0.14f, 0.30f},
                        {0.08f, 0.81f},
                        {-0.08f, 0.81f},
                        {-0.14f, 0.30f},
                        {-0.30f, 0.08f},
                        {-0.30f, 0}},
                       2.4f, concrete);
}

Shape hydrant() {
  Shape shape;
  shape.turned({{0, 0},
                {0.19f, 0},
                {0.19f, 0.05f},
                {0.12f, 0.06f},
                {0.12f, 0.50f},
                {0.16f, 0.51f},
                {0.16f, 0.55f},
                {0.12f, 0.62f},
                {0.05f, 0.69f},
                {0.03f, 0.75f},
                {0, 0.75f}},
               red);
  // The outlets are boxes pushed through the body. Its radius is 0.12 here, so this one shows 0.08
  // on either side and the next 0.07 in front.
  shape.box({-0.20f, 0.36f, -0.05f}, {0.20f, 0.46f, 0.05f}, red * 0.85f);
  shape.box({-0.05f, 0.34f, 0}, {0.05f, 0.46f, 0.19f}, red * 0.85f);
  return shape;
}

Shape streetLamp() {
  Shape shape;
  shape.turned({{0, 0},
                {0.16f, 0},
                {0.16f, 0.10f},
                {0.09f, 0.35f},
                {0.055f, 0.9f},
                {0.045f, 4.2f},
                {0.12f, 4.25f},
                {0.12f, 4.3f},
                {0, 4.3f}},
               iron, 12);
  // The glass has no lid or floor: the iron plate of radius 0.12 below and the roof of radius 0.26
  // above cover its open ends.
  shape.turned({{0.11f, 4.3f}, {0.21f, 4.75f}}, glass, 6);
  shape.turned({{0, 4.75f}, {0.26f, 4.75f}, {0.08f, 4.95f}, {0.03f, 5.1f}, {0, 5.1f}}, iron, 6);
  return shape;
}

float3 asStored(float3 linear) {
  // The clamp comes first because a lit colour can exceed 1. A linear 0.5 is stored as about 0.73.
  const auto stored = [](float c) { return std::pow(pv::clamp01(c), 1 / 2.2f); };
  return {stored(linear.x), stored(linear.y), stored(linear.z)};
}

constexpr int thumbSize = 256;
// Already in stored form: it goes to fill() without asStored.
constexpr float3 backdrop = {0.30f, 0.35f, 0.41f};

void saveThumb(const tools::Painter& picture, const std::string& folder, const std::string& id) {
  picture.saveJpeg(pv::joinPath(folder, pv::edits::assetThumbPath(id)), 88);
}

// The model from a little above, lit from the left.
void paintThumb(const Shape& shape, const std::string& folder, const std::string& id) {
  // The two directions are almost square to each other, 0.80 * 0.55 - 0.60 * 0.73 = 0.002 before
  // normalising, so up has nearly unit length and the model isn't stretched. Change them together.
  // back points from the model to the viewer.
  const float3 right = pv::normalize(float3{0.80f, 0, -0.60f}),
               back = pv::normalize(float3{0.55f, 0.42f, 0.73f}), up = pv::cross(back, right);
  float2 least = {1e9f, 1e9f}, most = {-1e9f, -1e9f};
  for (const auto& part : shape.parts)
    for (const float3& p : part.positions) {
      const float2 at = {pv::dot(p, right), pv::dot(p, up)};
      least = {std::min(least.x, at.x), std::min(least.y, at.y)};
      most = {std::max(most.x, at.x), std::max(most.y, at.y)};
    }
  // Of what is tall and thin one sees the upper end.
  least.y = std::max(least.y, most.y - 3.2f * (most.x - least.x));
  // The longer extent fills 84 % of the picture, 215 of 256 pixels. The street lamp is about 0.48
  // wide in this view, so its height is cut to some 1.5 and most of the post falls below the
  // picture.
  const float zoom = 0.84f * thumbSize / std::max(most.x - least.x, most.y - least.y);
  const float2 middle = (least + most) * 0.5f;

  tools::Painter picture(thumbSize, thumbSize);
  picture.fill(backdrop);
  // Depth grows towards the viewer, hence a start at the lowest float: the first surface on a
  // pixel then always wins.
  std::vector<float> depth(thumbSize * thumbSize, -std::numeric_limits<float>::max());
  const auto seen = [&](float3 p) {
    return float3{thumbSize / 2 + (pv::dot(p, right) - middle.x) * zoom,
                  thumbSize / 2 - (pv::dot(p, up) - middle.y) * zoom, pv::dot(p, back)};
  };
  for (const auto& part : shape.parts) {
    for (std::size_t i = 0; i < part.indices.size(); i += 3) {
      const float3 a = seen(part.positions[part.indices[i]]), b = seen(part.positions[part.indices[i + 1]]),
                   c = seen(part.positions[part.indices[i + 2]]);
      // Twice the signed area. Triangles seen from behind are drawn as well; their sign cancels
      // out in u and v, and the depth test hides them behind nearer faces.
      const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
      // Keeps edge-on triangles, and those folded on an axis, from dividing by zero below.
      if (std::abs(area) < 1e-6f) continue;
      // One corner's normal serves the whole triangle because faces are flat. Light runs from 0.35
      // in shade to 1.10 facing the lamp.
      const float light = 0.35f + 0.75f * std::max(pv::dot(part.normals[part.indices[i]],
                                                           pv::normalize(float3{-0.1f, 0.8f, 0.6f})),
                                                   0.0f);
      const float3 colour = asStored(shape.colours[static_cast<std::size_t>(part.material)] * (1.5f * light));
      for (int y = std::max(0, static_cast<int>(std::min({a.y, b.y, c.y})));
           y <= std::min(thumbSize - 1, static_cast<int>(std::max({a.y, b.y, c.y}))); ++y) {
        for (int x = std::max(0, static_cast<int>(std::min({a.x, b.x, c.x})));
             x <= std::min(thumbSize - 1, static_cast<int>(std::max({a.x, b.x, c.x}))); ++x) {
          const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
          // u and v are the weights of b and c, and a has the rest. A pixel's centre is inside
          // when neither is negative and their sum is at most 1.
          const float u = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area,
                      v = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
          const float z = a.z + u * (b.z - a.z) + v * (c.z - a.z);
          float& nearest = depth[static_cast<std::size_t>(y * thumbSize + x)];
          if (u < 0 || v < 0 || u + v > 1 || z <= nearest) continue;
          nearest = z;
          picture.blend(x, y, colour, 1);
        }
      }
    }
  }
  saveThumb(picture, folder, id);
}

pv::Json makeProp(const std::string& folder, const std::string& name, const char* label, const char* kind,
                  const Shape& shape) {
  const std::string id = "rural/" + name, url = "/assets/rural/" + name + ".glb";
  tools::GlbModel model;
  // Materials must keep the order of the colours, since each part refers to its own by index.
  for (std::size_t i = 0; i < shape.colours.size(); ++i) {
    const float3 colour = shape.colours[i];
    model.materials.push_back({name + std::to_string(i), {colour.x, colour.y, colour.z, 1}});
  }
  model.meshes = {{name, shape.parts}};
  model.nodes = {{name, -1, {}, 0, -1}};
  tools::writeGlb(pv::joinPath(folder, url), model);
  paintThumb(shape, folder, id);
  return pv::Json::object()
      .set("id", id)
      .set("set", "rural")
      .set("kind", kind)
      .set("name", label)
      .set("type", "model")
      .set("url", url)
      .set("tris", shape.triangles());
}

// A tree that the forests have too.
pv::Json makeAsh(const std::string& folder) {
  // Only a thumbnail is made here; the entry points to a picture of the forest by its url. The
  // painted tree has the card's proportions: 0.72 / 0.9 and 9.6 / 12 are both 0.8.
  const std::string id = "card:forest/ash";
  tools::Painter picture(thumbSize, thumbSize);
  picture.fill(backdrop);
  trees::Broadleaf tree;
  tree.height = 0.9f * thumbSize, tree.crownWidth = 0.72f * thumbSize;
  tools::Random random(21);
  trees::paintBroadleaf(picture, {thumbSize / 2, thumbSize - 10}, tree, random);
  saveThumb(picture, folder, id);
  return pv::Json::object()
      .set("id", id)
      .set("set", "forest")
      .set("kind", "tree")
      .set("name", "Ash")
      .set("type", "card")
      .set("url", "/textures/forest/cards/scan-broadleaf-02.webp")
      .set("frameW", 9.6)
      .set("frameH", 12)
      .set("footU", 0.5)
      .set("tris", 2);
}

}  // namespace

void makeProps(const std::string& folder) {
  const pv::Json assets =
      pv::Json::array()
          .push(makeProp(folder, "wine_barrel_01", "Wine barrel", "barrel", barrel()))
          .push(makeProp(folder, "wooden_crate_01", "Wooden crate", "crate", crate(0.62f, 0.5f)))
          .push(makeProp(folder, "wooden_crate_02", "Large crate", "crate", crate(0.9f, 0.8f)))
          .push(makeProp(folder, "concrete_road_barrier", "Road barrier", "barrier", roadBarrier()))
          .push(makeProp(folder, "street_lamp_01", "Street lamp", "lamp", streetLamp()))
          .push(makeProp(folder, "fire_hydrant", "Fire hydrant", "hydrant", hydrant()))
          .push(makeAsh(folder));
  // The list is written last, after the models and thumbnails it names, so an exception on the way
  // leaves an earlier library.json as it was.
  const std::string path = pv::joinPath(folder, "assets/library.json");
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, pv::Json::object().set("assets", assets).dump(1)))
    throw std::runtime_error("cannot write " + path);
}
