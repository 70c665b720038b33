// The rider's tiles on this PC: their list and pictures, the one that is open, new and deleted ones.
#include <algorithm>
#include <set>

#include "platform/system.h"
#include "pv/base/text.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/road_layout.h"
#include "pv/tiles/tile_preview.h"
#include "studio/tile_studio_session.h"
#include "ui/ui.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

double roadLength(const tile::TileDoc& doc) {
  if (doc.road.points.size() < 2) return 0;
  const std::vector<double> distances =
      tile::pathDistances(tile::resamplePolyline(doc.road.points, doc.road.loop, 10));
  return distances.empty() ? 0 : distances.back();
}

std::string summaryOf(const tile::TileDoc& doc) {
  const bool painted = !doc.trees.strokes.empty();
  const char* trees = doc.trees.automatic ? (painted ? "trees on auto + painted" : "trees on auto")
                                          : (painted ? "trees painted" : "no trees");
  return std::string(doc.road.points.size() > 1 ? "road drawn, " : "no road yet, ") + trees;
}

TileListEntry entryOf(const tile::TileDoc& doc) {
  TileListEntry entry;
  entry.id = doc.id;
  entry.name = doc.name;
  entry.landLabel = tile::findLandPreset(doc.land).label;
  entry.building = static_cast<bool>(doc.extra[tiles::building]);
  entry.hasWorld = doc.builds.size() > 0;
  entry.roadLength = roadLength(doc);
  entry.summary = summaryOf(doc);
  if (!entry.hasWorld) return entry;
  const pv::Json last = doc.builds.at(doc.builds.size() - 1);
  entry.world = pv::jsonStringOr(last["world"], "");
  entry.distanceM = last["distanceM"].asNumber().value_or(entry.roadLength);
  entry.ascentM = last["ascentM"].asNumber().value_or(0);
  return entry;
}

std::vector<std::string> worldsOf(const tile::TileDoc& doc) {
  std::vector<std::string> worlds;
  for (const pv::Json& build : doc.builds.items()) {
    std::string world = pv::jsonStringOr(build["world"], "");
    if (!world.empty() && std::ranges::find(worlds, world) == worlds.end())
      worlds.push_back(std::move(world));
  }
  return worlds;
}

}  // namespace

std::string newTileId(const std::string& name) {
  std::uint64_t seed = 0;
  platform::randomBytes(&seed, sizeof seed);
  return tile::newTileId(name, seed);
}

// --- the list ---

void TileStudioSession::refreshList() {
  constexpr double pullInterval = 60;  // seconds
  if (now_ - lastPull_ > pullInterval && signedIn()) {
    lastPull_ = now_;
    pullTiles();
  }
  const std::vector<tile::TileDoc> docs = lands();
  state.tiles.clear();
  for (const tile::TileDoc& doc : docs) state.tiles.push_back(entryOf(doc));
  if (!docs.empty()) requestPicture(docs.front());
}

void TileStudioSession::requestPicture(const tile::TileDoc& newest) {
  if (pictureId_ == newest.id && pictureStamp_ == newest.updatedAt) return;
  pictureId_ = newest.id;
  pictureStamp_ = newest.updatedAt;
  postLocal([this, id = newest.id, now = wallSeconds()]() -> Result {
    const auto loaded = files_->whole(id, now);
    if (!loaded) return {};
    return [this, id, picture = tile::renderPreview(loaded->doc, &loaded->heights, 720, 405)](Ui& ui) {
      if (id != pictureId_ || picture.pixels.empty()) return;
      state.recentPicture =
          ui.replaceBitmap(state.recentPicture, picture.pixels.data(), picture.width, picture.height);
    };
  });
}

void TileStudioSession::requestPreview(const std::string& land, const std::string& start) {
  const std::string key = land + "|" + start;
  if (key == previewKey_) return;
  previewKey_ = key;
  postLocal([this, key, doc = tile::newTileDoc("preview", "", land, start, 0)]() -> Result {
    return [this, key, picture = tile::renderPreview(doc, nullptr, 400, 225)](Ui& ui) {
      if (key != previewKey_ || picture.pixels.empty()) return;
      state.previewPicture =
          ui.replaceBitmap(state.previewPicture, picture.pixels.data(), picture.width, picture.height);
    };
  });
}

// --- the open tile ---

void TileStudioSession::store(const tile::TileDoc& doc) {
  files_->put(doc);
  write(doc.id);
  if (!editor.isOpen() || editor.doc.id != doc.id) return;
  editor.doc.builds = doc.builds;
  for (const char* key : tiles::ownMembers)
    editor.doc.extra = doc.extra[key] ? tile::withMember(editor.doc.extra, key, doc.extra[key])
                                      : tiles::withoutMember(editor.doc.extra, key);
}

