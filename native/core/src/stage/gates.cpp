/*
 * Builds the start house, the finish gate and the markers of climbs as separate meshes and appends
 * them to the scene's list of gates. Each part is placed through a frame of the road at some
 * distance, then offset to the left (right is negative) and up in metres. buildGates empties the
 * list and resets both indices before anything is put up, so a second call replaces the first
 * one's gates. Parts that would lie in one plane are set a few millimetres or centimetres apart,
 * or their surfaces would flicker.
 */
#include "pv/stage/gates.h"

#include <algorithm>
#include <cmath>

#include "gate_shapes.h"
#include "pv/ride/start_ramp.h"
#include "pv/stage/scene.h"

namespace pv {

namespace {

constexpr VertexColour peach = {255, 181, 147};
constexpr VertexColour sky = {173, 198, 244};
constexpr VertexColour ink = {15, 20, 28};
constexpr VertexColour chalk = {237, 237, 229};
constexpr VertexColour slate = {61, 66, 76};
constexpr VertexColour stone = {219, 216, 206};
constexpr VertexColour red = {188, 33, 30};
constexpr VertexColour steel = {107, 112, 119};
constexpr float3 up = {0, 1, 0};

// A block centred side metres left of the road's middle.
void blockAt(MeshBuilder& mesh, const RoadFrame& frame, float side, Size size, Heights heights,
             VertexColour colour) {
  addBlock(mesh, frame.at(side, 0), frame, size, heights, colour);
}

// --- the start house ---

constexpr float deckBack = -3;
// Half the deck's width. The walls begin at deckFoot, 0.4 m below the road's height, so that they
// reach into the ground instead of ending at it.
constexpr float deckSide = 1.15f;
constexpr float deckFoot = -0.4f;

// A piece of the deck with what hangs on its sides, from a to b metres past the start line.
void addDeck(MeshBuilder& mesh, const RouteLine& line, float start, float a, float b) {
  // The peach strip hangs 1 cm outside the deck's wall at 1.15, which keeps it in front of the
  // blue.
  constexpr float railSide = 1.16f;
  constexpr float railHeight = 0.22f;
  const RoadFrame from = roadFrame(line, start + a), to = roadFrame(line, start + b);
  const float ha = startRampHeight(a), hb = startRampHeight(b);
  addQuad(mesh, from.at(-deckSide, ha), to.at(-deckSide, hb), to.at(deckSide, hb), from.at(deckSide, ha),
          slate);
  // The left side is seen from the left: back to front, top first.
  const auto panel = [&](float side, Heights atA, Heights atB, VertexColour colour) {
    // Both sides must face outwards. Seen from the right, forward runs the other way, so the two
    // ends swap places to keep the corners counter-clockwise.
    if (side > 0) {
      addQuad(mesh, from.at(side, atA.bottom), from.at(side, atA.top), to.at(side, atB.top),
              to.at(side, atB.bottom), colour);
    } else {
      addQuad(mesh, to.at(side, atB.bottom), to.at(side, atB.top), from.at(side, atA.top),
              from.at(side, atA.bottom), colour);
    }
  };
  for (const float side : {1.0f, -1.0f}) {
    panel(side * deckSide, {deckFoot, ha}, {deckFoot, hb}, sky);
    // Where neither end rises above 0.25 m the wall stands without its strip. Elsewhere the
    // strip's lower edge stops at road level: a height of 0.3 gives 0.08 to 0.3, a height of 0.1
    // gives 0 to 0.1.
    if (std::max(ha, hb) <= 0.25f) continue;
    panel(side * railSide, {std::max(ha - railHeight, 0.0f), ha}, {std::max(hb - railHeight, 0.0f), hb},
          peach);
  }
}

MeshBuilder startHouse(const RouteLine& line, float start) {
  MeshBuilder mesh;
  // Pieces of 1 m let the deck follow bends and the curve of the ramp; the last one may be
  // shorter. The 0.001 keeps a rounding error from adding a sliver at the end.
  for (float a = deckBack; a < startRampEnd - 0.001f; a += 1) {
    addDeck(mesh, line, start, a, std::min(a + 1, startRampEnd));
  }
  const RoadFrame back = roadFrame(line, start + deckBack);
  addQuad(mesh, back.at(-deckSide, deckFoot), back.at(-deckSide, 1.1f), back.at(deckSide, 1.1f),
          back.at(deckSide, deckFoot), sky);

  const RoadFrame door = roadFrame(line, start);
  for (const float side : {1.0f, -1.0f}) {
    for (const float along : {-2.9f, -1.5f, 0.3f}) {
      blockAt(mesh, roadFrame(line, start + along), side * 1.1f, {0.03f, 0.03f}, {1.1f, 2.05f}, chalk);
    }
    // One straight rail on the three posts: centred 1.3 m before the line with a half length of
    // 1.6, it runs from -2.9 to 0.3, the places of the outer posts.
    blockAt(mesh, roadFrame(line, start - 1.3f), side * 1.1f, {0.025f, 1.6f}, {2.0f, 2.06f}, chalk);
    blockAt(mesh, door, side * 1.3f, {0.09f, 0.09f}, {deckFoot, 3.85f}, ink);
  }
  blockAt(mesh, door, 0, {1.45f, 0.14f}, {3.65f, 4.25f}, peach);
  // Deeper than the beam by 2 cm on each face and overlapping its lower edge by 1 cm, so it shows
  // as a dark trim.
  blockAt(mesh, door, 0, {1.45f, 0.16f}, {3.6f, 3.66f}, ink);
  return mesh;
}

// --- the finish ---

void addFinishLine(MeshBuilder& mesh, const RouteLine& line, float at, float roadHalfWidth) {
  // Squares of about half a metre that fill the width exactly: a half width of 3.3 gives 13
  // squares, each 6.6 / 13 = 0.51 m wide. Below 0.25 the count is 0; the max then prevents a
  // division by zero and nothing is drawn.
  const int count = static_cast<int>(std::floor(4 * roadHalfWidth));
  const float half = roadHalfWidth / static_cast<float>(std::max(count, 1));
  for (int row = 0; row < 2; ++row) {
    // The rows are centred 0.25 m before and behind the line and reach 0.25 m each way, so
    // together they cover 1 m.
    const RoadFrame frame = roadFrame(line, at + (static_cast<float>(row) - 0.5f) * 0.5f);
    const float3 along = frame.forward * 0.25f;
    for (int k = 0; k < count; ++k) {
      const float side = static_cast<float>(2 * k + 1) * half - roadHalfWidth;
      const float3 right = frame.at(side - half, 0.035f), left = frame.at(side + half, 0.035f);
      addQuad(mesh, right - along, right + along, left + along, left - along, (k + row) % 2 ? ink : chalk);
    }
  }
}

MeshBuilder finishGate(const RouteLine& line, float roadHalfWidth) {
  MeshBuilder mesh;
  const float at = line.length() - 2;
  const RoadFrame frame = roadFrame(line, at);
  const float half = roadHalfWidth + 0.7f;
  for (const float side : {half, -half}) {
    blockAt(mesh, frame, side, {0.16f, 0.16f}, {-0.6f, 5.6f}, peach);
    blockAt(mesh, frame, side, {0.2f, 0.2f}, {-0.6f, 0.5f}, ink);
  }
  // Rounded up, so no square is wider than half a metre: a road half width of 3 gives half = 3.7
  // and 15 squares. The variable size is half a square's width, as addBlock expects.
  const int squares = static_cast<int>(std::ceil(4 * half));
  const float size = half / static_cast<float>(squares);
  for (int row = 0; row < 2; ++row) {
    const float bottom = 4.4f + 0.5f * static_cast<float>(row);
    for (int k = 0; k < squares; ++k) {
      blockAt(mesh, frame, static_cast<float>(2 * k + 1) * size - half, {size, 0.13f},
              {bottom, bottom + 0.5f}, (k + row) % 2 ? ink : chalk);
    }
  }
  blockAt(mesh, frame, 0, {half + 0.2f, 0.16f}, {5.4f, 5.62f}, ink);
  blockAt(mesh, frame, 0, {half + 0.2f, 0.16f}, {4.28f, 4.4f}, ink);
  addFinishLine(mesh, line, at, roadHalfWidth);
  return mesh;
}

// --- climbs ---

// A row of dots around the middle, calling dot(side) for each.
template <typename Dot>
void dotRow(int count, float apart, Dot dot) {
  // Three dots 0.36 apart stand at -0.36, 0 and 0.36, two at -0.18 and 0.18. Rows that differ by
  // one dot are thus staggered by half a gap.
  for (int i = 0; i < count; ++i) dot((static_cast<float>(i) - static_cast<float>(count - 1) / 2) * apart);
}

// The band is 3.05 m long and cut into six pieces so that it bends and climbs with the road.
void addDottedBand(MeshBuilder& mesh, const RouteLine& line, float at, float roadHalfWidth) {
  constexpr int pieces = 6;
  constexpr float piece = 3.05f / pieces;
  for (int i = 0; i < pieces; ++i) {
    const RoadFrame a = roadFrame(line, at + static_cast<float>(i) * piece);
    const RoadFrame b = roadFrame(line, at + static_cast<float>(i + 1) * piece);
    const float w = roadHalfWidth;
    addQuad(mesh, a.at(-w, 0.03f), b.at(-w, 0.03f), b.at(w, 0.03f), a.at(w, 0.03f), stone);
  }
  const float slope = (line.pointAt(at + 3.05f).y - line.pointAt(at).y) / 3.05f;
  // At least 2, because the middle row has one less and should still show a dot. A half width of
  // 3.3 gives rows of 6, 5 and 6.
  const int count = std::max(static_cast<int>(std::floor(2 * roadHalfWidth - 0.4f)), 2);
  for (int row = 0; row < 3; ++row) {
    const RoadFrame frame = roadFrame(line, at + 0.55f + 0.98f * static_cast<float>(row));
    // Tilts the discs with the band's mean slope, or they would cut into a steep road. It is
    // deliberately longer than 1 on a slope: the level extent stays 0.3 m.
    const float3 along = frame.forward + up * slope;
    dotRow(row == 1 ? count - 1 : count, 1,
           [&](float side) { addDisc(mesh, frame.at(side, 0.045f), along, frame.left, 0.3f, red); });
  }
}

void addClimbSign(MeshBuilder& mesh, const RoadFrame& frame, float roadHalfWidth) {
  // On the right of the road; with the panel's half width of 0.6 its inner edge is 0.5 m off the
  // road's edge.
  const float3 foot = frame.at(-(roadHalfWidth + 1.1f), 0);
  const auto toRider = [&](float distance) { return foot - frame.forward * distance; };
  addBlock(mesh, foot, frame, {0.05f, 0.05f}, {-0.5f, 2.9f}, steel);
  // Layers toward the rider: the panel's face lies at 0.09 m, that of the red strips at 0.095 and
  // the dots at 0.096. Moving one means moving those in front of it.
  addBlock(mesh, toRider(0.07f), frame, {0.6f, 0.02f}, {1.75f, 2.85f}, stone);
  addBlock(mesh, toRider(0.075f), frame, {0.6f, 0.02f}, {1.75f, 1.8f}, red);
  addBlock(mesh, toRider(0.075f), frame, {0.6f, 0.02f}, {2.8f, 2.85f}, red);
  for (const float height : {2.0f, 2.3f, 2.6f}) {
    dotRow(height == 2.3f ? 2 : 3, 0.36f, [&](float side) {
      addDisc(mesh, toRider(0.096f) + frame.left * side + up * height, -frame.left, up, 0.105f, red);
    });
  }
}

void addSummitArch(MeshBuilder& mesh, const RoadFrame& frame, float roadHalfWidth) {
  const float half = roadHalfWidth + 0.7f;
  for (const float side : {half, -half}) {
    blockAt(mesh, frame, side, {0.14f, 0.14f}, {-0.6f, 5.5f}, red);
    blockAt(mesh, frame, side, {0.18f, 0.18f}, {-0.6f, 0.5f}, stone);
  }
  blockAt(mesh, frame, 0, {half + 0.14f, 0.1f}, {4.3f, 5.5f}, stone);
  blockAt(mesh, frame, 0, {half + 0.16f, 0.11f}, {4.3f, 4.38f}, red);
  blockAt(mesh, frame, 0, {half + 0.16f, 0.11f}, {5.42f, 5.5f}, red);
  const int count = std::max(static_cast<int>(std::floor(2 * half / 0.9f)), 3);
  for (const float face : {1.0f, -1.0f}) {  // toward the rider, then away
    // The beam's trim ends 0.11 m from the middle, so dots at 0.112 clear it. Flipping the disc's
    // first axis along with the offset turns its front outwards on both faces.
    const float3 front = frame.forward * (-face * 0.112f);
    for (const float height : {4.66f, 5.12f}) {
      dotRow(height < 5 ? count : count - 1, 0.9f, [&](float side) {
        addDisc(mesh, frame.at(side, height) + front, frame.left * -face, up, 0.17f, red);
      });
    }
  }
}

MeshBuilder climbMarkers(const RouteLine& line, const std::vector<RoadClimb>& climbs, float roadHalfWidth) {
  // Tested before a piece is added, so the last one may go beyond it. At the widest road, half
  // width 50, a summit arch takes 4182 vertices, which still ends below 65536.
  constexpr std::uint32_t mostVertices = 60000;  // so that short indices do
  MeshBuilder mesh;
  const float end = line.length();
  for (const RoadClimb& climb : climbs) {
    // Skips climbs of 100 m or less and summits beyond the road's end. The negated form also drops
    // values that are not numbers, as every comparison with them fails.
    if (!(climb.summit > climb.start + 100 && climb.summit <= end + 1)) continue;
    if (climb.start > 20 && climb.start < end - 20 && mesh.vertexCount() < mostVertices) {
      addDottedBand(mesh, line, climb.start, roadHalfWidth);
      addClimbSign(mesh, roadFrame(line, climb.start), roadHalfWidth);
    }
    // Leaves room for the finish gate, which stands 2 m before the end.
    if (climb.summit < end - 30 && mesh.vertexCount() < mostVertices) {
      addSummitArch(mesh, roadFrame(line, climb.summit), roadHalfWidth);
    }
  }
  return mesh;
}

// The mesh's index in the list, -1 when there is nothing to add.
std::int32_t putUp(SceneData& scene, MeshBuilder mesh, const char* name) {
  auto made = mesh.finish(name, scene.origin);
  if (!made) return -1;
  scene.gateMeshes.push_back(std::move(*made));
  return static_cast<std::int32_t>(scene.gateMeshes.size()) - 1;
}

float roadHalfWidthOf(const Json& look) {
  constexpr float usual = 3.3f;
  constexpr float widest = 50;  // the number of squares and dots grows with it
  const float width = look.get("ribbon").get("roadHalfWidth").numberOr(usual);
  // A width out of range is replaced, not clamped: 80 becomes 3.3. So does one that is not a
  // number. Zero is kept.
  return width >= 0 && width <= widest ? width : usual;
}

}  // namespace

void buildGates(SceneData& scene, const GateOptions& options) {
  const RouteLine& line = scene.roadLine;
  const float roadHalfWidth = roadHalfWidthOf(scene.look);
  scene.gateMeshes.clear();
  scene.startGateIndex = -1;
  scene.finishGateIndex = -1;
  // A loop passes its finish early on; the gate appears when the rider has left that place behind.
  scene.finishRevealDistance =
      scene.physicalRoad ? static_cast<float>(scene.physicalRoad->earlierPass(2)) : 0;

  if (options.withStart)
    scene.startGateIndex = putUp(scene, startHouse(line, options.startDistance), "gate-start");
  // Scenes whose venue has meshes get no gate here, nor do roads of 60 m or less; the index then
  // stays -1.
  if (options.withFinish && scene.venue.meshes.empty() && line.length() > 60) {
    scene.finishGateIndex = putUp(scene, finishGate(line, roadHalfWidth), "gate-finish");
  }
  // The index of this mesh is not kept; it is reached through the list alone.
  putUp(scene, climbMarkers(line, options.climbs, roadHalfWidth), "gate-climbs");
}

}  // namespace pv
