/*
 * Runs the editing of one world, from opening to closing. Opening asks for the kept edits and the
 * asset library; once both are there the state becomes loaded, and the scene handed in through
 * sceneReady makes it ready. Slow work is posted to a worker and comes back as continuations,
 * which takeResults runs at the start of each tick. Each job carries the number of its opening,
 * and closing raises that number, so results for an earlier world are dropped. Objects are batched
 * again only when the edits, the selection or a model have changed.
 */
#include "studio/world_editor.h"

#include <algorithm>
#include <tuple>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "toolbox/rider_file.h"
#include "ui/clicks.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace pvw {

namespace {

// How far along each road its editor was closed, in metres.
std::string placesPath(const WorldEditor::Setup& setup) {
  return pv::joinPath(setup.draftsFolder, "places.json");
}

}  // namespace

void WorldEditor::start(const Setup& setup) {
  // Only the first call counts; a later setup is ignored.
  if (started_) return;
  started_ = true;
  setup_ = setup;
  edits.start({.socialBase = setup.socialBase,
               .draftsFolder = setup.draftsFolder,
               .offline = setup.offline,
               .forPicture = setup.forPicture});
  worker_.onFailure(
      [this](const std::string& text) { log_.event("job-failed", pv::Json::object().set("text", text)); });
}

// Only signals and does not wait. joinUntil does the waiting, so calling this first lets both
// sides wind down at the same time.
void WorldEditor::askToStop() {
  stop_.request_stop();
  worker_.askToStop();
  edits.askToStop();
}

bool WorldEditor::joinUntil(double nowSeconds) {
  const bool ended = worker_.joinUntil(nowSeconds);
  // edits is joined even if the worker did not end in time, because its call stands on the left of
  // the &&.
  return edits.joinUntil(nowSeconds) && ended;
}

// The job runs on the worker and returns what is to be done with its result; that part runs when
// takeResults delivers it. Members that the interface reads should be changed in the returned
// part, not in the job.
void WorldEditor::post(Turn turn, std::function<Continuation()> job) {
  // The number is taken when posting and compared twice: before the job, to spare work for a
  // closed world, and before its continuation, in case the world was closed meanwhile.
  auto work = [this, number = opening_.load(), job = std::move(job)] {
    return number == opening_ ? job() : Continuation();
  };
  const auto then = [this, number = opening_.load()](const std::optional<Continuation>& next) {
    if (number == opening_ && next && *next) (*next)();
  };
  // Turn::next goes ahead of the jobs that wait already, Turn::last behind them.
  turn == Turn::next ? worker_.postFirst(std::move(work), then) : worker_.post(std::move(work), then);
}

Store& WorldEditor::store() {
  // Made on first use, which happens inside posted jobs. It shares the stop token, so askToStop
  // reaches its work too.
  if (!store_) {
    store_ = std::make_unique<Store>(setup_.studioBase, setup_.cacheFolder, stop_.get_token());
    store_->contentFolder = setup_.contentFolder;
    store_->offline = setup_.offline;
  }
  return *store_;
}

// --- opening and closing ---

void WorldEditor::open(const EditorWorld& world) {
  // Must come before post: it raises opening_, and a job posted earlier would count as belonging
  // to the old world.
  close();
  error_.clear();
  // Empty means not answered yet, and finishOpen waits for that to change.
  library_.reset();
  state_ = State::opening;
  log_.event("editor-open", pv::Json::object().set("world", world.id).set("practice", world.practice));
  edits.open(world);
  post(Turn::last, [this]() -> Continuation {
    return [this, library = pv::readJsonFile(store(), "/assets/library.json", true)] { library_ = library; };
  });
}

void WorldEditor::takeResults() {
  worker_.deliver();
  edits.takeResults();
  // Asked again on each call while opening, since the edits and the library may arrive in either
  // order.
  if (state_ == State::opening) finishOpen();
}

void WorldEditor::finishOpen() {
  if (edits.state() == KeptEdits::State::failed) return fail(edits.error());
  if (edits.state() != KeptEdits::State::open || !library_) return;
  // An answer without assets counts as a failed download; no answer at all only means waiting.
  if ((*library_)["assets"].size() == 0)
    return fail("The asset library did not load. Check the connection and try again.");
  assets_ = pv::edits::readAssetLibrary(*library_);
  palette_ = makePalette(pv::edits::assetPalette(assets_, *library_));
  // Models of objects already placed are posted ahead of the thumbnails, so the world fills before
  // the palette does.
  requestModels();
  state_ = State::loaded;
  requestThumbnails();
}

void WorldEditor::fail(const std::string& text) {
  error_ = text;
  state_ = State::failed;
  log_.event("shown-error", pv::Json::object().set("text", text));
}