void TileStudioSession::openTile(Ui& ui, const std::string& id) {
  if (editor.isOpen()) return closeTile(ui, [this, id](Ui& later) { openTile(later, id); });
  auto loaded = files_->whole(id, wallSeconds());
  forgetTile(state);
  state.opening = true;
  if (!loaded) state.openError = "This tile's files are missing on this PC.";
  if (loaded && startView()) editor.open(std::move(*loaded));
  ui.openLand();
}

void TileStudioSession::write(const std::string& id, Written then) {
  // Before previews: the rider may wait for it.
  local_.postFirst([this, id] { return files_->write(id); },
                   [this, id, then = std::move(then)](const std::optional<bool>& written) {
                     // At its end the program writes what is left.
                     if (stop_.stop_requested() || !ui_) return;
                     const bool saved = written.value_or(false);
                     if (!saved) showError("the tile could not be saved", "/studio");
                     if (then) then(*ui_, saved);
                   });
}

void TileStudioSession::putOpenTile() {
  editor.doc.updatedAt = wallSeconds();
  editor.saveAt = 0;
  std::shared_ptr<const tile::Heights> heights;
  if (std::exchange(editor.heightsDirty, false))
    heights = std::make_shared<const tile::Heights>(editor.terrain()->heights());
  files_->put(editor.doc, std::move(heights));
}

void TileStudioSession::saveTile(Written then) {
  if (!editor.isOpen()) return;
  putOpenTile();
  write(editor.doc.id, [this, id = editor.doc.id, then = std::move(then)](Ui& ui, bool saved) {
    const bool open = editor.isOpen() && editor.doc.id == id;
    if (open && saved) saveFailed_ = false;
    if (open && !saved) {
      constexpr double again = 30;  // seconds
      editor.saveAt = now_ + again;
      state.message = "This land could not be saved on this PC. It stays open and is tried again.";
    }
    if (then) then(ui, saved);
  });
}

void TileStudioSession::saveAtEnd() {
  if (!files_) return;
  editor.finishPress();
  if (editor.isOpen() && hasChanges()) putOpenTile();
  if (!files_->writeAll()) showError("the tile could not be saved", "/studio/tile");
}

void TileStudioSession::closeTile(Ui& ui, std::function<void(Ui& ui)> next) {
  afterClose_ = std::move(next);
  if (closing_) return;
  editor.finishPress();
  const auto written = [this](Ui& later, bool saved) {
    closing_ = false;
    if (saved) return closeTile(later, std::move(afterClose_));  // it may have been changed meanwhile
    if (std::exchange(saveFailed_, true)) {
      files_->giveUp(editor.doc.id);
      return endTile(later);
    }
    state.message = "This land could not be saved on this PC. Close it again to give up your changes.";
  };
  // Only what was changed is newer than a copy on another PC.
  const bool changed = editor.isOpen() && hasChanges();
  closing_ = changed || (editor.isOpen() && files_->waits(editor.doc.id));
  if (changed) return saveTile(written);
  if (closing_) return write(editor.doc.id, written);
  endTile(ui);
}

void TileStudioSession::endTile(Ui& ui) {
  const std::string id = editor.isOpen() ? editor.doc.id : "";
  saveFailed_ = false;
  editor.close();
  state.opening = false;
  state.openError.clear();
  if (ui.page == Page::Land) ui.showPage(Page::Studio);
  pictureStamp_ = -1;
  refreshList();
  if (!id.empty()) pushTile(id);
  if (const auto next = std::exchange(afterClose_, {})) next(ui);
}

// --- new, copied and deleted ones ---

void TileStudioSession::newTile(const std::string& name, const std::string& land, const std::string& start) {
  if (state.creating) return;
  state.creating = true;
  state.message.clear();
  const std::string trimmed(pv::trimText(name));
  const std::string given = trimmed.empty() ? "My tile" : trimmed;
  postLocal([this, doc = tile::newTileDoc(newTileId(given), given, land, start, wallSeconds())] {
    return writeNew(doc, tile::startHeights(doc.start, 1), "tile-created",
                    pv::Json::object().set("tile", doc.id).set("land", doc.land).set("start", doc.start));
  });
}

