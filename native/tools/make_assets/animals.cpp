// Wild animals: one mesh a frame of their walk and of their grazing, from the same lofts as the rider.
#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "make_assets/rider/loft.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "shared/glb_writer.h"

namespace {
using pv::float3;
using rider::Loft;
using rider::Ring;

constexpr float pi = 3.14159265f;
constexpr int walkFrames = 8, grazeFrames = 6;

enum Coat { body, mane, dark, pale, coats };  // the materials

// Measures in metres; z ahead, y up, x to the left. The body's middle stands over the origin.
struct Kind {
  const char* name;
  float length, shoulder;  // chest to rump; height of the back
  float girth, leg;        // half width of the barrel, half width of a thigh
  float neck, head;        // lengths
  float horn;              // 0: none
  float stride;
  float3 coat[coats];  // linear
};
constexpr Kind kinds[] = {
    {"elk-cow",
     1.5f,
     1.35f,
     0.25f,
     0.12f,
     0.62f,
     0.42f,
     0,
     2.0f,
     {{0.20f, 0.115f, 0.055f}, {0.115f, 0.066f, 0.034f}, {0.055f, 0.032f, 0.018f}, {0.46f, 0.34f, 0.20f}}},
    {"goat",
     1.0f,
     0.88f,
     0.21f,
     0.09f,
     0.32f,
     0.27f,
     0.22f,
     1.1f,
     {{0.58f, 0.54f, 0.46f}, {0.54f, 0.50f, 0.42f}, {0.06f, 0.05f, 0.045f}, {0.66f, 0.62f, 0.55f}}}};

struct Detail {
  const char* file;
  float maxM;
  int round;
  float spacing;
};
constexpr Detail details[] = {{"near", 80, 14, 0.05f}, {"far", 600, 6, 0.16f}};

struct Pose {
  float walk = -1;  // 0 to 1 through a walk; below 0: it grazes
  float graze = 0;  // 0 to 1 through a cycle of grazing
};

class Sculptor {
 public:
  Sculptor(const Kind& kind, const Detail& detail) : kind_(kind), detail_(detail), parts_(coats) {}

  std::vector<tools::GlbPrimitive> make(const Pose& pose) {
    addBarrel();
    addHead(pose);
    for (int leg = 0; leg < 4; ++leg) addLeg(pose, leg);
    std::vector<tools::GlbPrimitive> out;
    for (int coat = 0; coat < coats; ++coat) {
      auto& part = parts_[static_cast<std::size_t>(coat)];
      part.material = coat;
      if (!part.indices.empty()) out.push_back(std::move(part));
    }
    return out;
  }

 private:
  void add(Coat coat, std::vector<Ring> rings, float3 across = {1, 0, 0}) {
    Loft loft;
    loft.rings = std::move(rings);
    loft.across = across;
    loft.round = detail_.round;
    loft.spacing = detail_.spacing;
    const rider::Surface surface = rider::makeLoft(loft);
    tools::GlbPrimitive& part = parts_[coat];
    const auto first = static_cast<std::uint32_t>(part.positions.size());
    part.positions.insert(part.positions.end(), surface.positions.begin(), surface.positions.end());
    part.normals.insert(part.normals.end(), surface.normals.begin(), surface.normals.end());
    for (const std::uint32_t i : rider::trianglesOf(surface)) part.indices.push_back(first + i);
  }

  void addBarrel() {
    const float l = kind_.length / 2, y = kind_.shoulder, g = kind_.girth;
    add(body, {{{0, y - g * 0.95f, -l - 0.02f}, g * 0.16f, g * 0.2f},
               {{0, y - g * 1.02f, -l + 0.06f}, g * 0.72f, g * 0.78f},
               {{0, y - g * 1.06f, -l + 0.28f}, g * 0.96f, g * 1.03f},
               {{0, y - g * 1.22f, 0}, g * 1.05f, g * 1.15f},
               {{0, y - g * 1.16f, l - 0.3f}, g * 0.95f, g * 1.18f},
               {{0, y - g * 1.0f, l - 0.08f}, g * 0.7f, g * 0.95f},
               {{0, y - g * 0.9f, l + 0.06f}, g * 0.2f, g * 0.3f}});
    add(pale, {{{0, y - g * 0.62f, -l - 0.035f}, g * 0.10f, g * 0.10f},
               {{0, y - g * 1.0f, -l - 0.03f}, g * 0.42f, g * 0.10f},
               {{0, y - g * 1.5f, -l + 0.03f}, g * 0.2f, g * 0.08f}});
  }

