#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "pv/base/glb.h"
#include "pv/rider/motion.h"
#include "pv/rider/placement.h"
#include "pv/rider/rig.h"

namespace pv {

// The rider on the bicycle: one skinned model with its levels of detail, its pedalling clip and, when its rig
// map fits, the rig that moves it freely. Belongs to one renderer and its thread: every palette call below
// overwrites the same working pose, so write one rider's palette before the next is posed.
//
// A palette has paletteSize matrices, each taking a vertex from the pose in which the model was made to where
// its joint is now.
struct RiderModel {
  struct SkinnedVertex {  // as the GPU reads it
    float3 position;
    float gap1 = 0;
    float3 normal;
    float gap2 = 0;
    float2 uv;
    std::array<std::uint16_t, 4> joints = {};  // within the skin
    float4 weights = {1, 0, 0, 0};             // their sum is 1
  };
  static_assert(sizeof(SkinnedVertex) == 64);

  struct Mesh {
    std::vector<SkinnedVertex> vertices;
    std::vector<std::uint32_t> indices;
    GLB::Material material;
    std::int32_t paletteBase = 0;  // where the joints of its skin begin
  };

  // Something that sits on the head, with the file that holds its picture.
  struct Attachment : Mesh {
    std::shared_ptr<const GLB> glb;
  };

  enum Path : std::int32_t { translation, rotation, scale };
  struct Channel {
    std::int32_t node = 0;
    Path path = rotation;
    std::vector<float> times, values;
    bool held = false;  // stands as it does at the clip's start
  };

  struct Skin {
    std::vector<std::int32_t> joints;
    std::vector<float4x4> inverseBind;
    std::int32_t paletteBase = 0;
  };

  // --- the file ---
  std::shared_ptr<const GLB> glb;
  std::vector<Mesh> meshes;
  std::vector<std::vector<Mesh>> lods;  // lighter ones, level 1 first
  std::vector<std::int32_t> lodTriangles;
  std::int32_t triangles = 0;
  std::int32_t paletteSize = 1;
  std::int32_t headJoint = -1;  // carries the helmet
  std::int32_t headPaletteBase = 0;
  std::vector<std::int32_t> parent;  // of each node; -1: a root
  std::vector<std::int32_t> order;   // parents first
  std::vector<Channel> channels;
  std::vector<Skin> skins;
  float4x4 normalise;  // from the nodes' space to model space: along +x, 1.85 m long, standing on y = 0

  // --- the rig ---
  bool rigReady = false;
  std::string rigError, rigReport;
  RigMap rigMap;
  std::unique_ptr<RigState> rigState;

  // --- the working pose ---
  std::vector<float3> translations, scales;
  std::vector<float4> rotations;
  std::vector<float4x4> globals;

  float4x4 localOf(std::int32_t node) const;
  BikeGeometry bikeGeometry() const;

  // A file with the same nodes and skins as the next lighter level.
  [[nodiscard]] bool addLod(const std::string& path);
  // A hair style; null when the file or the helmet's joint is missing.
  std::unique_ptr<Attachment> makeHeadAttachment(const std::string& path) const;

  // The clip's own pose; time counts revolutions.
  std::vector<float4x4> clipPalette(float time);  // in nodes' space
  // In the world, whose matrix places model space.
  void clipPaletteInWorld(float time, const float4x4& world, std::span<float4x4> out);
  void remoteClipPalette(float time, std::int32_t lod, const float4x4& world, std::span<float4x4> out);

  // The rig's pose: where every node is, in nodes' space. Needs rigState.
  const std::vector<float4x4>& pose(const RiderFrame& frame);
  void posePalette(const RiderFrame& frame, const float4x4& world, std::span<float4x4> out);
  // For the many riders farther off: the nearest of some poses that are made once, 24 for a turn.
  void remotePosePalette(float crankAngle, const Posture& posture, std::int32_t lod, const float4x4& world,
                         std::span<float4x4> out);

 private:
  void poseClip(float time);
  void writePalette(const std::vector<float4x4>& nodes, const float4x4& world, std::span<float4x4> out) const;
  void placePhase(const std::vector<float4x4>& phases, int phase, const float4x4& world,
                  std::span<float4x4> out) const;
  void takePosture(std::int32_t node, const RiderFrame& frame);
  void poseLeg(int side, const RiderFrame& frame, float strokeTime, float closing);
  void poseArm(int side, const float4& steering, float drops);

  // 24 palettes, made on first use; those of the rig for each posture that is seen from afar.
  std::vector<float4x4> clipPhases_;
  std::array<std::vector<float4x4>, 4> rigPhases_;
};

// Null when the file is no model or holds nothing that follows joints.
std::unique_ptr<RiderModel> loadRiderModel(const std::string& path);

// The value of a clip's channel at a time; three or four of the four numbers count.
float4 sampleChannel(const RiderModel::Channel& channel, float time);

}  // namespace pv