void WorldEditor::sceneReady(std::shared_ptr<const pv::SceneData> stage, std::unique_ptr<StageGround> ground,
                             double startDistance) {
  // A scene that arrives after closing or a failure is dropped.
  if (state_ != State::loaded) return;
  world_.stage = std::move(stage);
  world_.ground = std::move(ground);
  // Where the rider left off; a new world opens near its beginning.
  const float usual =
      std::min(std::max(static_cast<float>(startDistance), 60.0f), world_.stage->roadLine.length() / 2);
  // For a picture no kept place is read, so it does not depend on where someone last rode.
  const pv::Json places = setup_.forPicture ? pv::Json() : readRiderFileAt(placesPath(setup_));
  // The usual place is at least 60 m along but not past the middle: a start of 20 gives 60 on a
  // long road, and 50 on one of 100 m.
  hand.begin(places.get(world().id).numberOr(usual));
  // Makes the next tick build the objects for the new stage.
  built_.reset();
  state_ = State::ready;
  log_.event("editor-ready", pv::Json::object()
                                 .set("world", world().id)
                                 .set("objects", edits.document()->objectCount())
                                 .set("revision", edits.revision())
                                 .set("groundTris", world_.ground->triangleCount())
                                 .set("draft", edits.fromDraft()));
}

void WorldEditor::close() {
  // Only a ready editor has a place along the road worth keeping; before that hand.begin has not
  // run for this world.
  if (state_ == State::ready && !setup_.forPicture) {
    // Read afresh and then added to, so the places of other worlds stay in the file.
    pv::Json places = readRiderFileAt(placesPath(setup_));
    keepRiderFileAt(placesPath(setup_), places.set(world().id, hand.alongM()).dump());
  }
  // open calls this too, often with nothing open. The entry is written before edits.close, while
  // unsaved still speaks of this world.
  if (state_ != State::closed)
    log_.event("editor-close", pv::Json::object().set("world", world().id).set("dirty", edits.unsaved()));
  ++opening_;  // what the worker still does for this world is forgotten
  state_ = State::closed;
  closing_ = Closing::no;
  hand.letGo();
  edits.close();
  world_ = {};
}

void WorldEditor::requestClose() {
  // Only notes the wish. Practice worlds and those without unsaved edits are not asked about.
  closing_ = edits.document() && edits.unsaved() && !world().practice ? Closing::asks : Closing::now;
}

// --- assets ---

// In small jobs: a model that the rider waits for comes between them.
void WorldEditor::requestThumbnails() {
  // With 30 missing pictures this makes jobs of 12, 12 and 6.
  constexpr std::size_t run = 12;
  using Found = std::vector<std::pair<std::string, std::string>>;
  std::vector<std::string> missing;
  for (PaletteEntry& entry : palette_) {
    // Bitmaps stay known from one opening to the next, so a picture is not given to the interface
    // twice.
    const auto known = thumbnails_.find(entry.id);
    if (known == thumbnails_.end())
      missing.push_back(entry.id);
    else
      entry.thumbnail = known->second;
  }
  for (std::size_t first = 0; first < missing.size(); first += run) {
    const std::vector<std::string> ids(
        missing.begin() + static_cast<std::ptrdiff_t>(first),
        missing.begin() + static_cast<std::ptrdiff_t>(std::min(first + run, missing.size())));
    post(Turn::last, [this, ids]() -> Continuation {
      Found found;
      // A thumbnail that can't be fetched is passed over, and its entry stays without one.
      for (const std::string& id : ids)
        if (auto path = store().fetch(pv::edits::assetThumbPath(id), false)) found.emplace_back(id, *path);
      return [this, found] {
        for (const auto& [id, path] : found) takeThumbnail(id, path);
      };
    });
  }
}

void WorldEditor::takeThumbnail(const std::string& asset, const std::string& path) {
  const auto entry = std::ranges::find(palette_, asset, &PaletteEntry::id);
  pv::RgbaImage picture;
  if (entry == palette_.end() || !pv::loadImageFile(path, picture)) return;
  entry->thumbnail = ui_.addBitmap(picture.pixels.data(), picture.width, picture.height);
  // A negative number means the bitmap was not taken. It is not remembered, so the next opening
  // tries again.
  if (entry->thumbnail >= 0) thumbnails_[asset] = entry->thumbnail;
}

void WorldEditor::requestModels() {
  for (const pv::edits::EditPlacement& placed : edits.document()->objects())
    requestModel(placed.object.asset);
}

void WorldEditor::requestModel(const std::string& asset) {
  const pv::edits::CreatorAsset* known = pv::edits::findAsset(assets_, asset);
  // The empty entry marks the model as on its way. A second request finds it and posts nothing,
  // which makes it cheap to call this for every object at each rebuild.
  if (!known || !world_.models.emplace(asset, nullptr).second) return;
  // The asset is copied into the job, as assets_ may be replaced while the worker still reads it.
  post(Turn::next, [this, wanted = *known]() -> Continuation {
    auto model = loadEditorModel(wanted, store());
    return [this, id = wanted.id, model] { finishModel(id, model); };
  });
}

