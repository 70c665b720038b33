// The brush that paints trees, the forest that grows by itself, and the trees that stand near by.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>

#include "pv/base/number.h"
#include "studio/land_editor.h"
#include "studio/mark_colours.h"
#include "toolbox/client_log.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

// Held in treesAt_ while no single trees are placed, far from any place on the land.
constexpr pv::float3 nowhere = {1e9f, 0, 0};

pv::float3 ringColour(TreeMode mode) {
  return mode == TreeMode::erase ? marks::eraser : marks::brush;
}

// Trees stand in scene coordinates, hence the turned z. A tree past the edge of the grid counts to
// the outermost cell, which keeps the index valid.
std::size_t cellOf(const tile::PlacedTree& tree) {
  const auto cell = [](float metres) {
    return std::clamp(pv::toInt32(metres / tile::coverCell + 0.5f), 0, tile::coverSize - 1);
  };
  return tile::coverIndex(cell(tree.at.x), cell(-tree.at.z));
}

// A cover doesn't tell firs from broad trees: here its density is the share of firs.
void paintFirs(tile::Cover& firs, tile::TreeStroke stroke, int firstPoint, const tile::LandPreset& preset,
               const tile::RoadDistance& road) {
  // The stroke is a copy, so the density that the caller paints and saves is left alone. Kinds
  // other than these two are mixed, with 58 % firs.
  stroke.density = stroke.kind == "conifer" ? 1 : stroke.kind == "broadleaf" ? 0 : 0.58;
  tile::applyTreeStroke(firs, stroke, firstPoint, preset, road);
}

// The view draws some trees around each: the cover's own strip would be overgrown.
bool hidesRoad(const tile::PlacedTree& tree, const tile::RoadDistance& road) {
  // The grid is empty until the first forest has arrived; then nothing is hidden.
  const std::size_t at = cellOf(tree);
  return at < road.size() && road[at] < 40;  // metres
}

}  // namespace

// Shared by the editor and its jobs. Each job holds a pointer to it, so one that is still running
// can finish after the editor has let go. The mutex guards only the result; wanted is atomic and
// is read without it.
struct LandEditor::Forest {
  std::atomic<int> wanted = 0;  // the newest job; older ones give up
  struct Result {
    int id = 0;
    std::size_t strokes = 0;  // that it knows: more may have been painted meanwhile
    tile::Cover cover, firs;
    tile::RoadDistance road;
  };
  std::mutex mutex;
  std::optional<Result> result;
};

// --- the brush ---

void LandEditor::treesDown(float x, float y) {
  const auto at = pickLand(x, y);
  // With an empty cover there is nothing to paint on, so no stroke begins until takeForest has
  // brought one.
  if (!at || cover_.empty()) return;
  tile::TreeStroke stroke;
  stroke.mode = state_.treeMode == TreeMode::erase ? "erase" : "paint";
  stroke.kind = state_.treeKind;
  // Rounded before painting and not on saving, so that a forest rebuilt from the document uses the
  // very values that were painted: 0.583 becomes 0.58 in both.
  stroke.density = std::round(state_.density * 100) / 100;
  stroke.radius = std::round(state_.treeSize);
  stroke.path = {{at->x, -at->z}};
  treeStroke_ = std::move(stroke);
  paintTrees(0);
  showRing(*at, state_.treeSize, ringColour(state_.treeMode));
}

void LandEditor::dragTrees(float x, float y) {
  const auto at = pickLand(x, y);
  if (!at) return;
  showRing(*at, state_.treeSize, ringColour(state_.treeMode));
  tile::Path& path = treeStroke_->path;
  // Points nearer than a quarter of the radius add almost nothing and would swell the document.
  // With a radius of 120, the path gets one about every 30 m.
  if (std::hypot(at->x - path.back().x, -at->z - path.back().y) <= treeStroke_->radius / 4) return;
  path.push_back({at->x, -at->z});
  // Only the newest piece is painted, from the point before the last: with 5 points in the path,
  // from index 3.
  paintTrees(static_cast<int>(path.size()) - 2);
}

