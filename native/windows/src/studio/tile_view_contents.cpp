// What the view is given to draw: meshes, trees and their pictures.
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/tiles/land_noise.h"
#include "studio/tile_view.h"

namespace pvw {
namespace {

namespace gpu = platform::gpu;

// Its 40 bytes are read by treeLayout as position with scale, card and rise, so a change here
// needs the same change there. setModelTrees uses the same record but puts the tree's kind where
// frameW is.
struct CardInstance {
  float x, y, z, scale;  // a negative scale mirrors the picture
  float frameW, frameH, footU, tint;
  pv::float2 rise;
};

}  // namespace

// Answers null without a device or when the buffer can't be made. Callers have to test for it.
gpu::Buffer TileView::makeBuffer(gpu::BufferUse use, gpu::Bytes bytes) {
  gpu::Buffer buffer;
  if (!device_ || device_.makeBuffer({"tile", use, bytes}, buffer) != 0) return nullptr;
  return buffer;
}

TileView::Mesh TileView::upload(const pv::tile::MeshData& data) {
  if (data.positions.empty() || data.indices.empty()) return {};
  Mesh mesh;
  mesh.positions = makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(data.positions));
  mesh.normals = makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(data.normals));
  mesh.colours = makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(data.colours));
  // With 65535 vertices the highest index is 65534 and fits 16 bits. Larger meshes keep their
  // 32-bit indices.
  if (data.vertexCount() > 65535) {
    mesh.indices = makeBuffer(gpu::BufferUse::indices32, gpu::bytesOf(data.indices));
  } else {
    const std::vector<std::uint16_t> narrow(data.indices.begin(), data.indices.end());
    mesh.indices = makeBuffer(gpu::BufferUse::indices16, gpu::bytesOf(narrow));
  }
  const bool whole = mesh.positions && mesh.normals && mesh.colours && mesh.indices;
  // All or nothing: if one buffer is missing the count stays 0, and drawMesh passes over the mesh
  // instead of binding a null stream.
  mesh.indexCount = whole ? static_cast<std::uint32_t>(data.indices.size()) : 0;
  return mesh;
}

void TileView::setLandChunk(int index, const pv::tile::MeshData& mesh) {
  if (index < 0) return;
  const auto at = static_cast<std::size_t>(index);
  // Chunks may come in any order. Setting index 5 first makes places 0 to 4 as empty meshes, which
  // are not drawn.
  if (at >= chunks_.size()) chunks_.resize(at + 1);
  chunks_[at] = upload(mesh);
}

void TileView::clearLand() {
  // Releases the buffers but keeps the places, so chunks set later fall into the same slots.
  for (Mesh& chunk : chunks_) chunk = {};
}

void TileView::setLight(const std::vector<std::uint8_t>& light) {
  const gpu::Pixels pixels[] = {{light.data()}};
  const gpu::TextureDesc desc = {.name = "land light",
                                 .width = pv::tile::lightSize,
                                 .height = pv::tile::lightSize,
                                 .levels = gpu::Levels::generated,
                                 .pixels = pixels};
  if (device_) static_cast<void>(device_.makeTexture(desc, light_));  // without it: no sun
}

void TileView::setOverlays(const std::vector<pv::tile::MeshData>& meshes) {
  overlays_.clear();
  for (const pv::tile::MeshData& mesh : meshes) overlays_.push_back(upload(mesh));
}

void TileView::setTrees(std::vector<pv::tile::PlacedTree> trees) {
  // The list is kept, because new card images make the instances again from it.
  placed_ = std::move(trees);
  rebuildTrees();
}

void TileView::setModelTrees(const std::vector<pv::tile::PlacedTree>& trees) {
  std::vector<CardInstance> all;
  for (const pv::tile::PlacedTree& tree : trees)
    all.push_back({tree.at.x, tree.at.y, tree.at.z, tree.scale, tree.kind, 0, 0, 0, {}});
  modelTrees_ = all.empty() ? nullptr : makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(all));
  // The count follows the buffer: if that failed it is 0, and draw leaves the crowns out.
  modelTreeCount_ = modelTrees_ ? static_cast<std::uint32_t>(all.size()) : 0;
}

