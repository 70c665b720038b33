#include "studio/land_editor.h"

#include <algorithm>
#include <cmath>

#include "platform/keys.h"
#include "toolbox/client_log.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

// The points that the rider set; of a tile that has only the finished line, some of those.
tile::Path controlsOf(const tile::TileDoc& doc) {
  tile::Path controls = tile::readPoints(doc.extra["roadControls"]);
  if (controls.empty() && doc.road.points.size() >= 2) {
    return tile::resamplePolyline(doc.road.points, false, 50);
  }
  for (pv::double2& point : controls) {
    point = {std::clamp(point.x, 0.0, tile::tileSize), std::clamp(point.y, 0.0, tile::tileSize)};
  }
  return controls;
}

}  // namespace

void forgetTile(TileStudioView& state) {
  TileStudioView fresh;
  fresh.ready = true;
  fresh.signedIn = state.signedIn;
  fresh.tiles = std::move(state.tiles);
  fresh.recentPicture = state.recentPicture;
  fresh.previewPicture = state.previewPicture;
  fresh.message = std::move(state.message);
  state = std::move(fresh);
}

LandEditor::LandEditor(TileStudioView& state, TileView& view, ClientLog& log)
    : state_(state), view_(view), log_(log) {}
LandEditor::~LandEditor() = default;

void LandEditor::saveSoon() {
  constexpr double delay = 3;  // seconds
  saveAt = now_ + delay;
}

void LandEditor::setLight(const std::string& light) {
  if (light == state_.light) return;
  state_.light = doc.light = light;
  saveSoon();
}

void LandEditor::open(tile::LoadedTile tile) {
  if (isOpen()) close();
  forgetTile(state_);
  doc = std::move(tile.doc);
  terrain_ = std::make_unique<tile::TileTerrain>(std::move(tile.heights), doc.land);
  state_.tileName = doc.name;
  state_.landLabel = terrain_->preset().label;
  state_.loop = doc.road.loop;
  state_.autoTrees = doc.trees.automatic;
  if (!doc.light.empty()) state_.light = doc.light;
  roadPoints_ = controlsOf(doc);
  if (cardsMissing_) cardSet_.reset();  // perhaps they can be had by now
  orbit = {};
  clampCamera();
  updateUndoFlags();
  refreshOverlays();
  // The land appears at once, not piece by piece; a slow machine shows what it has by then.
  constexpr double patience = 0.4;  // seconds
  litRevision_ = -1;
  lightLand();
  makeMeshes(patience);
  state_.opening = state_.tileOpen = true;
  log_.event("tile-editor-open", pv::Json::object().set("tile", doc.id));
}

void LandEditor::finishPress() {
  if (brushDown_) endBrush();
  if (treeStroke_) treesUp();
  if (roadDrag_) roadUp();
  button_ = none;
  panning_ = false;
}

void LandEditor::close() {
  if (!isOpen()) return;
  finishPress();
  log_.event("tile-editor-close",
             pv::Json::object().set("tile", doc.id).set("strokes", terrain_->undoSteps()));
  dropForest();
  terrain_.reset();
  view_.clearLand();
  view_.setOverlays({});
  view_.setTrees({});
  view_.setModelTrees({});
  layout_ = {};
  overlays_.clear();
  ring_.reset();
  roadPoints_.clear();
  undoParts_.clear();
  redoParts_.clear();
  roadUndo_.clear();
  roadRedo_.clear();
  treeUndo_.clear();
  treeRedo_.clear();
  heightsDirty = false;
  saveAt = 0;
  state_.opening = state_.tileOpen = false;
  state_.openError.clear();
}

void LandEditor::update(double now) {
  now_ = now;
  if (!isOpen()) return;
  constexpr double shortestHold = 1.0 / 90, longestHold = 1.0 / 30;  // a slow frame must not raise a tower
  const double held = clock() - brushTime_;
  if (brushDown_ && held >= shortestHold) {
    brushTime_ = clock();
    holdBrush(std::min(held, longestHold));
  }
  if (now > noticeUntil_) state_.notice.clear();
  takeForest();
  if (orbit.distance != overlayDistance_ && previewDue(0.1)) refreshOverlays();  // marks are as wide as far
  lightLand();
  makeMeshes(-1);
}

// While the brush is held, not in each frame: it takes as long as one.
void LandEditor::lightLand() {
  constexpr double pause = 0.2;  // seconds
  if (litRevision_ == terrain_->revision() || (pressed() && now_ - litAt_ < pause)) return;
  litRevision_ = terrain_->revision();
  litAt_ = now_;
  view_.setLight(tile::landLight(tile::cellHeights(terrain_->heights()), terrain_->cover()));
}

