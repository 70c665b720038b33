// What the view is given to draw: meshes, trees and their pictures.
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "studio/tile_view.h"

namespace pvw {
namespace {

namespace gpu = platform::gpu;

struct CardInstance {
  float x, y, z, scale;  // a negative scale mirrors the picture
  float frameW, frameH, footU, tint;
};

}  // namespace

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
  if (data.vertexCount() > 65535) {
    mesh.indices = makeBuffer(gpu::BufferUse::indices32, gpu::bytesOf(data.indices));
  } else {
    const std::vector<std::uint16_t> narrow(data.indices.begin(), data.indices.end());
    mesh.indices = makeBuffer(gpu::BufferUse::indices16, gpu::bytesOf(narrow));
  }
  const bool whole = mesh.positions && mesh.normals && mesh.colours && mesh.indices;
  mesh.indexCount = whole ? static_cast<std::uint32_t>(data.indices.size()) : 0;
  return mesh;
}

void TileView::setLandChunk(int index, const pv::tile::MeshData& mesh) {
  if (index < 0) return;
  const auto at = static_cast<std::size_t>(index);
  if (at >= chunks_.size()) chunks_.resize(at + 1);
  chunks_[at] = upload(mesh);
}

void TileView::clearLand() {
  for (Mesh& chunk : chunks_) chunk = {};
}

void TileView::setOverlays(const std::vector<pv::tile::MeshData>& meshes) {
  overlays_.clear();
  for (const pv::tile::MeshData& mesh : meshes) overlays_.push_back(upload(mesh));
}

void TileView::setTrees(std::vector<pv::tile::PlacedTree> trees) {
  placed_ = std::move(trees);
  rebuildTrees();
}

int TileView::setCardImages(const std::vector<pv::TreeCard>& cards) {
  pictures_.clear();
  for (const pv::TreeCard& card : cards) {
    const pv::RgbaImage& image = card.picture;
    const auto width = static_cast<std::uint32_t>(std::max(image.width, 0)),
               height = static_cast<std::uint32_t>(std::max(image.height, 0));
    if (!trees_ || width == 0 || height == 0 || image.pixels.size() < std::size_t{width} * height * 4)
      continue;
    const gpu::Pixels pixels[] = {{image.pixels.data()}};
    Picture picture = {nullptr, card.frameW, card.frameH, card.footU, card.fullTint};
    const gpu::TextureDesc desc = {.name = "tree",
                                   .width = width,
                                   .height = height,
                                   .format = gpu::Format::rgba8Srgb,
                                   .levels = gpu::Levels::generated,
                                   .pixels = pixels};
    if (device_.makeTexture(desc, picture.texture) == 0) pictures_.push_back(std::move(picture));
  }
  rebuildTrees();
  return cardKinds();
}

void TileView::rebuildTrees() {
  cones_ = {};
  instances_ = nullptr;
  batches_.clear();
  cardsDrawn_ = conesDrawn_ = 0;
  if (!placed_.empty() && !makeCards()) makeCones();
}

bool TileView::makeCards() {
  if (pictures_.empty()) return false;
  const int kinds = cardKinds();
  std::vector<std::vector<CardInstance>> byPicture(pictures_.size());
  for (const pv::tile::PlacedTree& tree : placed_) {
    const auto kind = static_cast<std::size_t>(
        std::min(pv::toInt32(std::max(tree.kind, 0.0f) * static_cast<float>(kinds)), kinds - 1));
    const Picture& picture = pictures_[kind];
    constexpr float ownLight = 0.62f;  // pictures with light of their own would glow
    // Trees are placed some 22 m apart, which alone would be an orchard: others stand around each. Their feet are a
    // little in the ground, as it may slope.
    constexpr struct {
      float x, y, z, size;
    } group[] = {{0, 0, 0, 1},          {9, -1.5f, 5, -0.85f},
                 {-7, -1.5f, 8, 0.75f}, {-2, -1.5f, -10, -0.92f},
                 {14, -1.5f, -7, 0.8f}, {-14, -1.5f, -4, -0.88f}};
    for (const auto& one : group) {
      const float scale = tree.scale * one.size;  // mirrored when negative
      byPicture[kind].push_back({tree.at.x + one.x, tree.at.y + one.y, tree.at.z + one.z,
                                 tree.mirrored ? -scale : scale, picture.frameW, picture.frameH,
                                 picture.footU, tree.tint * (picture.fullTint ? 1 : ownLight)});
    }
  }
  std::vector<CardInstance> all;
  for (std::size_t i = 0; i < byPicture.size(); ++i) {
    if (byPicture[i].empty()) continue;
    batches_.push_back(
        {i, static_cast<std::uint32_t>(all.size()), static_cast<std::uint32_t>(byPicture[i].size())});
    all.insert(all.end(), byPicture[i].begin(), byPicture[i].end());
  }
  instances_ = makeBuffer(gpu::BufferUse::vertices, gpu::bytesOf(all));
  if (!instances_) {
    batches_.clear();
    return false;
  }
  cardsDrawn_ = static_cast<int>(placed_.size());
  return true;
}

void TileView::makeCones() {
  constexpr pv::VertexColour tip = {9, 30, 10, 254}, ring = {14, 44, 14, 254};  // 254: no contour lines
  constexpr std::uint32_t sides = 6;
  pv::tile::MeshData mesh;
  for (const pv::tile::PlacedTree& tree : placed_) {
    const float height = 16 * tree.scale;
    const std::uint32_t top = mesh.add(tree.at + pv::float3{0, height, 0}, {0, 1, 0}, tip);
    for (std::uint32_t i = 0; i < sides; ++i) {
      const float angle = 6.2831853f * static_cast<float>(i) / sides, c = std::cos(angle),
                  s = std::sin(angle);
      mesh.add(tree.at + pv::float3{0.28f * c, 0.12f, 0.28f * s} * height, {0.85f * c, 0.5f, 0.85f * s},
               ring);
      mesh.triangle(top, top + 1 + i, top + 1 + (i + 1) % sides);
    }
  }
  cones_ = upload(mesh);
  conesDrawn_ = cones_.indexCount > 0 ? static_cast<int>(placed_.size()) : 0;
}

}  // namespace pvw
