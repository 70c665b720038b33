#include "program/stage_copy.h"

#include <cmath>
#include <optional>
#include <string>

#include "picture/layers/creators.h"
#include "picture/layers/sward.h"
#include "picture/renderer.h"
#include "picture/world_upload.h"
#include "program/app.h"
#include "program/free_later.h"

namespace pvw {
namespace {

// What a copy takes from the ride's renderer, which may be gone before it is made.
struct Card {
  platform::gpu::Device gpu;
  Pipelines pipelines;
  std::shared_ptr<PipelineKinds> kinds;
  std::optional<std::string> compressedTextureDir;
  int shadowMapSize = 0;
};

bool upload(NextStage& next, const Card& card, Store& store) {
  StageGpu& gpu = next.copy->gpu;
  gpu.log.gpu = card.gpu;
  gpu.textures.compressInto(card.compressedTextureDir);
  const UploadTarget target = {gpu.log,          gpu.textures,       gpu.world, card.pipelines,
                               card.kinds.get(), card.shadowMapSize, {}};
  if (uploadStage(target, next.stage, store)) {
    // On this stage's own ground, whose beginning the joint may have changed.
    if (next.place) applyCreatorBatches(gpu.log, gpu.textures, gpu.world, next.place(*next.stage), store);
    return true;
  }
  next.error = gpu.log.errors.empty() ? "the graphics card took no stage" : gpu.log.errors.front();
  return false;
}

void join(NextStage& next) {
  StageCopy& copy = *next.copy;
  copy.joint = makeJointGpu(copy.gpu.log, *next.link);
  if (copy.joint) {
    const pv::stage::ChangedLists& changed = next.link->changedEarlier;
    copy.refresh = makeRefresh(copy.gpu.log, *next.ridden, changed);
    if (!copy.gpu.world.sward.fields.empty() && !changed.ribbon.empty())
      copy.refresh.sward = cutSward(copy.gpu.log, *next.ridden);
    return;
  }
  next.link.reset();
  next.refusal = "the joint mask could not be created";
}

}  // namespace

std::function<bool(NextStage&, Store&)> stageCopier(const Renderer& renderer) {
  if (!renderer.log.gpu) return {};
  return [card = Card{renderer.log.gpu, renderer.pipelines, renderer.kinds, renderer.compressedTextureDir,
                      static_cast<int>(renderer.shadowMapSize)}](NextStage& next, Store& store) {
    next.copy = std::make_shared<StageCopy>();
    if (!upload(next, card, store)) return false;
    if (next.link) join(next);
    describeCopy(*next.copy, next.copyReport);
    return true;
  };
}

void showStages(App& app, StageCopy* entered) {
  Renderer& renderer = *app.renderer;
  const StageBeside* beside = app.stages.beside.get();
  StageCopy* copy = beside ? beside->copy.get() : entered;
  renderer.unlink();
  if (renderer.world.stage != app.stage) {
    if (!copy)
      renderer.world.stage = app.stage;
    else if (copy->gpu.world.stage == app.stage)
      renderer.exchangeStage(copy->gpu);
    else
      applyRefresh(renderer.world, copy->refresh, app.stage);
  }
  if (!beside || !copy) return;
  renderer.link(
      {.world = &copy->gpu.world, .gpu = copy->joint, .link = beside->link, .ahead = beside->ahead});
  if (!beside->rowsReleased) return;
  freeLater(app, std::make_shared<Renderer::Rows>(renderer.releaseNeighbourRows()));
}

void describeCopy(const StageCopy& copy, pv::Json& report) {
  const TextureStore& textures = copy.gpu.textures;
  report.set("texturesShared", textures.sharedCount());
  report.set("sharedTextureMB", std::round(static_cast<double>(textures.sharedBytes()) / (1 << 20)));
}

}  // namespace pvw