void LandEditor::paintTrees(int firstPoint) {
  const tile::MapBox painted =
      tile::applyTreeStroke(cover_, *treeStroke_, firstPoint, terrain_->preset(), roadDistance_);
  // No cell was touched, so the terrain's cover and the model trees can stay as they are.
  if (painted.empty()) return;
  paintFirs(firs_, *treeStroke_, firstPoint, terrain_->preset(), roadDistance_);
  terrain_->setCoverRegion(painted, cover_);
  placeModelTrees();
}

void LandEditor::treesUp() {
  const tile::TreeStroke stroke = std::move(*treeStroke_);
  treeStroke_.reset();
  ring_.reset();
  // The snapshot holds the strokes without the new one, so it is taken before the push. No forest
  // is started afterwards, because paintTrees has already put the stroke into cover_ and firs_.
  treeUndo_.push_back({doc.trees.strokes, state_.autoTrees});
  doc.trees.strokes.push_back(stroke);
  doc.trees.automatic = state_.autoTrees;
  recordStep(Part::trees);
  saveSoon();
  state_.forestShare = tile::treeShare(cover_);
  refreshOverlays();
  placeTrees();
  log_.event("tile-trees", pv::Json::object()
                               .set("mode", stroke.mode)
                               .set("kind", stroke.kind)
                               .set("r", stroke.radius)
                               .set("points", stroke.path.size()));
}

void LandEditor::setAutoTrees(bool automatic) {
  if (!isOpen() || automatic == state_.autoTrees) return;
  // Taken before the switch changes, since the snapshot holds the switch as well as the strokes.
  treeUndo_.push_back({doc.trees.strokes, state_.autoTrees});
  state_.autoTrees = automatic;
  recordStep(Part::trees);
  afterTreesChange();
}

// --- the forest ---

void LandEditor::startForest() {
  if (!isOpen() || !showsWoods()) return;
  if (!forest_) forest_ = std::make_shared<Forest>();
  // The job gets copies of what the editor may change, so that painting can go on while it runs.
  // Raising wanted makes each earlier job out of date.
  tile::TileDoc::Trees trees = {state_.autoTrees, doc.trees.strokes};
  forestQueue_.post([forest = forest_, id = ++forest_->wanted, heights = terrain_->heights(),
                     preset = terrain_->preset(), trees = std::move(trees), road = layout_.samples] {
    // Jobs that were overtaken while they waited in the queue end here, before the costly part.
    if (forest->wanted != id) return;
    tile::RoadDistance distance = tile::roadDistanceGrid(road);
    tile::Cover cover = tile::buildCover(heights, preset, trees, distance), firs(cover.size());
    // The shares start at zero and only strokes fill them. Where the forest grew by itself a cell
    // stays unwooded here, which tells placeTrees and placeModelTrees to leave a tree's kind
    // alone.
    for (const tile::TreeStroke& stroke : trees.strokes) paintFirs(firs, stroke, 0, preset, distance);
    const std::lock_guard lock(forest->mutex);
    // Asked again because building takes a while, and an old result must not replace a newer one.
    if (forest->wanted == id)
      forest->result = {id, trees.strokes.size(), std::move(cover), std::move(firs), std::move(distance)};
  });
}

// Also what a running job will bring.
void LandEditor::dropForest() {
  // The job's number is no longer the wanted one, so its result is dropped by the job itself or by
  // takeForest.
  if (forest_) forest_->wanted++;
  cover_.clear();
  state_.treesReady = false;
}

