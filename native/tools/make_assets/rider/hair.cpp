/*
 * Builds each hair style from flat strips and writes it as a model with its own picture of
 * strands. addCurtain hangs strips round the back of the head in two layers, and addTail lays
 * eight round one path; both hand their points to addLock, which adds to the one mesh of the Wig.
 * write comes last, since it stores what has been added so far. The random numbers start from
 * fixed seeds, so repeated runs draw the same ones.
 */
#include "make_assets/rider/hair.h"

#include <algorithm>
#include <cmath>

#include "make_assets/rider/skeleton.h"
#include "pv/base/file.h"
#include "shared/glb_writer.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace rider {
namespace {

using pv::float3;

// A lock is a strip of hair: it follows points, as wide as they say, and shows the picture's strands.
struct LockPoint {
  // In the coordinates of the rider's body; toFile is applied when the strip is built.
  float3 place;
  // To each side of the middle, so the strip is twice as wide.
  float width;
};

class Wig {
 public:
  // outward: where the strip's flat side looks.
  void addLock(const std::vector<LockPoint>& points, float3 outward) {
    // Needs at least two points: a single one has no direction, and the share along the strip
    // would divide by zero.
    const auto first = static_cast<std::uint32_t>(mesh_.positions.size());
    // The picture holds four strips of strands side by side, and the locks take them in turn. The
    // margins of .01 at both sides keep a neighbour's strands out.
    const float u = .25f * static_cast<float>(locks_++ % 4);
    for (std::size_t i = 0; i < points.size(); ++i) {
      // The direction comes from the points before and after; at the ends the point itself stands
      // in for the missing one.
      const float3 way = points[std::min(i + 1, points.size() - 1)].place - points[i == 0 ? 0 : i - 1].place;
      const float3 aside = pv::normalize(pv::cross(outward, way));
      const float3 normal = pv::normalize(pv::cross(way, aside));
      for (const float side : {-1.0f, 1.0f}) {
        mesh_.positions.push_back(toFile(points[i].place + aside * (side * points[i].width)));
        // Tilting the normals outwards at both edges makes the flat strip catch light as if it
        // were rounded.
        mesh_.normals.push_back(toFile(pv::normalize(normal + aside * (side * .5f))));
        mesh_.uvs.push_back(
            {u + (side < 0 ? .01f : .24f), static_cast<float>(i) / static_cast<float>(points.size() - 1)});
      }
      if (i == 0) continue;
      const std::uint32_t a = first + 2 * static_cast<std::uint32_t>(i) - 2;
      for (const std::uint32_t k : {a, a + 1, a + 3, a, a + 3, a + 2}) mesh_.indices.push_back(k);
    }
  }

  // Locks that fall from under the helmet, from one ear round the back to the other. reach is in radians from
  // the back.
  void addCurtain(int count, float reach, float length, float inward) {
    tools::Random random(7);
    for (int layer = 0; layer < 2; ++layer) {
      for (int i = 0; i < count; ++i) {
        // The second layer is moved by half a step, so its locks cover the gaps of the first. With
        // 15 locks a step is 1/14.
        const float t =
            (static_cast<float>(i) + .5f * static_cast<float>(layer)) / static_cast<float>(count - 1);
        const float angle = (2 * t - 1) * reach;
        const float3 out = {-std::cos(angle), 0, std::sin(angle)};
        const float size = length * random.between(.85f, 1.05f), deep = .012f * static_cast<float>(layer);
        const float3 top =
            float3{.237f, 1.755f, 0} + float3{out.x * (.100f - deep), 0, out.z * (.080f - deep)};
        const float width = .017f + .006f * random.unit();
        std::vector<LockPoint> points;
        for (int k = 0; k <= 5; ++k) {
          const float s = static_cast<float>(k) / 5;
          // What reaches the collar lies on the neck and the bent back; at the sides it hangs.
          const float lying = length > .1f ? .3f * std::sqrt(size * s) * std::max(0.0f, std::cos(angle)) : 0;
          // The larger of a free swing and lying on the back wins. For a lock of .24 m at the very
          // back, the tip gets .25 * .24 = .06 against .3 * sqrt(.24) = .147, so it lies 14.7 cm
          // behind.
          const float3 fall = {-std::max(.25f * size * s * s, lying), -size * s, 0};
          points.push_back(
              {top + fall + out * (.016f * std::sin(3 * s) - inward * s * s), width * (1 - .35f * s)});
        }
        addLock(points, out);
      }
    }
  }

