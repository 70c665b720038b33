// Models of what stands in the meadow: ferns of fronds, rocks from spheres.
#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/base/parallel.h"
#include "shared/glb_writer.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace {
using pv::float2;
using pv::float3;
using tools::Painter;
using tools::Random;

constexpr float pi = 3.14159265f;

struct Model {
  std::string id, kind;
  float size = 1;  // metres high
  std::uint64_t seed = 1;
};

pv::Bytes frondPicture() {
  constexpr int width = 128, height = 256;
  Painter picture(width, height);
  Random random(3);
  for (int i = 0; i < 58; ++i) {
    const float t = static_cast<float>(i) / 58;
    const float2 at = {width * 0.5f, height * (0.985f - 0.95f * t)};
    const float reach = width * 0.46f * std::sin(pi * std::min(1.0f, 0.20f + 0.82f * t));
    const float3 colour =
        pv::mix(float3{0.10f, 0.15f, 0.055f}, float3{0.36f, 0.47f, 0.18f}, 0.25f + 0.7f * t);
    for (const float side : {-1.0f, 1.0f}) {
      const float angle = side > 0 ? -0.42f : pi + 0.42f;
      picture.leaf(at + float2{std::cos(angle), std::sin(angle)} * reach * 0.5f, reach * 0.5f, 2.3f, angle,
                   colour * random.between(0.85f, 1.1f));
    }
  }
  picture.stroke({width * 0.5f, height - 2}, {width * 0.5f, height * 0.05f}, 1.8f, 0.7f,
                 {0.24f, 0.25f, 0.10f}, {0.34f, 0.42f, 0.17f});
  return picture.pngBytes();
}

pv::Bytes stonePicture() {
  constexpr int size = 512;
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double u = x / 64.0, v = y / 64.0;
      const float grain = tools::fbm(u, v, 5, 12, 8), crack = std::pow(tools::ridges(u, v, 3, 19, 8), 5.0f);
      const float lichen = pv::smoothstep01((tools::fbm(u, v, 4, 27, 8) - 0.60f) * 9);
      const float3 stone = pv::mix(float3{0.34f, 0.33f, 0.31f}, float3{0.72f, 0.70f, 0.66f},
                                   pv::clamp01(0.5f + 1.5f * (grain - 0.5f)));
      picture.blend(x, y, pv::mix(stone * (1 - 0.5f * crack), float3{0.47f, 0.49f, 0.33f}, 0.55f * lichen),
                    1);
    }
  }
  return picture.pngBytes();
}

tools::GlbPrimitive fern(const Model& model) {
  tools::GlbPrimitive part;
  Random random(model.seed);
  constexpr int fronds = 11;
  for (int i = 0; i < fronds; ++i) {
    const float turn = (static_cast<float>(i) + random.unit() * 0.6f) / fronds * 2 * pi;
    const float3 out = {std::cos(turn), 0, std::sin(turn)},
                 across = float3{-out.z, 0, out.x} * -0.27f * model.size;
    const float reach = model.size * random.between(0.85f, 1.3f), rise = random.between(1.25f, 1.75f);
    const auto first = static_cast<std::uint32_t>(part.positions.size());
    constexpr int steps = 4;
    for (int s = 0; s <= steps; ++s) {
      const float t = static_cast<float>(s) / steps;
      // It rises steeply and bows down to the ground again.
      const float3 at = out * (reach * (0.05f + 0.95f * t * (0.6f + 0.4f * t))) +
                        float3{0, model.size * (rise * t - (rise - 0.12f) * t * t), 0};
      for (const float u : {0.0f, 1.0f}) {
        part.positions.push_back(at + across * (u - 0.5f));
        part.normals.push_back(pv::normalize(out * (t - 0.3f) + float3{0, 1, 0}));
        part.uvs.push_back({u, 1 - t});
      }
      if (s == steps) break;
      const std::uint32_t a = first + 2 * static_cast<std::uint32_t>(s);
      for (const std::uint32_t corner : {0u, 1u, 2u, 2u, 1u, 3u}) part.indices.push_back(a + corner);
    }
  }
  return part;
}