// On the worker. What it answers opens the land.
TileStudioSession::Result TileStudioSession::writeNew(const tile::TileDoc& doc, tile::Heights heights,
                                                      const char* event, const pv::Json& fields) {
  files_->put(doc, std::make_shared<const tile::Heights>(std::move(heights)));
  const bool saved = files_->write(doc.id);
  if (!saved) files_->giveUp(doc.id);
  return [this, id = doc.id, saved, event, fields](Ui& ui) {
    state.creating = false;
    if (!saved) {
      state.message = "The tile could not be saved on this PC.";
      return showError("the tile could not be saved", "/studio");
    }
    log(event, fields);
    refreshList();
    // Whoever has gone elsewhere meanwhile finds it in the list.
    if (ui.page != Page::Studio && ui.topSheet() != Sheet::NewLand) return;
    ui.closeSheets();
    openTile(ui, id);
  };
}

// The same land as one of its own, which the account doesn't know yet.
tile::TileDoc TileStudioSession::copyOf(tile::TileDoc doc) const {
  std::set<std::string> names;
  for (const tile::TileDoc& known : lands()) names.insert(known.name);
  const std::string base = doc.name + " copy";
  doc.name = base;
  for (int number = 2; names.contains(doc.name); ++number) doc.name = base + " " + std::to_string(number);
  doc.id = newTileId(doc.name);
  for (const char* key : tiles::ownMembers) doc.extra = tiles::withoutMember(doc.extra, key);
  doc.builds = pv::Json::array();
  doc.updatedAt = wallSeconds();
  return doc;
}

void TileStudioSession::duplicateTile(const std::string& id) {
  const auto doc = load(id);
  if (!doc || std::exchange(state.creating, true)) return;
  postLocal([this, id, copy = copyOf(*doc), now = wallSeconds()]() -> Result {
    auto loaded = files_->whole(id, now);
    if (!loaded) return [this](Ui&) { state.creating = false; };
    return writeNew(copy, std::move(loaded->heights), "tile-duplicated",
                    pv::Json::object().set("from", id).set("tile", copy.id));
  });
}

void TileStudioSession::deleteTile(const std::string& id) {
  const auto doc = load(id);
  if (!doc) return;
  const std::string server = tiles::serverIdOf(*doc), token = session();
  if (server.empty()) return removeTile(id);
  constexpr const char* failed =
      "The tile could not be deleted from your account. Check the connection and try again.";
  if (!online()) return notice(failed);
  if (token.empty()) return notice("Sign in to delete this tile: it is kept on your account.");
  post([this, id, server, token](SocialClient& client) -> Result {
    const SocialResult answer = client.requestJson("DELETE", idPath("/tiles/", server), {}, token);
    return [this, id, answer](Ui&) {
      if (answer.ok() || answer.status == 404) return removeTile(id);
      const std::string text = answer.status == 0 ? failed : answer.message;
      notice(text);
      showError(text, "/studio");
    };
  });
}

void TileStudioSession::removeTile(const std::string& id) {
  const auto doc = load(id);
  if (!doc) return;
  // Nothing may write it again.
  if (editor.isOpen() && editor.doc.id == id) editor.close();
  files_->remove(id);
  write(id);
  log("tile-deleted", pv::Json::object().set("tile", id).set("account", !tiles::serverIdOf(*doc).empty()));
  if (host.worldRemoved)
    for (const std::string& world : worldsOf(*doc)) host.worldRemoved(world);
  refreshList();
}

void TileStudioSession::deleteWorld(const std::string& world) {
  if (!world.starts_with("gen-")) return;  // nobody's own
  const std::string token = session();
  constexpr const char* failed =
      "The world could not be deleted from your account. Check the connection and try again.";
  if (!online()) return notice(failed);
  if (token.empty()) return notice("Sign in to delete this world: it is kept on your account.");
  post([this, world, token](SocialClient& client) -> Result {
    const SocialResult answer = client.requestJson("DELETE", idPath("/worlds/", world), {}, token);
    return [this, world, answer](Ui&) {
      if (answer.ok() || answer.status == 404) return removeWorld(world);
      const std::string text = answer.status == 0 ? failed : answer.message;
      notice(text);
      showError(text, "/studio");
    };
  });
}

void TileStudioSession::removeWorld(const std::string& world) {
  for (tile::TileDoc& doc : lands()) {
    if (std::ranges::count(worldsOf(doc), world) == 0) continue;
    doc.builds = pv::Json::array();
    doc.extra = tiles::withoutMember(doc.extra, tiles::building);
    store(doc);
  }
  if (state.builtWorld == world) state.builtWorld.clear();
  log("world-deleted", pv::Json::object().set("world", world));
  if (host.worldRemoved) host.worldRemoved(world);
  refreshList();
}

void TileStudioSession::rideTile(const std::string& id) {
  const auto land = std::ranges::find(state.tiles, id, &TileListEntry::id);
  if (land != state.tiles.end() && !land->world.empty() && host.rideBuiltWorld)
    host.rideBuiltWorld(TileListEntry(*land));
}

}  // namespace pvw
