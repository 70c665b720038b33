#include "studio/tile_studio_session.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/tiles/tile_terrain.h"
#include "ui/ui.h"

namespace pvw {

double wallSeconds() {
  return static_cast<double>(platform::nowMs()) / 1000;
}

TileStudioSession::TileStudioSession() {
  editor.hooks.logEvent = [this](const char* name, const pv::Json& fields) { log(name, fields); };
  editor.hooks.save = [this] { saveTile(); };
  editor.hooks.wantTreeCards = [this](pv::TreeCardSet set) {
    if (host.loadTreeCards) host.loadTreeCards(set);
  };
}

TileStudioSession::~TileStudioSession() {
  askToStop();
}

void TileStudioSession::start(const Setup& setup) {
  if (std::exchange(started_, true)) return;
  setup_ = setup;
  files_ = std::make_unique<LandFiles>(setup.folder);
  for (JobQueue* queue : {&service_, &local_})
    queue->onFailure(
        [this](const std::string& text) { log("job-failed", pv::Json::object().set("text", text)); });
  state.ready = true;
  refreshList();
}

bool TileStudioSession::startView() {
  if (!viewReady_) viewReady_ = !setup_.gpu || view_.init(setup_.gpu, setup_.shaderCacheFolder);
  if (!viewReady_) state.openError = "The tile's view could not start: " + view_.error;
  return viewReady_;
}

// --- jobs ---

void TileStudioSession::post(std::function<Result(SocialClient& client)> job) {
  if (!online()) return;
  service_.post(
      [this, job = std::move(job)] {
        if (!client_) client_ = std::make_unique<SocialClient>(setup_.socialBase, stop_.get_token());
        return job(*client_);
      },
      [this](const std::optional<Result>& result) { apply(result); });
}

void TileStudioSession::postLocal(std::function<Result()> job) {
  local_.post(std::move(job), [this](const std::optional<Result>& result) { apply(result); });
}

void TileStudioSession::apply(const std::optional<Result>& result) {
  if (result && *result && ui_) (*result)(*ui_);
}

void TileStudioSession::askToStop() {
  stop_.request_stop();
  service_.askToStop();
  local_.askToStop();
}

bool TileStudioSession::joinUntil(double nowSeconds) {
  const bool service = service_.joinUntil(nowSeconds), local = local_.joinUntil(nowSeconds);
  if (local && files_) (void)files_->writeAll();  // what the last answers changed
  return local && service;
}

// --- telling others ---

void TileStudioSession::log(const char* name, const pv::Json& fields) const {
  if (host.logEvent) host.logEvent(name, fields);
}
void TileStudioSession::notice(const std::string& text) const {
  if (host.appNotice) host.appNotice(text);
}
void TileStudioSession::showError(const std::string& text, const char* screen) const {
  log("shown-error", pv::Json::object().set("text", text).set("screen", screen));
}

void TileStudioSession::takeTreeCards(pv::TreeCardSet set, const pv::TreeCards& cards) {
  const int kept = editor.takeTreeCards(set, cards.cards);
  if (kept < 0) return;
  log("tile-tree-cards", pv::Json::object()
                             .set("set", pv::treeCardFolder(set))
                             .set("kinds", kept)
                             .set("drawn", kept > 0 ? "cards" : "cones")
                             .set("error", cards.error.empty() ? view_.notice : cards.error));
}

// --- once a frame ---

void TileStudioSession::pump(Ui& ui, double now) {
  if (!started_) return;
  now_ = now;
  ui_ = &ui;
  service_.deliver();
  local_.deliver();
  state.signedIn = signedIn();
  const bool shown = ui.page == Page::Studio;
  if (std::exchange(studioShown_, shown) != shown && shown) refreshList();
  // A link or a ride has taken the page away; the land goes once it is saved.
  if (editor.isOpen() && ui.page != Page::Land) {
    editor.finishPress();
    if (!hasChanges() && !files_->waits(editor.doc.id)) editor.close();
  }
  editor.update(now);
  pollBuilds();
}

// --- what the pages ask for ---

namespace {

constexpr const char* starts[] = {"flat", "hills", "valley"};
const char* startAt(int index) {
  return starts[index == 1 || index == 2 ? index : 0];
}

// Sliders ask in every frame of a drag: the log has one line for each tap.
bool isTap(std::string_view name) {
  constexpr std::string_view streams[] = {"preview", "size", "strength", "density", "treeSize"};
  return std::ranges::find(streams, name) == std::end(streams);
}

}  // namespace

bool TileStudioSession::handleAction(Ui& ui, const UiAction& action) {
  if (action.kind != Action::Studio) return false;
  const std::string &name = action.text, &text = action.text2, &text3 = action.text3;
  const int index = action.index;
  bool known = false;
  const auto is = [&](std::string_view word) {
    known |= name == word;
    return name == word;
  };
  if (isTap(name)) {
    log("tap", pv::Json::object().set("label", "Tile " + name + (text.empty() ? "" : " " + text)));
    if (name != "create") state.message.clear();  // it has been read
  }

  if (is("list")) refreshList();
  if (is("preview")) requestPreview(text3, startAt(index));
  if (is("create")) newTile(text, text3, startAt(index));
  if (is("open")) openTile(ui, text);
  if (is("duplicate")) duplicateTile(text);
  if (is("delete-tile")) deleteTile(text);
  if (is("delete-world")) deleteWorld(text3);
  if (is("ride")) rideTile(text);
  if (is("editor") && host.openStudioWeb) host.openStudioWeb();
  if (is("close")) closeTile(ui);
  if (known || !editor.isOpen()) return true;

  if (is("undo")) editor.undo();
  if (is("redo")) editor.redo();
  if (is("tool")) {
    editor.setTool(index);
    lastStatusPoll_ = -1e9;
  }
  if (is("brush")) state.brush = std::clamp(index, 0, 3);
  if (is("size")) editor.setBrushSize(action.value);
  if (is("strength")) state.strength = brushStrengths.held(action.value);
  if (is("top")) editor.toggleTopView();
  if (is("roadMode")) editor.setRoadMode(index);
  if (is("loop")) editor.setLoop(index == 1);
  if (is("clearRoad")) editor.clearRoad();
  if (is("auto")) editor.setAutoTrees(index == 1);
  if (is("treeMode")) state.treeMode = index == 1 ? TreeMode::erase : TreeMode::paint;
  if (is("treeKind")) state.treeKind = text;
  if (is("density")) state.density = treeDensities.held(action.value);
  if (is("treeSize")) state.treeSize = treeSizes.held(action.value);
  if (is("light")) state.light = text;
  if (is("build")) buildTile();
  if (is("rideBuilt") || is("editBuilt")) leaveForBuiltWorld(ui, is("rideBuilt"));
  return known;
}

}  // namespace pvw
