#include "renderer/layers/creators.h"

#include "renderer/models.h"

namespace pvw {

namespace {

// What cards and models have in common. False: there is nothing to draw.
template <typename Batch>
bool fillRow(RenderLog& log, InstanceRow& row, const Batch& batch, const char* name) {
  row.instances = makeBuffer(log, batch.instances.data(), batch.instances.size() * sizeof(pv::CardInstance),
                             platform::gpu::BufferUse::vertices, name);
  row.count = static_cast<std::uint32_t>(batch.instances.size());
  row.draw = batch.draw;
  row.segment = batch.segment;
  row.castsShadows = batch.castsShadows;
  return row.instances != nullptr;
}

void addCards(Renderer& renderer, const pv::CreatorCardBatch& batch, pv::Files& files) {
  if (batch.instances.empty()) return;
  CardRow row;
  row.texture = renderer.textures.byPath(*renderer.world.stage, files, batch.texture,
                                         TextureStore::Content::colour, TextureStore::Need::optional);
  if (!row.texture || !fillRow(renderer.log, row, batch, "creator card instances")) return;
  row.segmented = batch.segmented;
  renderer.world.cards.push_back(std::move(row));
}

void addModels(Renderer& renderer, const pv::CreatorModelBatch& batch) {
  if (!batch.model || !batch.model->glb || batch.instances.empty()) return;
  PrimitiveList& primitives = renderer.world.creators.models[batch.model];
  if (!primitives) {
    primitives =
        uploadModel(renderer.log, renderer.textures, *batch.model->glb, batch.model->meshes, "creator");
  }
  ModelRow row;
  if (primitives->empty() || !fillRow(renderer.log, row, batch, "creator instances")) return;
  row.primitives = primitives;
  row.segmented = true;
  renderer.world.models.push_back(std::move(row));
}

}  // namespace

void applyCreatorBatches(Renderer& renderer, const pv::CreatorBatches& batches, pv::Files& files) {
  GpuWorld& world = renderer.world;
  CreatorObjects& creators = world.creators;
  if (!creators.firstRows) creators.firstRows = {world.cards.size(), world.models.size()};
  world.cards.resize(creators.firstRows->cards);
  world.models.resize(creators.firstRows->models);
  for (const pv::CreatorCardBatch& batch : batches.cards) addCards(renderer, batch, files);
  for (const pv::CreatorModelBatch& batch : batches.models) addModels(renderer, batch);
  creators.objectCount = batches.objectCount;
  creators.drawnCount = batches.drawnCount;
}

}  // namespace pvw
