/*
 * Builds two helmets from lofted surfaces and writes each as a model of its own. addShell turns a
 * table of rows into the closed dome, add joins any surface to the one mesh of the Helmet, and
 * addStraps hangs a strap on either side. The function given as unwrap decides where each point
 * lies on the helmet's picture. write must come after the parts have been added.
 */
#include "make_assets/rider/helmets.h"

#include "make_assets/rider/paints.h"
#include "make_assets/rider/piece.h"
#include "pv/base/file.h"
#include "shared/glb_writer.h"

namespace rider {
namespace {

using pv::float3;

// One ring of the shell: its height along the leaning axis, its two sizes, and how far its centre
// is set back, in metres.
struct ShellRow {
  float up, wide, deep, back;
};

class Helmet {
 public:
  void add(const Surface& surface, pv::float2 (*unwrap)(float3, float3)) {
    // Triangles count from 0 within their own surface, so they are moved past the points already
    // in the mesh. Without this a second part would be tied to the first one's points.
    const auto first = static_cast<std::uint32_t>(mesh_.positions.size());
    for (std::size_t i = 0; i < surface.positions.size(); ++i) {
      mesh_.positions.push_back(toFile(surface.positions[i]));
      mesh_.normals.push_back(toFile(surface.normals[i]));
      mesh_.uvs.push_back(unwrap(surface.positions[i], surface.normals[i]));
    }
    for (const std::uint32_t index : trianglesOf(surface)) mesh_.indices.push_back(first + index);
  }

  template <std::size_t count>
  void addShell(const ShellRow (&rows)[count], pv::float2 (*unwrap)(float3, float3)) {
    // Leans back by about 9 degrees, as .16 to 1. The first row of the aero helmet, at -.024 up
    // and .006 back, so has its centre at about x .232 and y 1.739.
    const float3 axis = pv::normalize(float3{-.16f, 1, 0});
    Loft loft;
    for (const ShellRow& row : rows) {
      const float3 centre = float3{.234f - row.back, 1.763f, 0} + axis * row.up;
      loft.rings.push_back({centre, row.wide, row.deep});
    }
    loft.normal = axis;
    loft.exponent = 2.2f;
    loft.round = 24;
    loft.spacing = .03f;
    add(makeLoft(loft), unwrap);
  }

  // The last ring lies at z 0, below the chin, so the strap and its mirrored copy meet there.
  void addStraps() {
    Loft loft;
    loft.rings = {{{.251f, 1.750f, .088f}, .0060f, .0020f},
                  {{.267f, 1.636f, .0575f}, .0060f, .0020f},
                  {{.276f, 1.606f, .035f}, .0060f, .0020f},
                  {{.279f, 1.599f, 0}, .0060f, .0020f}};
    loft.across = {1, 0, 0};
    loft.round = 4;
    loft.spacing = .05f;
    const Surface strap = makeLoft(loft);
    add(strap, helmetInside);
    add(mirrored(strap), helmetInside);
  }

  void write(const std::string& file) {
    tools::GlbModel model;
    model.materials.push_back({"helmet"});
    mesh_.material = 0;
    model.meshes.push_back({"helmet", {mesh_}});
    // The points stay where the rider's head is, and the node carries the shift.
    model.nodes.push_back({"helmet", -1, toFile(headShift()), 0, -1});
    tools::writeGlb(file, model);
  }

 private:
  tools::GlbPrimitive mesh_;
};

}  // namespace

void writeHelmets(const std::string& folder) {
  const auto file = [&](const char* name) { return pv::joinPath(folder, std::string(name) + ".glb"); };

  // Closed and long: a tail behind, where the air leaves.
  constexpr ShellRow fast[] = {{-.024f, .099f, .143f, .006f}, {0, .107f, .155f, .014f},
                               {.028f, .107f, .158f, .022f},  {.056f, .100f, .149f, .026f},
                               {.082f, .084f, .126f, .028f},  {.102f, .056f, .085f, .028f},
                               {.111f, .012f, .018f, .028f}};
  Helmet aero;
  aero.addShell(fast, helmetPointOf<1>);
  Loft tail;
  // Runs backwards from inside the shell, and flattens from .030 to .004 so that it ends in a thin
  // edge.
  tail.rings = {{{.150f, 1.822f, 0}, .078f, .030f},
                {{.080f, 1.806f, 0}, .066f, .024f},
                {{.034f, 1.790f, 0}, .050f, .013f},
                {{.020f, 1.785f, 0}, .038f, .004f}};
  tail.round = 14;
  tail.exponent = 2.4f;
  tail.spacing = .03f;
  aero.add(makeLoft(tail), helmetPointOf<1>);
  aero.addStraps();
  aero.write(file("aero"));

  // High and deep in the neck, with a peak in front.
  constexpr ShellRow deep[] = {{-.046f, .098f, .120f, .014f}, {-.01f, .108f, .138f, .008f},
                               {.030f, .110f, .141f, .008f},  {.064f, .102f, .130f, .012f},
                               {.092f, .083f, .104f, .016f},  {.112f, .052f, .066f, .018f},
                               {.120f, .011f, .014f, .018f}};
  Helmet round;
  round.addShell(deep, helmetPointOf<2>);
  Loft peak;
  peak.rings = {{{.345f, 1.792f, 0}, .080f, .008f},
                {{.392f, 1.780f, 0}, .072f, .005f},
                {{.418f, 1.770f, 0}, .050f, .003f}};
  peak.round = 10;
  peak.exponent = 2.6f;
  peak.spacing = .05f;
  // The peak takes its place on the picture from helmetInside, as the straps do, and so not from
  // the shell's unwrapping.
  round.add(makeLoft(peak), helmetInside);
  round.addStraps();
  round.write(file("round"));
}

}  // namespace rider