  void addHead(const Pose& pose) {
    const float l = kind_.length / 2, g = kind_.girth;
    const bool walking = pose.walk >= 0;
    // Up while it walks, down in the grass while it grazes, with small pulls at it.
    const float nod = 0.05f * std::sin(2 * pi * (walking ? 2 * pose.walk : pose.graze));
    const float lift = (walking ? 0.85f : -1.0f) + nod;
    const float neck = kind_.neck * (walking ? 1 : 1.35f);
    const float3 root = {0, kind_.shoulder - g * 0.75f, l - 0.10f};
    const float3 way = {0, std::sin(lift), std::cos(lift)};
    const float3 poll = root + way * neck;
    const float3 middle = (root + poll) * 0.5f + float3{0, walking ? -0.03f : 0.05f, 0};
    add(mane, {{root - way * 0.12f, g * 0.62f, g * 0.85f},
               {middle, g * 0.40f, g * 0.55f},
               {poll, g * 0.32f, g * 0.40f},
               {poll + way * 0.05f, g * 0.1f, g * 0.12f}});
    const float down = walking ? -0.45f + nod : -1.15f + nod;
    const float3 face = {0, std::sin(down), std::cos(down)}, crown = {0, std::cos(down), -std::sin(down)};
    const float h = kind_.head;
    add(body, {{poll - face * (0.16f * h), g * 0.12f, g * 0.14f},
               {poll + face * (0.05f * h), g * 0.36f, g * 0.42f},
               {poll + face * (0.4f * h), g * 0.32f, g * 0.38f},
               {poll + face * (0.8f * h), g * 0.19f, g * 0.24f},
               {poll + face * (0.97f * h), g * 0.16f, g * 0.19f},
               {poll + face * (1.02f * h), g * 0.05f, g * 0.06f}});
    add(dark,
        {{poll + face * (0.93f * h), g * 0.17f, g * 0.2f}, {poll + face * (1.04f * h), g * 0.08f, g * 0.1f}});
    for (const float side : {-1.0f, 1.0f}) {
      const float3 ear = poll + crown * (g * 0.25f) + float3{side * g * 0.26f, 0, 0};
      const float3 out = float3{side * 0.8f, 0, 0} + crown * 0.55f - face * 0.25f;
      add(body,
          {{ear, 0.02f, 0.015f},
           {ear + out * (0.32f * h), 0.045f, 0.012f},
           {ear + out * (0.55f * h), 0.006f, 0.004f}},
          face);
      if (kind_.horn <= 0) continue;
      const float3 horn = poll + crown * (g * 0.34f) + float3{side * g * 0.13f, 0, 0};
      add(dark, {{horn, 0.02f, 0.02f},
                 {horn + crown * (kind_.horn * 0.6f) - face * (kind_.horn * 0.15f), 0.014f, 0.014f},
                 {horn + crown * kind_.horn - face * (kind_.horn * 0.5f), 0.004f, 0.004f}});
    }
  }

  // Where a hoof is. On the ground it moves back as fast as the body moves on; so it never slides.
  float3 hoofOf(const Pose& pose, int leg, float3 hip) const {
    float3 hoof = {hip.x * 0.85f, 0.03f, hip.z};
    if (pose.walk < 0) {
      hoof.z += leg == 0 ? 0.14f : leg == 3 ? -0.1f : 0;
      return hoof;
    }
    constexpr float offsets[] = {0.25f, 0.75f, 0, 0.5f}, onGround = 0.64f;
    const float t = pose.walk + offsets[leg] - std::floor(pose.walk + offsets[leg]);
    const float reach = kind_.stride * onGround / 2;
    if (t < onGround) {
      hoof.z += reach - kind_.stride * t;
    } else {
      const float swing = (t - onGround) / (1 - onGround);
      hoof.z += -reach + 2 * reach * pv::smoothstep01(swing);
      hoof.y += 0.13f * kind_.shoulder * std::sin(pi * swing);
    }
    return hoof;
  }