int TileView::setCardImages(const pv::TreeCards& cards) {
  // The batches hold indices into pictures_, so they are out of date from here until rebuildTrees
  // has cleared them.
  pictures_.clear();
  kinds_ = addKinds(cards.cards, cards.rows);
  otherKinds_ = addKinds(cards.otherCards, cards.otherRows);
  rebuildTrees();
  return kinds_.single;
}

TileView::Kinds TileView::addKinds(const std::vector<pv::TreeCard>& cards,
                                   const std::vector<pv::TreeCard>& rows) {
  // The order counts: first is read before any picture is added, and the rows go in after the
  // single trees. With 3 single pictures and 2 rows the rows are at first + 3 and first + 4, and
  // the next call starts at 5.
  const int first = static_cast<int>(pictures_.size()), single = addPictures(cards);
  return {first, single, addPictures(rows)};
}

int TileView::addPictures(const std::vector<pv::TreeCard>& cards) {
  const std::size_t before = pictures_.size();
  for (const pv::TreeCard& card : cards) {
    const pv::RgbaImage& image = card.picture;
    const auto width = static_cast<std::uint32_t>(std::max(image.width, 0)),
               height = static_cast<std::uint32_t>(std::max(image.height, 0));
    // Needs four bytes for each pixel, multiplied as size_t so that a large picture can't overflow
    // 32 bits. What is left out takes no index, and the returned count covers only what was kept.
    if (!trees_ || width == 0 || height == 0 || image.pixels.size() < std::size_t{width} * height * 4)
      continue;
    const gpu::Pixels pixels[] = {{image.pixels.data()}};
    Picture picture = {nullptr, card.frameW, card.frameH, card.footU, card.fullTint, card.row};
    const gpu::TextureDesc desc = {.name = "tree",
                                   .width = width,
                                   .height = height,
                                   .format = gpu::Format::rgba8Srgb,
                                   .levels = gpu::Levels::generated,
                                   .pixels = pixels};
    if (device_.makeTexture(desc, picture.texture) == 0) pictures_.push_back(std::move(picture));
  }
  return static_cast<int>(pictures_.size() - before);
}

int TileView::singleTrees() const {
  return static_cast<int>(std::ranges::count(placed_, false, &pv::tile::PlacedTree::row));
}

void TileView::rebuildTrees() {
  cones_ = {};
  instances_ = nullptr;
  batches_.clear();
  cardsDrawn_ = conesDrawn_ = 0;
  // Cones stand in when there are no single tree pictures or the instance buffer could not be
  // made.
  if (!placed_.empty() && !makeCards()) makeCones();
}

