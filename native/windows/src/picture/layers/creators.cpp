/*
 * Adds the cards and models that creators placed to the world's own lists of rows, so that they
 * are drawn like the stage's rows. Each call cuts the lists back to the stage's part and appends
 * the new batches behind it. Uploaded models are kept in the world between calls and shared by the
 * rows that use them, while instance buffers are made anew.
 */
#include "picture/layers/creators.h"

#include "picture/models.h"

namespace pvw {

namespace {

using platform::gpu::BufferUse;

// What cards and models have in common. False: there is nothing to draw.
template <typename Batch>
bool fillRow(RenderLog& log, InstanceRow& row, const Batch& batch, BufferUse use, const char* name) {
  // The stride is that of pv::CardInstance for cards and models alike; only the use of the buffer
  // differs.
  row.instances =
      makeBuffer(log, batch.instances.data(), batch.instances.size() * sizeof(pv::CardInstance), use, name);
  row.count = static_cast<std::uint32_t>(batch.instances.size());
  row.draw = batch.draw;
  row.segment = batch.segment;
  row.castsShadows = batch.castsShadows;
  return row.instances != nullptr;
}

// A world, and where its textures are kept.
struct Target {
  RenderLog& log;
  TextureStore& textures;
  GpuWorld& world;
};

void addCards(const Target& to, const pv::CreatorCardBatch& batch, pv::Files& files) {
  if (batch.instances.empty()) return;
  CardRow row;
  row.texture = to.textures.byPath(*to.world.stage, files, batch.texture, TextureStore::Content::colour,
                                   TextureStore::Need::optional);
  if (!row.texture || !fillRow(to.log, row, batch, BufferUse::shader, "creator card instances")) return;
  row.segmented = batch.segmented;
  to.world.cards.push_back(std::move(row));
}

void addModels(const Target& to, const pv::CreatorModelBatch& batch) {
  if (!batch.model || !batch.model->glb || batch.instances.empty()) return;
  // A reference into the map: a model seen for the first time gets a null entry, which the upload
  // below fills. Later batches and later calls with the same model find it there and upload
  // nothing.
  PrimitiveList& primitives = to.world.creators.models[batch.model];
  if (!primitives) {
    primitives = uploadModel(to.log, to.textures, *batch.model->glb, batch.model->meshes, "creator");
  }
  ModelRow row;
  // A model that gave no primitives keeps its empty list in the map, so it is not tried again.
  if (primitives->empty() || !fillRow(to.log, row, batch, BufferUse::vertices, "creator instances")) return;
  row.primitives = primitives;
  row.segmented = true;
  to.world.models.push_back(std::move(row));
}

}  // namespace

void applyCreatorBatches(Renderer& renderer, const pv::CreatorBatches& batches, pv::Files& files) {
  applyCreatorBatches(renderer.log, renderer.textures, renderer.world, batches, files);
}

void applyCreatorBatches(RenderLog& log, TextureStore& textures, GpuWorld& world,
                         const pv::CreatorBatches& batches, pv::Files& files) {
  const Target to = {log, textures, world};
  CreatorObjects& creators = world.creators;
  // Noted at the first call only, while the lists hold nothing but the stage's rows. With 10 cards
  // of the stage and 3 of creators, the next call cuts 13 back to 10 before it adds its own.
  if (!creators.firstRows) creators.firstRows = {world.cards.size(), world.models.size()};
  world.cards.resize(creators.firstRows->cards);
  world.models.resize(creators.firstRows->models);
  for (const pv::CreatorCardBatch& batch : batches.cards) addCards(to, batch, files);
  for (const pv::CreatorModelBatch& batch : batches.models) addModels(to, batch);
  creators.objectCount = batches.objectCount;
  creators.drawnCount = batches.drawnCount;
}

}  // namespace pvw
