#pragma once
#include <cstdint>
#include <map>
#include <string_view>

#include "picture/drawn_ride.h"
#include "picture/fixed_objects.h"
#include "picture/gpu_world.h"
#include "picture/pass_timer.h"
#include "picture/pipelines.h"
#include "picture/targets.h"
#include "pv/ride/look_ahead.h"
#include "pv/stage/stage_link.h"
#include "pv/stage/uniforms.h"

namespace pv::sky {
class Driver;
}

namespace pvw {

struct Neighbour;

struct PassStats {
  int draws = 0;
  std::int64_t triangles = 0;
  std::int64_t instances = 0;
};
using DrawStats = std::map<std::string_view, PassStats>;  // by pass: "sky", "road"

// What the passes of one frame share: where they record, the constants, and who looks from where. Lives as
// long as the frame.
class FrameContext {
 public:
  FrameContext(platform::gpu::Commands& into, const Pipelines* made, const FixedObjects& objects,
               const Targets& targetsOfFrame, pv::FrameUniforms& block, DrawStats& counters,
               const PictureSwitches& switchesOfFrame)
      : commands(into),
        pipelines(made),
        fixed(objects),
        targets(targetsOfFrame),
        constants(block),
        stats(counters),
        switches(switchesOfFrame) {}

  platform::gpu::Commands& commands;
  const Pipelines* pipelines;  // of the world that is being drawn
  const FixedObjects& fixed;
  const Targets& targets;
  pv::FrameUniforms& constants;
  DrawStats& stats;
  const PictureSwitches& switches;
  PassTimer* timer = nullptr;

  bool pinned = false;                   // a fixed camera for pictures: everything is near
  bool cullReady = false;                // the camera is final; never set while shadow maps are drawn
  pv::float3 riderPoint, roadDirection;  // relative to the origin
  const pv::LookAhead* lookAhead = nullptr;
  bool linked = false;  // the next stage is drawn too: where both cover the land it is cut
  bool startGateShown = false;
  bool plain = false;      // without a graphics card: fewer triangles where nobody sees it
  float roadPosition = 0;  // of the rider, in metres

  const GpuWorld* ridden = nullptr;
  const Neighbour* neighbour = nullptr;  // the stage beside it, near their joint
  bool beside = false;                   // its items are being drawn: see NeighbourLook
  const pv::sky::Driver* sky = nullptr;  // in charge of the light
  // The first frame is drawn with the pipelines of a joint, so that no later one waits for them.
  bool first = false;
  bool warming = false;                           // a picture that nobody sees, of all that there is
  bool below() const { return beside || first; }  // where roads overlap the ridden one is on top

  void beginPass(const char* name);                          // draws count for this pass from now on
  void countFor(const char* name) { pass_ = &stats[name]; }  // the same within a pass that is timed as one

  void uploadFrame() { uploadFrame(constants); }
  void uploadFrame(const pv::FrameUniforms& block);
  void uploadDraw(const pv::DrawUniforms& block);

  pv::float3 sunDirection() const;  // of length 1
  // The start house stands only while it is used; the finish gate appears when the rider comes near, and stays when he
  // has passed it.
  bool showsGate(const LandMesh& gate, const pv::SceneData& stage) const;
  // A fixed camera looks at places where no rider is: everything is near then.
  bool showsCards(const CardRow& row) const;
  bool showsModels(const ModelRow& row) const;
  bool castsCards(const CardRow& row) const;
  bool castsModels(const ModelRow& row) const;
  // Land and road: all of the ridden stage, and of the one beside it what the joint keeps.
  bool keeps(std::vector<bool> pv::stage::KeepSets::*set, const Mesh& mesh) const;
  // Whether it may throw a shadow into the sun's map.
  bool shadesMap(const Bounds& bounds) const { return inView(bounds, constants.shadowVP, constants.origin); }
  bool inFrustum(const Bounds& bounds) const {
    return !cullReady || warming || inView(bounds, constants.viewProj, constants.origin);
  }
  float awayFrom(const Bounds& bounds) const;  // metres
  void drawMesh(const Mesh& mesh);             // with the bound pipeline, unless the camera cannot see it
  // Without vertices: the shader makes them itself, for a square six.
  void drawTriangles(std::uint32_t vertices);
  void drawSquares(std::uint32_t number, std::uint32_t first = 0);
  void drawCards(const InstanceRow& row);
  // Those instances of a row that the camera sees, as far as they follow on each other. Until the next call.
  const std::vector<InstanceCell>& seenOf(const InstanceRow& row);
  void drawPrimitive(const GpuPrimitive& primitive, std::uint32_t instances, std::uint32_t firstInstance = 0);
  // The texture of an item, or the blank one, for the pixel stage.
  void setTexture(std::uint32_t slot, const platform::gpu::Texture& texture);

 private:
  void count(std::int64_t triangles, std::int64_t instances);
  bool tooSmall(const Bounds& bounds, float heightM) const;
  bool besideNear(const InstanceRow& row, int segmentsAhead) const;
  PassStats* pass_ = nullptr;
  std::vector<InstanceCell> seen_;
};

}  // namespace pvw
