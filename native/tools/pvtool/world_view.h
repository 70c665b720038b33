#pragma once
#include <memory>
#include <string>

#include "picture/renderer.h"
#include "program/renderer_setup.h"
#include "ride/company.h"

// A world on the GPU, drawn without a window. Prints what went wrong.
class WorldView {
 public:
  enum class Scenery { all, none };  // none: the road alone, which is drawn in a tenth of the time
  // rider: its model's file, or "".
  bool open(const std::string& worldFolder, int width, int height, const std::string& rider, Scenery scenery);
  void draw(pv::Ride& ride, double dt, int frames);
  // Brings so many riders along, two abreast; the first are so many metres ahead.
  void addOthers(int count, float ahead);
  bool save(const std::string& file);

  pvw::Renderer& renderer() { return *renderer_; }
  pvw::PictureSwitches switches = pvw::pictureSwitches({});
  const pv::SceneData& stage() const { return *renderer_->world.stage; }

 private:
  pvw::Device device_;
  std::unique_ptr<pvw::Renderer> renderer_;
  platform::gpu::Commands commands_;
  pvw::Company company_;  // nobody, at first
};