void LandEditor::takeForest() {
  if (!forest_) return;
  std::optional<Forest::Result> result;
  {
    // The lock is held just for the swap, so that a job never waits for the painting below.
    // Swapping also empties the shared place, and a result is taken once.
    const std::lock_guard lock(forest_->mutex);
    result.swap(forest_->result);
  }
  // wanted can rise after the job has stored its result, so the number is compared here too.
  if (!result || result->id != forest_->wanted || !showsWoods()) return;
  cover_ = std::move(result->cover);
  firs_ = std::move(result->firs);
  roadDistance_ = std::move(result->road);
  const auto paint = [this](const tile::TreeStroke& stroke) {
    tile::applyTreeStroke(cover_, stroke, 0, terrain_->preset(), roadDistance_);
    paintFirs(firs_, stroke, 0, terrain_->preset(), roadDistance_);
  };
  // Brings in what was painted since the job began. If it knew 3 strokes and the document now has
  // 5, those at 3 and 4 are added, then the one still under the pointer. Without this they would
  // vanish from the land.
  for (std::size_t i = result->strokes; i < doc.trees.strokes.size(); ++i) paint(doc.trees.strokes[i]);
  if (treeStroke_) paint(*treeStroke_);
  terrain_->setCover(cover_);
  state_.forestShare = tile::treeShare(cover_);
  state_.treesReady = true;
  placeModelTrees();
  placeTrees();
}

// --- single trees around the place that is looked at ---

void LandEditor::placeTrees() {
  treesAt_ = orbit.target;
  if (!isOpen() || !showsWoods() || cover_.empty() || terrain_->preset().isDesert()) {
    treesAt_ = nowhere;
    return view_.setTrees({});
  }
  const pv::TreeCardSet set =
      terrain_->preset().id == "alpine" ? pv::TreeCardSet::rocky : pv::TreeCardSet::forest;
  // The old set's images are cleared at once, so that they don't stand on a land they don't suit,
  // and the new ones are asked for through wantedCards_.
  if (cardSet_ != set) {
    cardSet_ = set;
    view_.setCardImages({});
    wantedCards_ = set;
  }
  std::vector<tile::PlacedTree> trees = tile::treesAround(*terrain_, cover_, orbit.target);
  for (tile::PlacedTree& tree : trees) {
    // A cell has two values: how dense it is, then the share of firs from 0 to 255. With a share
    // of 148, a tree of kind 0.5 gives 127.5 and is a fir, while one of kind 0.7 gives 178.5 and
    // isn't.
    const std::size_t at = 2 * cellOf(tree);
    const bool fir = tree.kind * 255 < static_cast<float>(firs_[at + 1]);
    // Marks a tree that differs from its set: a broad one among the rocky cards, a fir among those
    // of the forest. Cells without painted trees mark none.
    tree.other = tile::isWooded(firs_[at]) && fir != (set == pv::TreeCardSet::rocky);
  }
  std::erase_if(trees, [&](const tile::PlacedTree& tree) { return hidesRoad(tree, roadDistance_); });
  view_.setTrees(std::move(trees));
}

void LandEditor::placeModelTrees() {
  if (terrain_->preset().isDesert()) return view_.setModelTrees({});
  std::vector<tile::PlacedTree> trees = tile::modelTrees(*terrain_, cover_);
  for (tile::PlacedTree& tree : trees) {
    const std::size_t at = 2 * cellOf(tree);
    // A model tree gets the painted share itself as its kind, not a choice between two.
    if (tile::isWooded(firs_[at])) tree.kind = static_cast<float>(firs_[at + 1]) / 255;
  }
  std::erase_if(trees, [&](const tile::PlacedTree& tree) { return hidesRoad(tree, roadDistance_); });
  view_.setModelTrees(trees);
}

// Gives how many cards were kept, or -1 when they belong to a set that is no longer shown, which
// can happen if the land changed while they were loading.
int LandEditor::takeTreeCards(pv::TreeCardSet set, const pv::TreeCards& cards) {
  if (set != cardSet_) return -1;
  const int kept = view_.setCardImages(cards);
  cardsMissing_ = kept == 0;
  return kept;
}

}  // namespace pvw
