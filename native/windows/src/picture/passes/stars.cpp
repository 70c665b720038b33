#include "picture/passes/stars.h"

#include <utility>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/sky/stars.h"

namespace pvw {

using Stage = platform::ShaderStage;

void Stars::createPipeline(ShaderLibrary& library, RenderLog& log) {
  using namespace states;
  const std::size_t before = log.errors.size();
  const BlendState add = {.blend = Blend::additive};
  if (!makePipeline(library, log,
                    {"sky.hlsl", "star_v", "star_f", &layouts::none, rasterNone, depthRead, add},
                    pipeline_)) {
    log.makeOptional(before, "sky (the stars' shader)");
  }
}

void Stars::load(RenderLog& log, TextureStore& textures) {
  if (std::exchange(loaded_, true)) return;
  const std::string folder = pv::joinPath(platform::exeDir(), "assets/sky");
  pv::Bytes bytes;
  std::vector<pv::sky::Star> stars;
  if (!pv::readFile(pv::joinPath(folder, "stars.bin"), bytes) || !pv::sky::readStarCatalogue(bytes, stars) ||
      stars.empty()) {
    log.warnings.push_back("sky: assets/sky/stars.bin not read (no stars)");
  } else {
    const std::size_t before = log.errors.size();
    const platform::gpu::BufferDesc desc = {.name = "stars",
                                            .use = platform::gpu::BufferUse::shader,
                                            .contents = platform::gpu::bytesOf(stars),
                                            .format = platform::gpu::Format::r32Float};
    if (log.check(log.gpu.makeBuffer(desc, catalogue_), "the star catalogue")) {
      for (const pv::sky::Star& star : stars) magnitudes_.push_back(star.magnitude);
    }
    log.makeOptional(before, "sky");
  }
  if (pv::readFile(pv::joinPath(folder, "milkyway.jpg"), bytes)) {
    milkyWay = textures.fromImage("#sky/milkyway", bytes, TextureStore::Content::colour);
  }
  if (!milkyWay) log.warnings.push_back("sky: assets/sky/milkyway.jpg not read (no Milky Way)");
}

void Stars::tell(pv::sky::Driver& driver) const {
  if (driver.magnitudes.size() != magnitudes_.size()) driver.magnitudes = magnitudes_;
  driver.starsAvailable = catalogue_ != nullptr;
  driver.milkyWayAvailable = milkyWay != nullptr;
}

void Stars::draw(FrameContext& frame, int count) const {
  if (!pipeline_ || !catalogue_ || count <= 0) return;
  frame.commands.setPipeline(pipeline_);
  frame.commands.setBuffer(Stage::vertex, 2, catalogue_);
  frame.drawSquares(static_cast<std::uint32_t>(count));
  frame.commands.setBuffer(Stage::vertex, 2, nullptr);
}

}  // namespace pvw
