#include "riders/rider_gpu.h"

#include "pv/base/file.h"
#include "renderer/models.h"

namespace pvw {
namespace {

SkinnedPart uploadPart(const UploadTarget& target, const pv::GLB& glb, const pv::RiderModel::Mesh& mesh) {
  SkinnedPart part;
  static_cast<GpuPrimitive&>(part) =
      uploadPrimitive(target.log, target.textures, glb,
                      {std::as_bytes(std::span(mesh.vertices)), mesh.indices, mesh.material, "rider"});
  part.firstJoint = static_cast<std::uint32_t>(mesh.paletteBase);
  return part;
}

bool uploadParts(const UploadTarget& target, RiderGpu& rider) {
  GpuWorld& world = target.world;
  const auto joints = static_cast<std::size_t>(rider.model->paletteSize);
  const std::vector<pv::float4x4> rest(joints);
  const platform::gpu::BufferDesc desc = {.name = "joint palette",
                                          .use = platform::gpu::BufferUse::shader,
                                          .contents = std::as_bytes(std::span(rest)),
                                          .dynamic = true};
  if (!target.log.check(target.log.gpu.makeBuffer(desc, world.riderJoints), desc.name)) return false;
  bool any = false;
  for (const pv::RiderModel::Mesh& mesh : rider.model->meshes) {
    world.rider.push_back(uploadPart(target, *rider.model->glb, mesh));
    any = any || world.rider.back().vertices;
  }
  rider.ownParts = world.rider;
  return any;
}

}  // namespace

void uploadRider(const UploadTarget& target, const std::string& path, RiderAnimation animation,
                 Wardrobe& wardrobe, RiderGpu& rider) {
  rider = {};
  target.world.rider.clear();
  target.world.riderJoints = nullptr;
  if (path.empty()) return;
  target.report("Preparing the rider…");
  rider.model = pv::loadRiderModel(path);
  if (!rider.model) {
    target.log.warnings.push_back("rider not loaded: " + path + " (the ride is first person)");
    return;
  }
  rider.folder = pv::parentFolder(path);
  if (rider.folder.empty()) rider.folder = ".";
  if (animation != RiderAnimation::clip &&
      !pv::loadRigMap(*rider.model, pv::joinPath(rider.folder, "rider-rig.json"))) {
    target.log.warnings.push_back("rider rig refused: " + rider.model->rigError +
                                  " (the original pedalling clip plays)");
  }
  if (uploadParts(target, rider)) {
    const std::string error = wardrobe.open(target.log.gpu, *rider.model, rider.folder);
    rider.clothPart = wardrobe.clothPart(rider.model->meshes, 0);
    if (!error.empty()) {
      target.log.warnings.push_back("kit designs: the garment map did not load (" + error +
                                    "); the kit's colours on the photographed cloth");
    } else if (!rider.clothPart.vertices) {
      target.log.warnings.push_back("kit designs: the garment map does not fit this rider model");
    }
    return;
  }
  rider = {};
  target.world.rider.clear();
}

}  // namespace pvw
