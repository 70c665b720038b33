#pragma once
#include <map>
#include <memory>
#include <string>

#include "picture/riders/wardrobe.h"
#include "picture/world_upload.h"
#include "pv/rider/look.h"
#include "pv/rider/model.h"

namespace pvw {

// The rider's model beside its parts on the GPU, which are GpuWorld::rider in the order of the model's
// meshes, with the hair after them. A part that could not be uploaded keeps its place.
struct RiderGpu {
  std::unique_ptr<pv::RiderModel> model;
  std::vector<SkinnedPart> ownParts;  // before a look or a kit changed them
  SkinnedPart clothPart;              // the cloth on the garments' atlas; without buffers there is none
  struct Recoloured {
    std::string key;  // of the look's colours
    platform::gpu::Texture texture;
  };
  std::map<std::int32_t, Recoloured> recoloured;  // by the picture's number in the model
  std::string folder;                             // of the model and all that belongs to it
};

// Loads the model and puts it into the world; without one the ride is first person. Log warnings say what is
// missing.
void uploadRider(const UploadTarget& target, const std::string& path, Wardrobe& wardrobe, RiderGpu& rider);

// A hair style on the model's head, without a colour. Nothing for one that the model has itself, and after a
// failure that the log names.
std::optional<SkinnedPart> makeHair(RenderLog& log, TextureStore& textures, const RiderGpu& rider,
                                    std::int32_t style);

// Colours the parts and sets the hair as the look says. A picture is only coloured again when its colours
// have changed. cloth: a kit on the garments' atlas; null: none.
void refreshRiderMaterials(RenderLog& log, TextureStore& textures, RiderGpu& rider,
                           const pv::RenderLook& look, const platform::gpu::Texture& cloth, GpuWorld& world);

}  // namespace pvw
