#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "picture/gpu_world.h"
#include "platform/gpu.h"
#include "pv/apparel/garment_map.h"
#include "pv/apparel/kit_design.h"
#include "pv/base/image.h"
#include "pv/rider/look.h"
#include "toolbox/jobs.h"

namespace pvw {

// A kit that is to be painted.
struct KitOrder {
  pv::apparel::KitDesign design;
  std::int32_t skin = -1;  // as in a look: shows where a garment is left out
  int atlasSize = 1024;    // texels a side; 512 does for riders who are farther off
  // Also what the cloth's atlas doesn't hold: helmet, shoes, bicycle. The own rider's come from the look.
  bool wholeModel = false;
};

// A painted kit. Never changes; stays as long as somebody holds it.
struct KitTextures {
  platform::gpu::Texture cloth;  // on the garments' atlas; null: the rider's model has none
  std::map<std::int32_t, platform::gpu::Texture> recoloured;  // by the picture's number in the model
  std::string warning;                                        // what the kit had to do without
};
using KitPtr = std::shared_ptr<const KitTextures>;

// How a rider looks in a kit: what is not cloth takes the design's colours, the cloth too where it has no
// atlas.
pv::RenderLook dressedLook(const pv::RenderLook& look, const pv::apparel::KitDesign& design, bool hasAtlas);

// A picture of the model in the colours of a look. Whoever chose none for them has black shorts, a white helmet and
// white shoes. Nothing when it can't be read.
std::optional<pv::RgbaImage> colouredPicture(const pv::GLB& model, const pv::GLB::Material& material,
                                             const pv::RenderLook& look);

bool isCloth(const pv::RiderModel::Mesh& mesh);  // the part of a model that a kit is painted on

// Turns kit designs into textures, away from the thread that draws. Renderers may share one, and then each
// kit is painted once for all of them. Any thread.
class Wardrobe {
 public:
  Wardrobe();
  ~Wardrobe();  // waits for the kit that is being painted

  void askToStop() { painter_.askToStop(); }
  bool joinUntil(double nowSeconds) { return painter_.joinUntil(nowSeconds); }

  // Takes the measures of a rider's model: the garment map beside it. Does nothing for the same folder again.
  // Answers why there is no map; designs are then worn as plain colours.
  std::string open(const platform::gpu::Device& gpu, const pv::RiderModel& model, const std::string& folder);

  // Null while the kit is being painted: ask again in the next frame. The order's first call starts it.
  KitPtr find(const KitOrder& order);
  // Paints it on this thread unless it is there: for loading pages and captures.
  KitPtr paint(const KitOrder& order);

  // The cloth part of a level of the model on the atlas, for parts whose texture is KitTextures::cloth.
  // Without buffers when the model has no such level or another shape.
  SkinnedPart clothPart(const std::vector<pv::RiderModel::Mesh>& meshes, std::size_t level) const;

 private:
  struct Measures;  // what the model's folder holds; never changes
  std::shared_ptr<const Measures> measures() const;
  KitPtr keep(const std::string& key, KitPtr kit);

  mutable std::mutex mutex_;
  std::shared_ptr<const Measures> measures_;
  struct Kept {
    KitPtr kit;  // null: on its way
    std::uint64_t number = 0;
  };
  std::map<std::string, Kept> kits_;
  std::uint64_t lastNumber_ = 0;
  std::string lastError_;
  JobQueue painter_{JobQueue::AtStop::drop};
};

}  // namespace pvw