bool TileView::makeCards() {
  if (kinds_.single == 0) return false;
  std::vector<std::vector<CardInstance>> byPicture(pictures_.size());
  // Puts one card beside a placed tree. aside lies flat on the ground, its y running along the
  // world's z.
  const auto stand = [&](const pv::tile::PlacedTree& tree, int kind, pv::float2 aside, float size) {
    const auto which = static_cast<std::size_t>(kind);
    const Picture& picture = pictures_[which];
    constexpr float ownLight = 0.62f;  // pictures with light of their own would glow
    const float tint = tree.tint * (picture.fullTint ? 1 : ownLight), scale = tree.scale * size;
    // Follows the slope, so that a card set aside stands on the land: 10 m along x with a rise.x
    // of 0.1 puts it 1 m higher.
    const float ground = aside.x * tree.rise.x + aside.y * tree.rise.y;
    // Two signs carry flags: a negative scale mirrors the picture, a negative tint marks a row.
    byPicture[which].push_back({tree.at.x + aside.x, tree.at.y + ground, tree.at.z + aside.y,
                                tree.mirrored ? -scale : scale, picture.frameW, picture.frameH, picture.footU,
                                picture.row ? -tint : tint, tree.rise});
  };
  const auto oneOf = [](float share, int count) {
    // A share of 1 would point past the end: with 4 pictures it gives 4, which is held at 3.
    return std::min(pv::toInt32(share * static_cast<float>(count)), count - 1);
  };
  for (const pv::tile::PlacedTree& tree : placed_) {
    const Kinds& kinds = tree.other && otherKinds_.single > 0 ? otherKinds_ : kinds_;
    if (tree.row) {
      // Without row pictures a row is left out; it is not replaced by single trees.
      if (kinds.rows > 0) stand(tree, kinds.first + kinds.single + oneOf(tree.kind, kinds.rows), {}, 1);
      continue;
    }
    // Like stands by like, and old woods beside young ones.
    const double x = tree.at.x, z = tree.at.z;
    // Noise of the place and not chance: neighbours get similar values, and a rebuild gives the
    // same wood again.
    const auto stands = static_cast<float>(pv::tile::valueNoise(x / 260, z / 260, 31, 2));
    // A size factor: noise of 0.5 gives 0.95 + 0.4 = 1.35.
    const float old = 0.95f + 0.8f * static_cast<float>(pv::tile::valueNoise(x / 110, z / 110, 32, 2));
    // One alone in each cell would be an orchard: others stand around it, each time another way round.
    constexpr struct {
      // Distance in metres, direction in radians, size factor and shift of kind. The first entry
      // stands on the placed spot itself.
      float away, turn, size, kind;
    } group[] = {{0, 0, 1.2f, 0}, {10, 0.3f, 0.8f, 0.12f}, {9, 2.2f, 0.55f, 0.25f}, {9, 4.3f, 1, 0.33f}};
    for (const auto& one : group) {
      // Wraps round into a share below 1. Noise of 0.5, a tree.kind of 0.5 and a shift of 0.25
      // give 1.5 + 0.2 + 0.25 = 1.95, so 0.95, which is the last of 4 pictures.
      const float kind = std::fmod(3 * stands + 0.4f * std::max(tree.kind, 0.0f) + one.kind, 1.0f);
      const float turn = one.turn + 40 * tree.kind;
      stand(tree, kinds.first + oneOf(kind, kinds.single),
            pv::float2{std::cos(turn), std::sin(turn)} * one.away, old * one.size);
    }
  }
  std::vector<CardInstance> all;
  for (std::size_t i = 0; i < byPicture.size(); ++i) {
    if (byPicture[i].empty()) continue;
    // Sorted by picture, each one needs a single draw. With 8 cards of picture 0 and 4 of picture
    // 2 the batches are {0, 0, 8} and {2, 8, 4}.
    batches_.push_back(
        {i, static_cast<std::uint32_t>(all.size()), static_cast<std::uint32_t>(byPicture[i].size())});
    all.insert(all.end(), byPicture[i].begin(), byPicture[i].end());
  }
  instances_ = makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(all));
  if (!instances_) {
    // Otherwise drawTrees would go through batches that have no buffer behind them.
    batches_.clear();
    return false;
  }
  // Counts placed trees, not cards: a group of four is one.
  cardsDrawn_ = singleTrees();
  return true;
}

void TileView::makeCones() {
  constexpr pv::VertexColour tip = {9, 30, 10, 254}, ring = {14, 44, 14, 254};  // 254: no contour lines
  constexpr std::uint32_t sides = 6;
  pv::tile::MeshData mesh;
  for (const pv::tile::PlacedTree& tree : placed_) {
    if (tree.row) continue;
    // At scale 1 the tip is 16 m up, and the ring lies 1.92 m above the foot with a radius of 4.48
    // m.
    const float height = 16 * tree.scale;
    const std::uint32_t top = mesh.add(tree.at + pv::float3{0, height, 0}, {0, 1, 0}, tip);
    for (std::uint32_t i = 0; i < sides; ++i) {
      const float angle = 6.2831853f * static_cast<float>(i) / sides, c = std::cos(angle),
                  s = std::sin(angle);
      mesh.add(tree.at + pv::float3{0.28f * c, 0.12f, 0.28f * s} * height, {0.85f * c, 0.5f, 0.85f * s},
               ring);
      // Relies on the ring's vertices following the tip directly. The remainder closes the cone:
      // side 5 joins top + 6 with top + 1.
      mesh.triangle(top, top + 1 + i, top + 1 + (i + 1) % sides);
    }
  }
  cones_ = upload(mesh);
  conesDrawn_ = cones_.indexCount > 0 ? singleTrees() : 0;
}

}  // namespace pvw