  // A bundle that hangs behind: locks all round one path.
  void addTail(const std::vector<LockPoint>& path, float waves) {
    for (int i = 0; i < 8; ++i) {
      // An eighth of a turn for each lock, in radians.
      const float angle = .785398f * static_cast<float>(i);
      const float3 out = {-.35f * std::cos(angle), .9f * std::cos(angle), std::sin(angle)};
      std::vector<LockPoint> points;
      for (std::size_t k = 0; k < path.size(); ++k) {
        // With waves at 0 this stays 1 and the tail is smooth; with 1 it swells and narrows by up
        // to 35 % from point to point.
        const float wave = 1 + .35f * waves * std::sin(static_cast<float>(k) * 2.1f);
        points.push_back({path[k].place + out * (path[k].width * .6f * wave), path[k].width * .75f * wave});
      }
      addLock(points, out);
    }
  }

  void write(const std::string& file) {
    tools::Painter picture(256, 256);
    tools::Random random(11);
    for (int i = 0; i < 420; ++i) {
      const int strip = i % 4;
      // Each strip is 64 texels wide. A strand starts 6 texels inside it and drifts by at most 5,
      // so its middle line stays within its own strip.
      const float x = 64 * static_cast<float>(strip) + random.between(6, 58), drift = random.between(-5, 5);
      // Strands end between 190 and 262 of 256 texels, so the tips of a lock thin out unevenly.
      const float end = random.between(190, 262), light = random.between(.60f, .85f);
      // Grey only, with no hue of its own.
      const float3 colour = {light, light, light};
      picture.stroke({x, -4}, {x + drift, end}, random.between(1.6f, 3.0f), .5f, colour, colour * .8f);
    }
    tools::GlbModel model;
    model.images.push_back(picture.pngBytes());
    model.materials.push_back({"hair", {1, 1, 1, 1}, 0, true, true});
    mesh_.material = 0;
    model.meshes.push_back({"hair", {mesh_}});
    model.nodes.push_back({"hair", -1, toFile(headShift()), 0, -1});
    tools::writeGlb(file, model);
  }

 private:
  tools::GlbPrimitive mesh_;
  int locks_ = 0;
};

}  // namespace

void writeHair(const std::string& folder) {
  const auto file = [&](const char* name) { return pv::joinPath(folder, std::string(name) + ".glb"); };
  // It leaves the helmet low behind and lies on the bent back.
  const std::vector<LockPoint> fall = {{{.133f, 1.737f, 0}, .012f},  {{.100f, 1.727f, 0}, .019f},
                                       {{.060f, 1.704f, 0}, .023f},  {{.010f, 1.686f, 0}, .023f},
                                       {{-.045f, 1.665f, 0}, .019f}, {{-.100f, 1.635f, 0}, .008f}};
  Wig ponytail, longHair, bob, braid, cropped;
  ponytail.addTail(fall, 0);
  ponytail.write(file("ponytail"));
  longHair.addCurtain(15, 1.75f, .24f, .01f);
  longHair.write(file("long"));
  // A negative inward turns the tips away from the head, where the other two curtains draw them
  // in.
  bob.addCurtain(15, 1.85f, .135f, -.004f);
  bob.write(file("bob"));
  braid.addTail(fall, 1);
  braid.write(file("braid"));
  cropped.addCurtain(17, 1.8f, .065f, .012f);
  cropped.write(file("cropped"));
}

}  // namespace rider
