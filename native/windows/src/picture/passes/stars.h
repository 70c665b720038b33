#pragma once
#include "picture/frame.h"
#include "picture/textures.h"
#include "pv/sky/driver.h"

namespace pvw {

// What the sky of a real place needs besides its colours. Each renderer has its own; whatever is missing is
// left out after a warning.
class Stars {
 public:
  void createPipeline(ShaderLibrary& library, RenderLog& log);
  // Reads the files beside the program, once.
  void load(RenderLog& log, TextureStore& textures);
  void tell(pv::sky::Driver& driver) const;  // what there is: it outlives renderers, so each tells it anew
  // Reads the star catalogue (t2 of the vertex stage). Adds to the picture, without depth, before any land.
  void draw(FrameContext& frame, int count) const;

  platform::gpu::Texture milkyWay;

 private:
  platform::gpu::Pipeline pipeline_;
  platform::gpu::Buffer catalogue_;
  std::vector<float> magnitudes_;
  bool loaded_ = false;
};

}  // namespace pvw
