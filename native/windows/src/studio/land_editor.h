#pragma once
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "pv/base/json.h"
#include "pv/tiles/road_layout.h"
#include "pv/tiles/tile_files.h"
#include "pv/tiles/tile_terrain.h"
#include "studio/tile_studio_view.h"
#include "studio/tile_view.h"
#include "toolbox/jobs.h"

namespace pvw {

class ClientLog;

// The view circles a point of the land.
struct LandOrbit {
  pv::float3 target = {5000, 300, -5000};  // view coordinates
  float yaw = 1.57079633f;                 // radians; from the south
  float pitch = 0.75f;                     // radians above the horizon
  float distance = 9000;                   // metres
  float pitchBefore = 0.75f;               // the view from above
};

// The open tile and the tools that change it: a brush for its shape, a road, trees; one history for the
// three. It takes what the mouse and the keys do over the land view and writes what the pages show into the
// view record. Main thread; only the forest grows on a thread of its own.
class LandEditor {
 public:
  LandEditor(TileStudioView& state, TileView& view, ClientLog& log);
  ~LandEditor();
  LandEditor(const LandEditor&) = delete;
  LandEditor& operator=(const LandEditor&) = delete;

  double (*clock)() = platform::nowSeconds;  // how long the brush is held

  // --- the tile ---
  void open(pv::tile::LoadedTile tile);  // in place of the one that is open
  void finishPress();                    // as if the mouse had been released: before a save at the end
  void close();                          // without saving
  bool isOpen() const { return terrain_ != nullptr; }
  pv::tile::TileDoc doc;  // stays after close
  const pv::tile::TileTerrain* terrain() const { return terrain_.get(); }
  const pv::tile::RoadLayout& roadLayout() const { return layout_; }
  bool heightsDirty = false;  // since the last save, which clears both
  double saveAt = 0;          // 0: nothing to save
  bool saveIsDue() const { return saveAt > 0 && now_ >= saveAt && !brushDown_; }

  // --- each frame ---
  void update(double now);  // seconds of platform::nowSeconds
  void draw(platform::gpu::Commands& commands, const platform::gpu::Texture& target);
  bool landComplete() const;  // nothing of the view is out of date
  bool forestReady() const { return state_.treesReady; }
  LandOrbit orbit;
  float lifted = 0;    // LandCamera::lifted, where a panel covers the lower end of the view
  void clampCamera();  // after every change of the orbit

  // --- mouse and keys over the land, in pixels of the view ---
  enum Button { none = -1, left, right, middle };
  void setViewSize(std::uint32_t width, std::uint32_t height);
  void mouseDown(Button button, float x, float y, bool shift);
  void mouseMove(float x, float y);
  void mouseUp(Button button);
  bool pressed() const { return button_ != none; }
  void wheel(float notches);                     // away from the rider zooms in
  bool keyDown(int key, bool ctrl, bool shift);  // platform/keys.h; false when it is not used

  // --- what the panels do ---
  void setTool(int tool);
  void setBrushSize(double metres);
  void setRoadMode(int mode);
  void setLoop(bool loop);
  void clearRoad();
  void setAutoTrees(bool automatic);
  void setLight(const std::string& light);  // of the world that is built from it
  void toggleTopView();
  void undo();
  void redo();

  // --- trees ---
  std::optional<pv::TreeCardSet> takeWantedCards() { return std::exchange(wantedCards_, {}); }
  // How many pictures the view has now; -1 when another set was asked for since.
  int takeTreeCards(pv::TreeCardSet set, const pv::TreeCards& cards);

 private:
  enum class Part { shape, road, trees };
  enum class Way { back, forward };
  struct RoadSnapshot {
    pv::tile::Path points;
    bool loop = false;
  };
  struct TreeSnapshot {
    std::vector<pv::tile::TreeStroke> strokes;
    bool automatic = true;
  };
  struct Forest;  // what its thread shares with this one

  void scaleBrush(double factor);
  std::optional<pv::float3> pickLand(float x, float y) const;
  void saveSoon();
  void makeMeshes(double seconds);  // of pv::tile::RebuildBudget
  void lightLand();

  // land_shape.cpp
  void brushDown(float x, float y);
  void dragBrush(float x, float y);
  void holdBrush(double seconds);
  void endBrush();
  void cancelBrush();
  void dab(pv::float3 at, double seconds);
  void showRing(pv::float3 centre, double radius, pv::float3 colour);

  // land_road.cpp, land_overlays.cpp
  void roadDown(float x, float y);
  void dragRoad(float x, float y);
  void roadUp();
  void extendRoad(pv::double2 to);
  void finishRoadStroke();
  void eraseRoadPoints(pv::double2 at);
  void commitRoad();
  void changeRoad(pv::tile::Path points, bool loop);
  bool roadIs(const RoadSnapshot& road) const;
  float pickRadius() const;
  bool previewDue(double seconds);
  void refreshOverlays();
  void showOverlays();

  // land_trees.cpp
  void treesDown(float x, float y);
  void dragTrees(float x, float y);
  void treesUp();
  void paintTrees(int firstPoint);
  bool showsWoods() const { return state_.tool == LandTool::trees || state_.tool == LandTool::build; }
  void startForest();
  void dropForest();
  void takeForest();
  void placeTrees();
  void placeModelTrees();

  // land_history.cpp
  void recordStep(Part part);
  void step(Way way);
  bool stepPart(Part part, Way way);
  void updateUndoFlags();
  void afterShapeChange();
  void afterTreesChange();

  // land_camera.cpp
  void pan(float dx, float dy);
  LandCamera camera() const;

  TileStudioView& state_;
  TileView& view_;
  ClientLog& log_;
  std::unique_ptr<pv::tile::TileTerrain> terrain_;
  double now_ = 0;
  std::int32_t litRevision_ = -1;  // of the land whose light the view has
  double litAt_ = 0;

  Button button_ = none;
  bool panning_ = false;
  float mouseX_ = 0, mouseY_ = 0;
  std::uint32_t width_ = 1, height_ = 1;

  bool brushDown_ = false;
  pv::float3 brushPoint_;
  double brushTime_ = 0;
  std::optional<pv::tile::MeshData> ring_;

  pv::tile::Path roadPoints_;
  pv::tile::Path roadBase_;                   // what stays in front of the line that is drawn
  std::optional<pv::tile::Path> roadStroke_;  // that line
  int movingPoint_ = -1;
  bool erasing_ = false, roadDrag_ = false;
  double previewTime_ = 0;
  pv::tile::RoadLayout layout_;
  std::vector<pv::tile::MeshData> overlays_;
  float overlayDistance_ = 0;  // of the camera for which they were made

  std::optional<pv::tile::TreeStroke> treeStroke_;
  pv::tile::Cover cover_, firs_;  // firs_: which trees were painted
  pv::tile::RoadDistance roadDistance_;
  pv::float3 treesAt_;                      // the target for which trees stand
  std::optional<pv::TreeCardSet> cardSet_;  // that was asked for
  std::optional<pv::TreeCardSet> wantedCards_;
  bool cardsMissing_ = false;
  std::shared_ptr<Forest> forest_;

  std::vector<Part> undoParts_, redoParts_;  // of each step; the shape's own states are the terrain's
  std::vector<RoadSnapshot> roadUndo_, roadRedo_;
  std::vector<TreeSnapshot> treeUndo_, treeRedo_;
  double noticeUntil_ = 0;

  JobQueue forestQueue_{JobQueue::AtStop::drop};  // last: its thread ends first
};

}  // namespace pvw