  void addLeg(const Pose& pose, int leg) {
    const bool front = leg < 2;
    const float side = leg % 2 ? 1.0f : -1.0f, g = kind_.girth, w = kind_.leg;
    const float3 hip = {side * g * 0.62f, kind_.shoulder - g * 1.35f,
                        front ? kind_.length / 2 - 0.2f : -kind_.length / 2 + 0.2f};
    const float3 hoof = hoofOf(pose, leg, hip);
    // Two bones of a given length: the knee bends forward in front and the hock backward behind.
    const float bone = 0.54f * (hip.y - 0.03f);
    const float3 line = hoof - hip;
    const float reach = std::min(length(line), 2 * bone * 0.999f);
    const float bend = std::sqrt(std::max(bone * bone - reach * reach / 4, 0.0f));
    const float3 ahead = pv::normalize(float3{0, line.z, -line.y});
    const float3 knee = hip + line * 0.5f + ahead * (front ? bend : -bend);
    add(body, {{hip + float3{0, g * 0.55f, 0}, w * 0.5f, w * 0.9f},
               {hip, w * 0.85f, w * (front ? 1.15f : 1.5f)},
               {hip + (knee - hip) * 0.55f, w * 0.55f, w * 0.75f},
               {knee, w * 0.34f, w * 0.42f},
               {knee + (hoof - knee) * 0.12f, w * 0.28f, w * 0.33f}});
    const float3 ankle = knee + (hoof - knee) * 0.88f;
    add(dark, {{knee - (hoof - knee) * 0.05f, w * 0.26f, w * 0.32f},
               {knee + (hoof - knee) * 0.3f, w * 0.23f, w * 0.27f},
               {ankle, w * 0.24f, w * 0.28f},
               {hoof, w * 0.32f, w * 0.42f},
               {hoof - float3{0, 0.03f, 0}, w * 0.34f, w * 0.46f}});
  }

  const Kind& kind_;
  const Detail& detail_;
  std::vector<tools::GlbPrimitive> parts_;
};

void writeAnimal(const Kind& kind, const Detail& detail, const std::string& file) {
  tools::GlbModel model;
  for (const float3 c : kind.coat) model.materials.push_back({"coat", {c.x, c.y, c.z, 1}});
  const auto addFrame = [&](const std::string& name, const Pose& pose) {
    model.nodes.push_back({name, -1, {}, static_cast<int>(model.meshes.size()), -1});
    model.meshes.push_back({name, Sculptor(kind, detail).make(pose)});
  };
  for (int i = 0; i < walkFrames; ++i)
    addFrame("walk-" + std::to_string(i), {.walk = static_cast<float>(i) / walkFrames});
  for (int i = 0; i < grazeFrames; ++i)
    addFrame("graze-" + std::to_string(i), {.graze = static_cast<float>(i) / grazeFrames});
  tools::writeGlb(file, model);
}
}  // namespace

void makeAnimals(const std::string& content) {
  const std::string folder = pv::joinPath(content, "assets/wildlife");
  pv::Json list = pv::Json::object();
  for (const Kind& kind : kinds) {
    pv::Json lods = pv::Json::array();
    for (const Detail& detail : details) {
      const std::string file = std::string(kind.name) + "-" + detail.file + ".glb";
      writeAnimal(kind, detail, pv::joinPath(folder, file));
      lods.push(pv::Json::object().set("url", file).set("maxM", detail.maxM));
    }
    list.set(kind.name,
             pv::Json::object()
                 .set("lods", lods)
                 .set("clips", pv::Json::object().set("walk", walkFrames).set("graze", grazeFrames)));
  }
  const std::string text = pv::Json::object().set("kinds", list).dump(1);
  if (!pv::writeFile(pv::joinPath(folder, "manifest.json"), text))
    throw std::runtime_error("cannot write " + folder);
}
