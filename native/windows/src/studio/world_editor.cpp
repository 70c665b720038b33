#include "studio/world_editor.h"

#include <algorithm>
#include <exception>

#include "platform/clock.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "rider/rider.h"
#include "toolbox/rider_file.h"

namespace pvw {

using pv::edits::EditDoc;

namespace {

constexpr const char* noConnection = "The editor needs a connection to open a world.";
constexpr const char* noLibrary = "The asset library did not load. Check the connection and try again.";

// How far along each road its editor was closed, in metres.
std::string placesPath(const WorldEditor::Setup& setup) {
  return pv::joinPath(setup.draftsFolder, "places.json");
}

}  // namespace

const pv::edits::EditSource WorldEditor::source = {platform::nowMs, platform::randomBytes};

// What the worker found out about a world.
struct WorldEditor::Opened {
  std::string error;
  int revision = 0;
  pv::Json published;
  pv::Json library;
  std::optional<EditDoc> document;
  bool fromDraft = false;
};

void WorldEditor::start(const Setup& setup, EditorHost host) {
  if (started_) return;
  started_ = true;
  setup_ = setup;
  host_ = std::move(host);
  worker_.onFailure(
      [this](const std::string& text) { log("job-failed", pv::Json::object().set("text", text)); });
}

void WorldEditor::askToStop() {
  stop_.request_stop();
  worker_.askToStop();
}

void WorldEditor::log(const char* name, const pv::Json& fields) const {
  if (host_.logEvent) host_.logEvent(name, fields);
}

void WorldEditor::post(Turn turn, std::function<Continuation()> job) {
  auto work = [this, number = opening_.load(), job = std::move(job)] {
    return number == opening_ ? job() : Continuation();
  };
  const auto then = [this, number = opening_.load()](const std::optional<Continuation>& next) {
    if (number == opening_ && next && *next) (*next)();
  };
  turn == Turn::next ? worker_.postFirst(std::move(work), then) : worker_.post(std::move(work), then);
}

Store& WorldEditor::store() {
  if (!store_) {
    store_ = std::make_unique<Store>(setup_.studioBase, setup_.cacheFolder, stop_.get_token());
    store_->contentFolder = setup_.contentFolder;
    store_->offline = setup_.offline;
  }
  return *store_;
}

// --- opening ---

void WorldEditor::open(const EditorWorld& world) {
  close();
  world_ = world;
  error_.clear();
  status_.clear();
  hint_.clear();
  selected_.clear();
  chosen_.clear();
  baseRevision_ = 0;
  dirty_ = saving_ = saveAgain_ = bikeView_ = closePrompt_ = closeRequested_ = closeAfterSave_ = false;
  state_ = State::opening;
  log("editor-open", pv::Json::object().set("world", world.id).set("practice", world.practice));
  post(Turn::last, [this, world, session = host_.rider ? host_.rider->sessionToken() : ""]() -> Continuation {
    auto opened = std::make_shared<Opened>();
    try {
      *opened = load(world, session);
    } catch (const std::exception& error) {
      opened->error = error.what();
    }
    return [this, opened] { finishOpen(std::move(*opened)); };
  });
}

void WorldEditor::askServer(const EditorWorld& world, const std::string& session, Opened& opened) {
  if (setup_.offline) {
    opened.error = noConnection;
    return;
  }
  SocialClient client(setup_.socialBase, stop_.get_token());
  const SocialResult answer = client.requestJson("GET", idPath("/worlds/", world.id, "/edits"), {}, session);
  if (answer.status == 0) {
    opened.error = noConnection;
  } else if (answer.status == 404) {
    opened.error = "This world cannot be edited.";
  } else if (!answer.ok()) {
    opened.error = answer.message;
  } else if (!answer.body["canEdit"].asBool().value_or(false)) {
    opened.error =
        session.empty() ? "Sign in to edit a world." : "Only the person who built this world can change it.";
  } else {
    opened.revision = pv::toInt32(answer.body["revision"].asNumber().value_or(0));
    opened.published = answer.body["doc"];
  }
}

void WorldEditor::chooseDocument(const EditorWorld& world, Opened& opened) const {
  std::optional<EditDoc> draft, published = EditDoc::fromJson(opened.published, source);
  std::optional<double> base;
  if (!setup_.forPicture) {
    const RiderFile kept = readRiderText(draftPath(world));
    draft = EditDoc::parse(kept.text, source);
    base = pv::parseNumber(readRiderText(draftBasePath(world)).text);
    // What is damaged must not be overwritten either.
    if (!draft && kept.state == RiderFile::State::read) static_cast<void>(pv::moveAside(draftPath(world)));
  }
  opened.fromDraft = draft.has_value();
  if (draft && published && base != opened.revision)
    opened.document =
        join(*draft, std::move(*published));  // the world was changed elsewhere since the draft began
  else if (draft || published)
    opened.document = draft ? std::move(draft) : std::move(published);
  else
    opened.document.emplace(world.practice ? "practice:" + world.id : world.id, source);
}

WorldEditor::Opened WorldEditor::load(const EditorWorld& world, const std::string& session) {
  Opened opened;
  if (!world.practice && !setup_.forPicture) askServer(world, session, opened);
  if (!opened.error.empty()) return opened;
  opened.library = pv::readJsonFile(store(), "/assets/library.json", true);
  if (opened.library["assets"].size() == 0)
    opened.error = noLibrary;
  else
    chooseDocument(world, opened);
  if (opened.document && opened.revision == 0 && !opened.fromDraft && !setup_.forPicture)
    takeFromWhole(world, session, opened);
  return opened;
}

// Long roads were once edited as one, which showed their first part.
void WorldEditor::takeFromWhole(const EditorWorld& world, const std::string& session, Opened& opened) {
  if (world.whole.empty()) return;
  EditorWorld whole = world;
  whole.id = world.whole;
  std::optional<EditDoc> document = EditDoc::parse(readRiderText(draftPath(whole)).text, source);
  Opened saved;
  if (!document && !world.practice) askServer(whole, session, saved);
  if (!document) document = EditDoc::fromJson(saved.published, source);
  if (!document) return;
  for (const pv::edits::EditPlacement& placed : document->objects())
    opened.document->add(placed.object, placed.id);
  opened.fromDraft = opened.document->objectCount() > 0;
}

void WorldEditor::finishOpen(Opened opened) {
  if (state_ != State::opening) return;
  if (!opened.error.empty()) {
    error_ = opened.error;
    state_ = State::failed;
    return log("shown-error", pv::Json::object().set("text", error_));
  }
  baseRevision_ = opened.revision;
  assets_ = pv::edits::readAssetLibrary(opened.library);
  palette_ = makePalette(pv::edits::assetPalette(assets_, opened.library));
  useDocument(std::move(*opened.document));
  fromDraft_ = opened.fromDraft;
  dirty_ = fromDraft_ && !world_.practice;
  state_ = State::loaded;
  requestThumbnails();
}

void WorldEditor::useDocument(EditDoc document) {
  document_ = std::move(document);
  document_->onChange = [this](const std::vector<std::string>&) { onDocumentChanged(); };
  for (const pv::edits::EditPlacement& placed : document_->objects()) requestModel(placed.object.asset);
}

void WorldEditor::sceneReady(std::shared_ptr<const pv::SceneData> stage, double startDistance) {
  if (state_ != State::loaded || !document_) return;
  stage_ = std::move(stage);
  ground_ = std::make_unique<StageGround>(*stage_);
  camera = {};
  // Where the rider left off; a new world opens near its beginning.
  const float usual =
      std::min(std::max(static_cast<float>(startDistance), 60.0f), stage_->roadLine.length() / 2);
  const pv::Json places = setup_.forPicture ? pv::Json() : readRiderFileAt(placesPath(setup_));
  const float start = places.get(world_.id).numberOr(usual);
  camera.focusRoute(stage_->roadLine, start);
  routeDistance_ = start;
  probe_.reset();
  instances_.clear();
  instancesChanged_ = true;
  state_ = State::ready;
  log("editor-ready", pv::Json::object()
                          .set("world", world_.id)
                          .set("objects", document_->objectCount())
                          .set("revision", baseRevision_)
                          .set("groundTris", ground_->triangleCount())
                          .set("draft", fromDraft_));
}

void WorldEditor::close() {
  writeDraft();
  if (state_ == State::ready && !setup_.forPicture) {
    pv::Json places = readRiderFileAt(placesPath(setup_));
    writeRiderFileAt(placesPath(setup_),
                     places.set(world_.id, bikeView_ ? bikeDistance_ : routeDistance_).dump());
  }
  if (state_ != State::closed)
    log("editor-close", pv::Json::object().set("world", world_.id).set("dirty", dirty_));
  ++opening_;  // what the worker still does for this world is forgotten
  state_ = State::closed;
  draftDue_ = -1;
  button_ = -1;
  instances_.clear();
  models_.clear();
  gizmo_.reset();
  ground_.reset();
  stage_.reset();
  document_.reset();
  if (host_.showObjects) host_.showObjects({});
}

// --- assets ---

// In small jobs: a model that the rider waits for comes between them.
void WorldEditor::requestThumbnails() {
  constexpr std::size_t run = 12;
  using Found = std::vector<std::pair<std::string, std::string>>;
  std::vector<std::string> missing;
  for (PaletteEntry& entry : palette_) {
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
  if (entry == palette_.end() || !host_.addPicture) return;
  entry->thumbnail = host_.addPicture(path);
  if (entry->thumbnail >= 0) thumbnails_[asset] = entry->thumbnail;
}

void WorldEditor::requestModel(const std::string& asset) {
  const pv::edits::CreatorAsset* known = pv::edits::findAsset(assets_, asset);
  if (!known || !models_.emplace(asset, nullptr).second) return;
  post(Turn::next, [this, wanted = *known]() -> Continuation {
    auto model = loadEditorModel(wanted, store());
    return [this, id = wanted.id, model] { finishModel(id, model); };
  });
}

void WorldEditor::finishModel(const std::string& asset, std::shared_ptr<const EditorModel> model) {
  if (!model) {
    models_.erase(asset);  // choosing it again tries again
    if (chosen_ != asset) return;
    chosen_.clear();
    hint_ = "That object did not download. Check the connection and try again.";
    return;
  }
  models_[asset] = std::move(model);
  instancesChanged_ = true;
}

}  // namespace pvw