void LandEditor::makeMeshes(double seconds) {
  const auto show = [this](int chunk, const tile::MeshData& mesh) { view_.setLandChunk(chunk, mesh); };
  tile::rebuildChunks(*terrain_, camera().eye, {platform::nowSeconds, seconds}, show);
}

bool LandEditor::landComplete() const {
  return isOpen() && tile::lodQueue(*terrain_, camera().eye).empty();
}

// --- mouse ---

void LandEditor::setViewSize(std::uint32_t width, std::uint32_t height) {
  width_ = std::max(width, 1u);
  height_ = std::max(height, 1u);
  if (isOpen()) view_.look(camera(), width_, height_);
}

std::optional<pv::float3> LandEditor::pickLand(float x, float y) const {
  if (!isOpen()) return std::nullopt;
  const ViewRay ray = view_.pickRay(x / static_cast<float>(width_), y / static_cast<float>(height_));
  return terrain_->pick(ray.origin, ray.direction);
}

void LandEditor::mouseDown(Button button, float x, float y, bool shift) {
  if (!isOpen() || !state_.tileOpen) return;
  if (button_ == left && !panning_) {  // its release was never seen
    cancelBrush();
    if (roadDrag_) roadUp();
    if (treeStroke_) treesUp();
  }
  mouseX_ = x;
  mouseY_ = y;
  button_ = button;
  panning_ = button == middle || (button == left && shift);
  if (button != left || panning_) return;
  switch (state_.tool) {
    case LandTool::shape:
      return brushDown(x, y);
    case LandTool::road:
      return roadDown(x, y);
    case LandTool::trees:
      return treesDown(x, y);
    case LandTool::build:
      return;
  }
}

void LandEditor::mouseMove(float x, float y) {
  const float dx = x - mouseX_, dy = y - mouseY_;
  mouseX_ = x;
  mouseY_ = y;
  if (!isOpen() || button_ == none) return;
  if (panning_) {
    pan(dx, dy);
  } else if (button_ == right) {
    constexpr float perPixel = 0.006f;  // radians
    orbit.yaw -= perPixel * dx;
    orbit.pitch += perPixel * dy;
    state_.topView = orbit.pitch > 1.45f;
    clampCamera();
  } else if (brushDown_) {
    dragBrush(x, y);
  } else if (roadDrag_) {
    dragRoad(x, y);
  } else if (treeStroke_) {
    dragTrees(x, y);
  }
}

void LandEditor::mouseUp(Button button) {
  if (button_ != button || button == none) return;
  finishPress();
}

// --- keys ---

bool LandEditor::keyDown(int key, bool ctrl, bool shift) {
  if (!isOpen()) return false;
  if (ctrl) {
    if (key == 'Z' && !shift) return undo(), true;
    if (key == 'Z' || key == 'Y') return redo(), true;
    return false;
  }
  const float step = 0.04f * static_cast<float>(height_);
  constexpr float turn = 0.08f;  // radians
  switch (key) {
    case platform::keyEscape:
      if (!brushDown_) return false;
      cancelBrush();
      button_ = none;
      return true;
    case 'T':
      return toggleTopView(), true;
    case platform::keyLeftBracket:
      return scaleBrush(0.8), true;
    case platform::keyRightBracket:
      return scaleBrush(1.25), true;
    case platform::keyLeft:
    case 'A':
      return pan(step, 0), true;
    case platform::keyRight:
    case 'D':
      return pan(-step, 0), true;
    case platform::keyUp:
    case 'W':
      return pan(0, step), true;
    case platform::keyDown:
    case 'S':
      return pan(0, -step), true;
    case 'Q':
    case 'E':
      orbit.yaw += key == 'Q' ? turn : -turn;
      return clampCamera(), true;
    default:
      return false;
  }
}

void LandEditor::scaleBrush(double factor) {
  const bool trees = state_.tool == LandTool::trees;
  double& size = trees ? state_.treeSize : state_.size;
  size = (trees ? treeSizes : brushSizes).held(std::round(size * factor / 10) * 10);
}

void LandEditor::setBrushSize(double metres) {
  state_.size = std::round(brushSizes.held(metres) / 10) * 10;
}

void LandEditor::setTool(int tool) {
  if (!isOpen()) return;
  finishPress();
  const bool before = showsWoods();
  state_.tool = static_cast<LandTool>(std::clamp(tool, 0, 3));
  updateUndoFlags();
  refreshOverlays();
  if (showsWoods() && !before) {
    startForest();
  } else if (!showsWoods() && before) {
    dropForest();
    terrain_->setCover({});
    view_.setTrees({});
    view_.setModelTrees({});
  }
}

}  // namespace pvw
