#pragma once
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "pv/ride/ride_camera.h"
#include "pv/stage/tree_cards.h"
#include "pv/tiles/land_cover.h"
#include "pv/tiles/land_light.h"
#include "pv/tiles/tile_mesh.h"

namespace pvw {

struct LandCamera {
  pv::float3 eye = {0, 0, 1}, target;
  float fov = 0.8726646f;  // vertical, radians
  float lifted = 0;        // so much of the picture's height the target stands above its middle
};
struct ViewRay {
  pv::float3 origin, direction;
};

// Draws a tile: its ground in pieces, the trees near by, marks of the tools, and the dark floor of the studio
// around it. Lives as long as the studio. Until init has succeeded it takes everything and draws nothing.
class TileView {
 public:
  // False when there is no land to be seen on this card; error says why. Without tree cards the view works,
  // and notice says so.
  [[nodiscard]] bool init(const platform::gpu::Device& device, const std::string& shaderCacheFolder);
  std::string error, notice;

  // Where the land's heights are stretched about, how much, and how high the studio's floor lies.
  float floor = 0, relief = 2, gridPlane = 0;
  bool contours = true;
  bool still = false;  // one picture: it is drawn as well without a graphics card

  void draw(platform::gpu::Commands& commands, const platform::gpu::Texture& target,
            const LandCamera& camera);
  // Through a place of the picture, 0 to 1 from its upper left corner, as the last draw showed it.
  ViewRay pickRay(float u, float v) const;
  // As if a picture of that size had been drawn: picking works from the first click on.
  void look(const LandCamera& camera, std::uint32_t width, std::uint32_t height);

  void setLandChunk(int index, const pv::tile::MeshData& mesh);
  void clearLand();
  void setLight(const std::vector<std::uint8_t>& light);  // of pv::tile::landLight
  void setOverlays(const std::vector<pv::tile::MeshData>& meshes);
  void setTrees(std::vector<pv::tile::PlacedTree> trees);
  void setModelTrees(const std::vector<pv::tile::PlacedTree>& trees);  // seen from where all of the land is
  int setCardImages(const pv::TreeCards& cards);  // how many kinds are kept; none: trees become cones

  int cardKinds() const { return kinds_.single; }
  int cardsDrawn() const { return cardsDrawn_; }
  int conesDrawn() const { return conesDrawn_; }

 private:
  struct Mesh {
    platform::gpu::Buffer positions, normals, colours, indices;
    std::uint32_t indexCount = 0;  // 0: nothing to draw
  };
  struct Picture {
    platform::gpu::Texture texture;
    float frameW = 1, frameH = 1, footU = 0.5f;
    bool fullTint = false, row = false;
  };
  struct Batch {
    std::size_t picture = 0;
    std::uint32_t first = 0, count = 0;
  };
  struct Kinds {
    int first = 0, single = 0, rows = 0;  // of the pictures: the rows follow the single trees
  };

  platform::gpu::Buffer makeBuffer(platform::gpu::BufferUse use, platform::gpu::Bytes bytes);
  Mesh upload(const pv::tile::MeshData& data);
  int addPictures(const std::vector<pv::TreeCard>& cards);
  Kinds addKinds(const std::vector<pv::TreeCard>& cards, const std::vector<pv::TreeCard>& rows);
  void rebuildTrees();
  int singleTrees() const;
  bool makeCards();
  void makeCones();
  bool prepareTargets(const platform::gpu::Texture& target);
  static void drawMesh(platform::gpu::Commands& commands, const Mesh& mesh);
  void drawTrees(platform::gpu::Commands& commands);
  void drawShades(platform::gpu::Commands& commands);

  platform::gpu::Device device_;
  platform::gpu::Pipeline land_, marks_, floor_;
  platform::gpu::Pipeline trees_;  // null: cones
  platform::gpu::Pipeline shades_, crowns_;
  platform::gpu::Buffer frameConstants_, drawConstants_;
  platform::gpu::Sampler sampler_;
  platform::gpu::Texture depth_, light_;
  platform::gpu::Texture several_;  // with more than one sample a pixel; null: drawn as it is shown

  std::vector<Mesh> chunks_, overlays_;
  Mesh cones_;
  std::vector<Picture> pictures_;
  Kinds kinds_, otherKinds_;
  std::vector<pv::tile::PlacedTree> placed_;
  platform::gpu::Buffer instances_;
  std::vector<Batch> batches_;
  platform::gpu::Buffer modelTrees_;
  std::uint32_t modelTreeCount_ = 0;
  int cardsDrawn_ = 0, conesDrawn_ = 0;

  pv::CameraView camera_;
  pv::Viewport viewport_;
};

}  // namespace pvw
