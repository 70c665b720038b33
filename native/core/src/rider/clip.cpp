/*
 * Poses a rider's skeleton and writes it as a palette, one matrix for each joint of each skin. The
 * pose comes from the model's own clip through poseClip, or from the rig through pose, and
 * writePalette joins it with the inverse binds. The remote variants save work: they pose 24 phases
 * of a revolution on first use, keep them, and afterwards just move a stored phase into the world
 * with placePhase. poseClip overwrites the model's node transforms and globals, so a palette has
 * to be written before the next pose, and two threads must not pose one model at once.
 */
#include <algorithm>
#include <cmath>

#include "pv/math/quaternion.h"
#include "pv/rider/model.h"

// The pedalling clip: one revolution from 2 s to 3 s of the model's own animation.
namespace pv {
namespace {
constexpr float clipStart = 2;
constexpr int phaseCount = 24;
}  // namespace

// Value of a channel at a time: its first or last key outside the range, a blend of the two
// neighbours inside it. It reads values unchecked and counts on readChannels having dropped
// channels that are empty or too short.
float4 sampleChannel(const RiderModel::Channel& channel, float time) {
  const bool turns = channel.path == RiderModel::rotation;
  const auto key = [&](std::size_t i) -> float4 {
    const float* v = &channel.values[i * (turns ? 4 : 3)];
    return {v[0], v[1], v[2], turns ? v[3] : 0};
  };
  const std::vector<float>& times = channel.times;
  if (times.size() < 2 || time <= times.front()) return key(0);
  if (time >= times.back()) return key(times.size() - 1);
  // The time is now strictly between the first and last key, so the first later key has one before
  // it. With keys at 2.0 and 2.5, the time 2.125 gives u = 0.25.
  const auto later =
      static_cast<std::size_t>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
  const float u = (time - times[later - 1]) / std::max(1e-6f, times[later] - times[later - 1]);
  return turns ? slerp(key(later - 1), key(later), u) : mix(key(later - 1), key(later), u);
}

float4x4 RiderModel::localOf(std::int32_t node) const {
  const auto n = static_cast<std::size_t>(node);
  return composeTRS(translations[n], rotations[n], scales[n]);
}

void RiderModel::writePalette(const std::vector<float4x4>& nodes, const float4x4& world,
                              std::span<float4x4> out) const {
  // Slots whose joint names no valid node keep this matrix, so their vertices stay in the unposed
  // shape and still follow the rider.
  std::fill(out.begin(), out.end(), world);
  for (const Skin& skin : skins) {
    for (std::size_t j = 0; j < skin.joints.size(); ++j) {
      const auto node = static_cast<std::size_t>(skin.joints[j]);  // a negative one becomes too large
      if (node >= nodes.size()) continue;
      // Read from the right: the inverse bind brings a vertex into the joint's space, the node's
      // matrix into the posed model, and world into the scene.
      out[static_cast<std::size_t>(skin.paletteBase) + j] =
          multiply(world, multiply(nodes[node], skin.inverseBind[j]));
    }
  }
}

void RiderModel::poseClip(float time) {
  const float cycle = time - std::floor(time);
  // 0 up to cycle 0.94, 0.5 at 0.97 and close to 1 at the end, so the pose glides back to the
  // first one and the loop shows no jump.
  const float closing = std::max(0.0f, (cycle - 0.94f) / 0.06f);  // the end runs into the start
  for (const Channel& channel : channels) {
    float4 value = sampleChannel(channel, channel.held ? clipStart : clipStart + cycle);
    const auto node = static_cast<std::size_t>(channel.node);
    if (closing > 0 && !channel.held) {
      const float4 start = sampleChannel(channel, clipStart);
      value = channel.path == rotation ? slerp(value, start, closing) : mix(value, start, closing);
    }
    if (channel.path == rotation) {
      rotations[node] = quatNormalize(value);
    } else {
      (channel.path == translation ? translations : scales)[node] = {value.x, value.y, value.z};
    }
  }
  // In this order a parent comes before its children, so its global matrix is already that of the
  // new pose.
  for (const std::int32_t node : order) {
    const auto n = static_cast<std::size_t>(node);
    const float4x4 local = localOf(node);
    globals[n] = parent[n] < 0 ? local : multiply(globals[static_cast<std::size_t>(parent[n])], local);
  }
}

// Leaves normalise out, because normaliseModel measures the model with this palette in order to
// work normalise out.
std::vector<float4x4> RiderModel::clipPalette(float time) {
  std::vector<float4x4> palette(static_cast<std::size_t>(paletteSize));
  poseClip(time);
  writePalette(globals, {}, palette);
  return palette;
}

void RiderModel::clipPaletteInWorld(float time, const float4x4& world, std::span<float4x4> out) {
  poseClip(time);
  writePalette(globals, multiply(world, normalise), out);
}

void RiderModel::placePhase(const std::vector<float4x4>& phases, int phase, const float4x4& world,
                            std::span<float4x4> out) const {
  const float4x4 placed = multiply(world, normalise);
  const float4x4* from = &phases[static_cast<std::size_t>(phase) * static_cast<std::size_t>(paletteSize)];
  // Reads as many stored matrices as "out" has places, which is why the callers cut "out" to the
  // palette size. The stored phases contain neither world nor normalise, so both are applied here.
  for (float4x4& joint : out) joint = multiply(placed, *from++);
}

void RiderModel::remoteClipPalette(float time, std::int32_t lod, const float4x4& world,
                                   std::span<float4x4> out) {
  if (lod <= 0) return clipPaletteInWorld(time, world, out);
  const auto size = static_cast<std::size_t>(paletteSize);
  // The first call at a lod above 0 pays for 24 poses; later calls reuse them.
  if (clipPhases_.empty()) {
    clipPhases_.resize(phaseCount * size);
    for (std::size_t i = 0; i < phaseCount; ++i) {
      poseClip(static_cast<float>(i) / phaseCount);
      writePalette(globals, {}, std::span(clipPhases_).subspan(i * size, size));
    }
  }
  const float cycle = time - std::floor(time);
  // Lod 1 picks one of 24 phases, higher ones each third of them: cycle 0.3 gives phase 7 at lod 1
  // and 3 * 2 = 6 at lod 2. The remainder matters when cycle rounds up to exactly 1, as it can for
  // a tiny negative time.
  const int phase = lod == 1 ? static_cast<int>(24 * cycle) % 24 : 3 * (static_cast<int>(8 * cycle) % 8);
  placePhase(clipPhases_, phase, world, out.first(size));
}

void RiderModel::posePalette(const RiderFrame& frame, const float4x4& world, std::span<float4x4> out) {
  if (!rigState) {
    std::fill(out.begin(), out.end(), float4x4{});
    return;
  }
  writePalette(pose(frame), multiply(world, normalise), out);
}

void RiderModel::remotePosePalette(float crankAngle, const Posture& posture, std::int32_t lod,
                                   const float4x4& world, std::span<float4x4> out) {
  if (!rigState) {
    std::fill(out.begin(), out.end(), float4x4{});
    return;
  }
  constexpr float turn = 6.28318531f;
  const auto size = static_cast<std::size_t>(paletteSize);
  // Standing goes before the position of the hands. The number picks both the cache and the row of
  // seenPostures, so the two must keep the same order.
  const std::size_t seen = posture.standing > 0.5f ? 3
                           : posture.drops > 0.5f  ? 2
                           : posture.drops < -0.5f ? 1
                                                   : 0;
  std::vector<float4x4>& phases = rigPhases_[seen];
  if (phases.empty()) {
    constexpr Posture seenPostures[] = {
        {}, {.bend = -0.12f, .drops = -1}, {.bend = 0.15f, .drops = 1}, {.bend = -0.04f, .standing = 1}};
    phases.resize(phaseCount * size);
    for (std::size_t i = 0; i < phaseCount; ++i) {
      RiderFrame frame;
      frame.crankAngle = rigMap.phase0 + turn * static_cast<float>(i) / phaseCount;
      // The wheels are stored with the phase, so on a remote rider they follow the crank and not
      // the speed.
      frame.rearWheelAngle = frame.frontWheelAngle = 0.7f * static_cast<float>(i);
      frame.feetOnPedals = frame.handsOnBars = true;
      frame.posture = seenPostures[seen];
      writePalette(pose(frame), {}, std::span(phases).subspan(i * size, size));
    }
  }
  const float turns = (crankAngle - rigMap.phase0) / turn, cycle = turns - std::floor(turns);
  const auto nearest = [&](int steps) {
    // Takes the nearest phase, and the remainder closes the circle: cycle 0.99 of 24 steps rounds
    // to 24 and becomes phase 0.
    return static_cast<int>(std::lround(static_cast<float>(steps) * cycle)) % steps;
  };
  placePhase(phases, lod >= 2 ? 3 * nearest(8) : nearest(24), world, out.first(size));
}

}  // namespace pv
