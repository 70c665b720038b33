#pragma once
#include <memory>
#include <optional>
#include <string>

#include "picture/renderer.h"
#include "toolbox/options.h"

namespace pvw {

class Company;
struct App;

// What every new renderer is given: the ride's, the next stage's and the rider preview's.
struct RendererSetup {
  int msaa = 0;           // samples a pixel; 0: what the device can afford
  bool still = false;     // for pictures that are kept: they may take their time
  std::string shaderDir;  // empty: the built-in texts, whose byte code is kept in the cache
  std::string shaderCacheDir;
  std::string textureCacheDir;
  bool compressTextures = true;
  bool compressForSoftware = false;
  std::uint32_t shadowMapSize = 2048;  // of the sun's
  PassTimer* passTimer = nullptr;
  std::shared_ptr<Wardrobe> wardrobe = {};  // null: one of its own
};
RendererSetup rendererSetup(const Options& options, PassTimer* passTimer);

PictureSwitches pictureSwitches(const Options& options);
DrawnCompany drawnCompany(const Company& company);

// None: textures are not block-compressed.
std::optional<std::string> compressedTextureDir(const Device& device, const RendererSetup& setup);

// Null after an "error: " line for each reason.
std::unique_ptr<Renderer> makeRenderer(Device& device, const RendererSetup& setup);

// The renderer of the ride. False when the program cannot go on.
[[nodiscard]] bool createRenderer(App& app);
// For the pages, which draw no world: after a ride nothing of it is left on the card.
void restRenderer(App& app);
// The one of a world that was made ready on another thread. False: the errors say why.
[[nodiscard]] bool useRenderer(App& app, std::unique_ptr<Renderer> ready);

}  // namespace pvw