// A ball of 320 triangles that frost has split along some planes; its foot lies under the ground.
tools::GlbPrimitive rock(const Model& model) {
  const float g = (1 + std::sqrt(5.0f)) / 2;
  std::vector<float3> points = {{-1, g, 0},  {1, g, 0},  {-1, -g, 0}, {1, -g, 0}, {0, -1, g},  {0, 1, g},
                                {0, -1, -g}, {0, 1, -g}, {g, 0, -1},  {g, 0, 1},  {-g, 0, -1}, {-g, 0, 1}};
  std::vector<std::uint32_t> faces = {0, 11, 5,  0, 5,  1, 0, 1, 7, 0, 7,  10, 0, 10, 11, 1, 5, 9, 5, 11,
                                      4, 11, 10, 2, 10, 7, 6, 7, 1, 8, 3,  9,  4, 3,  4,  2, 3, 2, 6, 3,
                                      6, 8,  3,  8, 9,  4, 9, 5, 2, 4, 11, 6,  2, 10, 8,  6, 7, 9, 8, 1};
  for (float3& p : points) p = pv::normalize(p);
  for (int round = 0; round < 2; ++round) {
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::uint32_t> middles;
    std::vector<std::uint32_t> finer;
    const auto middle = [&](std::uint32_t a, std::uint32_t b) {
      const auto [at, added] =
          middles.try_emplace(std::minmax(a, b), static_cast<std::uint32_t>(points.size()));
      if (added) points.push_back(pv::normalize(points[a] + points[b]));
      return at->second;
    };
    for (std::size_t i = 0; i < faces.size(); i += 3) {
      const std::uint32_t a = faces[i], b = faces[i + 1], c = faces[i + 2];
      const std::uint32_t ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
      finer.insert(finer.end(), {a, ab, ca, b, bc, ab, c, ca, bc, ab, bc, ca});
    }
    faces = finer;
  }
  Random random(model.seed);
  const float3 shape = {random.between(0.85f, 1.25f), random.between(0.62f, 0.85f),
                        random.between(0.8f, 1.1f)};
  const double away = random.between(0, 50);
  struct Face {
    float3 out;
    float distance;
  };
  std::vector<Face> split;
  for (int i = 0; i < 11; ++i) {
    const float up = random.between(-0.5f, 1), turn = random.unit() * 2 * pi, level = std::sqrt(1 - up * up);
    split.push_back({{std::cos(turn) * level, up, std::sin(turn) * level}, random.between(0.58f, 0.90f)});
  }
  const auto faceAt = [&](const float3& p) {
    return std::min_element(split.begin(), split.end(), [&](const Face& a, const Face& b) {
      return a.distance / std::max(pv::dot(p, a.out), 0.1f) < b.distance / std::max(pv::dot(p, b.out), 0.1f);
    });
  };
  std::vector<float3> shaped;
  for (const float3& p : points) {
    const Face& face = *faceAt(p);
    float dent = std::min(1.12f, face.distance / std::max(pv::dot(p, face.out), 0.1f));
    dent *= 0.97f + 0.10f * tools::fbm(p.x * 2.1 + p.y * 0.9 + away, p.z * 2.1 - p.y * 0.7 + away, 3,
                                       static_cast<std::uint32_t>(model.seed));
    shaped.push_back(p * shape * (dent * model.size * 0.62f) + float3{0, model.size * 0.14f, 0});
  }
  // Edges stay sharp: what two faces share is a vertex of each, with the picture laid on from that face's side.
  tools::GlbPrimitive part;
  std::map<std::pair<std::uint32_t, std::ptrdiff_t>, std::uint32_t> vertexOf;
  for (std::size_t i = 0; i < faces.size(); i += 3) {
    const auto face = faceAt(points[faces[i]] + points[faces[i + 1]] + points[faces[i + 2]]);
    const float3 a = shaped[faces[i]], n = pv::cross(shaped[faces[i + 1]] - a, shaped[faces[i + 2]] - a);
    const float3 u = pv::normalize(pv::cross(face->out, {0.31f, 0.85f, 0.42f})), v = pv::cross(u, face->out);
    for (std::size_t k = 0; k < 3; ++k) {
      const auto [at, added] = vertexOf.try_emplace({faces[i + k], face - split.begin()},
                                                    static_cast<std::uint32_t>(part.positions.size()));
      if (added) {
        const float3 p = shaped[faces[i + k]];
        part.positions.push_back(p);
        part.normals.push_back({});
        part.uvs.push_back({pv::dot(p, u) / 1.1f, pv::dot(p, v) / 1.1f});
      }
      part.normals[at->second] += n;
      part.indices.push_back(at->second);
    }
  }
  for (float3& n : part.normals) n = pv::normalize(n);
  return part;
}

pv::Json makeModel(const Model& model, const std::string& folder) {
  tools::GlbModel glb;
  const bool stone = model.kind != "fern";
  tools::GlbPrimitive part = stone ? rock(model) : fern(model);
  part.material = 0;
  const auto triangles = static_cast<std::int64_t>(part.indices.size() / 3);
  glb.images = {stone ? stonePicture() : frondPicture()};
  glb.materials = {{model.kind, {1, 1, 1, 1}, 0, !stone, !stone}};
  glb.meshes = {{model.id, {std::move(part)}}};
  glb.nodes = {{model.id, -1, {}, 0, -1}};
  tools::writeGlb(pv::joinPath(folder, model.id + ".glb"), glb);
  return pv::Json::object().set("id", model.id).set("kind", model.kind).set("tris", triangles);
}
}  // namespace

void makePlants(const std::string& folder) {
  const std::vector<Model> models = {
      {"fern-a", "fern", 0.6f, 9},   {"rock-a", "rock", 0.6f, 10},       {"rock-b", "rock", 0.8f, 11},
      {"rock-c", "rock", 0.45f, 12}, {"boulder-a", "boulder", 1.7f, 13},
  };
  const std::string alpine = pv::joinPath(folder, "assets/alpine");
  std::vector<pv::Json> entries(models.size());
  pv::parallelFor(static_cast<int>(models.size()), [&](int i) {
    entries[static_cast<std::size_t>(i)] = makeModel(models[static_cast<std::size_t>(i)], alpine);
  });
  pv::Json list = pv::Json::array();
  for (const pv::Json& entry : entries) list.push(entry);
  const std::string path = pv::joinPath(alpine, "manifest.json");
  if (!pv::writeFile(path, list.dump(1))) throw std::runtime_error("cannot write " + path);
}