void WorldEditor::finishModel(const std::string& asset, std::shared_ptr<const EditorModel> model) {
  if (!model) {
    world_.models.erase(asset);  // choosing it again tries again
    // A failure is told only if the rider still holds that object; otherwise it passes quietly.
    if (hand.chosen() != asset) return;
    hand.chooseNone();
    edits.tell("That object did not download. Check the connection and try again.");
    return;
  }
  world_.models[asset] = std::move(model);
  // The objects waiting for this model were left out of the last build, so the next tick has to
  // build again.
  built_.reset();
}

// --- what the rider asks for ---

void WorldEditor::choose(const std::string& asset) {
  // Takes away an earlier message, such as one about a failed download.
  edits.tell("");
  hand.choose(asset);
  requestModel(asset);
}

std::vector<Click> WorldEditor::clicks() {
  using Sent = const UiAction&;
  const auto click = [](std::string_view word, auto act) { return Click{Action::Editor, word, act}; };
  std::vector<Click> clicks = hand.clicks();
  clicks.insert(clicks.end(),
                {click("browser", [](Sent) {}),  // "Add an object" was left: the interface has done it
                 click("choose",
                       [this](Sent sent) {
                         if (state_ == State::ready) choose(sent.text2);
                       }),
                 click("save",
                       [this](Sent) {
                         if (state_ == State::ready) edits.save();
                       }),
                 click("close", [this](Sent) { requestClose(); }),
                 click("close-save",
                       [this](Sent) {
                         // Takes the question away first; the saving then goes on without it.
                         closing_ = Closing::no;
                         edits.saveAndClose();
                       }),
                 click("close-draft", [this](Sent) { closing_ = Closing::now; }),  // closing writes the draft
                 click("close-cancel", [this](Sent) { closing_ = Closing::no; })});
  return clicks;
}

// --- once a frame ---

pv::CreatorBatches WorldEditor::buildObjects() {
  // Objects may have come in since the last build, and their models have to be asked for.
  requestModels();
  world_.objects.clear();
  for (const pv::edits::EditPlacement& placed : edits.document()->objects()) {
    // Left out until its model is there; finishModel then causes another build.
    if (!world_.has(placed.object.asset)) continue;
    world_.objects.push_back({.id = placed.id,
                              .model = world_.models.at(placed.object.asset),
                              .object = placed.object,
                              .place = placeOf(placed.object, *world_.stage, *world_.ground),
                              .selected = placed.id == hand.selected()});
  }
  return buildCreatorBatches(*world_.stage, world_.objects);
}

EditorLook WorldEditor::tick(double seconds, const OrbitCamera::Flight& flight, pv::Viewport viewport) {
  takeResults();
  if (state_ != State::ready) return {};
  std::optional<pv::CreatorBatches> objects;
  // The number of changes and the selection stand for all that the batches depend on here. If both
  // are as before, objects stays empty in the answer and nothing is built.
  if (const Built now = {edits.changes(), hand.selected()}; built_ != now) {
    objects = buildObjects();
    built_ = now;
  }
  // Not while the hand is pressed, so a draft does not catch a movement half done.
  if (!hand.pressed()) edits.writeDraftWhenDue(platform::nowSeconds());
  EditorLook look = hand.look(seconds, flight, viewport);
  look.objects = std::move(objects);
  return look;
}

void WorldEditor::fillView(EditorView& view) {
  view.active = state_ != State::closed;
  view.ready = state_ == State::ready;
  view.error = state_ == State::failed ? error_ : "";
  view.closePrompt = closing_ == Closing::asks;
  view.palette = palette_;
  view.assetsReady = !palette_.empty();
  edits.fillView(view);
  hand.fillView(view);

  view.triangles = 0;
  // Counts each placed object: ten of a model with 500 triangles add 5000, though the model is
  // loaded once.
  for (const EditorInstance& instance : world_.objects) view.triangles += instance.model->triangles;
  view.weightWarning = pv::edits::weightWarning(view.triangles);
  view.objects.clear();
  // There is no document while nothing is open, and the list then stays empty.
  if (const pv::edits::EditDoc* document = edits.document())
    for (const pv::edits::EditPlacement& placed : document->objects())
      view.objects.push_back({placed.id, labelIn(palette_, placed.object.asset)});
  // The id decides between equal labels, so objects of the same kind keep their order from frame
  // to frame.
  std::ranges::sort(view.objects, {}, [](const EditorView::Object& o) { return std::tie(o.label, o.id); });
}

}  // namespace pvw
