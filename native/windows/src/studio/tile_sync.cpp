// Keeps the tiles on this PC and those of the account the same. A tile that was changed on two PCs becomes
// two.
#include <algorithm>

#include "platform/system.h"
#include "pv/base/ids.h"
#include "pv/base/text.h"
#include "studio/tile_studio_session.h"
#include "toolbox/client_log.h"
#include "ui/ui.h"

namespace pvw {

namespace tile = pv::tile;

namespace {

const tile::TileDoc* findByServerId(const std::vector<tile::TileDoc>& docs, const std::string& serverId) {
  const auto found = std::ranges::find_if(
      docs, [&](const tile::TileDoc& doc) { return tiles::serverIdOf(doc) == serverId; });
  return found == docs.end() ? nullptr : &*found;
}

bool hasBuild(const tile::TileDoc& doc, const tiles::Listed& listed) {
  return std::ranges::any_of(doc.builds.items(), [&](const pv::Json& build) {
    return pv::jsonStringOr(build["world"], "") == listed.world &&
           pv::jsonStringOr(build["version"], "") == listed.version;
  });
}

pv::Json withItem(const pv::Json& list, const pv::Json& item) {
  pv::Json copy = pv::Json::array();
  for (const pv::Json& kept : list.items()) copy.push(kept);
  return copy.push(item);
}

}  // namespace

// --- from the account ---

void TileStudioSession::pullTiles() {
  const std::string token = session();
  if (token.empty()) return;
  post([this, token](SocialClient& client) -> Result {
    auto listed = tiles::list(client, token);
    if (!listed) return {};
    return [this, listed = std::move(*listed)] { takeList(listed); };
  });
}

void TileStudioSession::takeList(const std::vector<tiles::Listed>& listed) {
  const std::vector<tile::TileDoc> docs = lands();
  std::vector<std::string> toPush;
  for (const tiles::Listed& item : listed) {
    const tile::TileDoc* local = findByServerId(docs, item.id);
    if (local && item.world.empty() && local->builds.size() > 0 && !local->extra[tiles::building]) {
      tile::TileDoc doc = *local;  // its world was deleted elsewhere
      doc.builds = pv::Json::array();
      store(doc);
      ++pulled_;
      for (const pv::Json& build : local->builds.items())
        if (const std::string world = pv::jsonStringOr(build["world"], ""); !world.empty())
          forgetWorld(world);
    }
    if (!local || tiles::changedElsewhere(*local, item))
      fetchTile(item);
    else if (tiles::unsynced(*local))
      toPush.push_back(local->id);
  }
  for (const tile::TileDoc& doc : docs)
    if (tiles::serverIdOf(doc).empty() && doc.road.points.size() >= 2) toPush.push_back(doc.id);
  for (const std::string& id : toPush)
    if (!editor.isOpen() || editor.doc.id != id) pushTile(id);
  if (downloads_ == 0) endPull();
}

void TileStudioSession::fetchTile(const tiles::Listed& listed) {
  ++downloads_;
  post([this, listed, token = session()](SocialClient& client) -> Result {
    auto tile = tiles::download(client, token, listed.id);
    return [this, listed, tile = std::make_shared<std::optional<tiles::Downloaded>>(std::move(tile))] {
      if (*tile) takeDownload(listed, std::move(**tile));
      if (--downloads_ == 0) endPull();
    };
  });
}

void TileStudioSession::takeDownload(const tiles::Listed& listed, tiles::Downloaded tile) {
  const std::vector<tile::TileDoc> docs = lands();
  tile::TileDoc& doc = tile.doc;
  const tile::TileDoc* local = findByServerId(docs, listed.id);
  // Sent or opened while it was on its way: the next pull compares again.
  if (local && (!tiles::changedElsewhere(*local, listed) || (editor.isOpen() && editor.doc.id == local->id)))
    return;
  if (local && tiles::unsynced(*local)) return keepBoth(local->id, listed, std::move(tile));
  const bool taken = std::ranges::find(docs, doc.id, &tile::TileDoc::id) != docs.end();
  if (local)
    doc.id = local->id;
  else if (taken || !tile::isPlainId(doc.id))
    doc.id = newTileId(doc.name);
  doc.extra = tiles::withoutMember(doc.extra, tiles::building);
  doc.extra = tile::withMember(doc.extra, tiles::serverId, listed.id);
  doc.extra = tile::withMember(doc.extra, tiles::syncedAt, tile::formatIsoTime(doc.updatedAt));
  if (listed.world.empty())
    doc.builds = pv::Json::array();
  else if (!hasBuild(doc, listed))
    doc.builds =
        withItem(doc.builds, pv::Json::object().set("world", listed.world).set("version", listed.version));
  files_->put(doc, std::make_shared<const tile::Heights>(std::move(tile.heights)));
  write(doc.id);
  ++pulled_;
}

void TileStudioSession::keepBoth(const std::string& id, const tiles::Listed& listed,
                                 tiles::Downloaded theirs) {
  const tile::TileDoc copy = copyOf(theirs.doc);
  files_->put(copy, std::make_shared<const tile::Heights>(std::move(theirs.heights)));
  write(copy.id, [this, id, listed, copy](bool saved) {
    if (!saved) return files_->giveUp(copy.id);  // the next pull tries again
    auto mine = load(id);
    if (!mine) return;
    // The account's copy is known now, and this one is newer, whatever the other PC's clock says.
    mine->updatedAt = std::max(wallSeconds(), listed.updatedAt + 1);
    mine->extra = tile::withMember(mine->extra, tiles::syncedAt, tile::formatIsoTime(listed.updatedAt));
    store(*mine);
    ui_.tell("“" + mine->name + "” was changed on two PCs. The other one's is kept as “" + copy.name + "”.");
    pushTile(id);
    ++pulled_;
    if (downloads_ == 0) endPull();
  });
}

void TileStudioSession::endPull() {
  const int count = std::exchange(pulled_, 0);
  if (count == 0) return;
  log_.event("tiles-pulled", pv::Json::object().set("count", count));
  pictureStamp_ = -1;
  lastPull_ = now_;
  refreshList();
}

// --- to the account ---

void TileStudioSession::pushTile(const std::string& id) {
  const std::string token = session();
  if (!signedIn() || token.empty()) return;
  auto doc = load(id);
  if (!doc || (!tiles::serverIdOf(*doc).empty() && !tiles::unsynced(*doc))) return;
  if (!online() || !pushing_.insert(id).second) return;
  // Known from now on: a second push must not make a second tile of it.
  if (!tiles::serverIdOf(*doc).starts_with("tl-")) {
    doc->extra = tile::withMember(doc->extra, tiles::serverId, pv::makeId("tl", platform::randomBytes));
    store(*doc);
  }
  post([this, sent = *doc, token, now = wallSeconds()](SocialClient& client) -> Result {
    const auto land = files_->whole(sent.id, now);
    if (!land) return [this, id = sent.id] { pushing_.erase(id); };
    const tiles::Sent answer = tiles::send(client, token, sent, land->heights);
    if (answer.result.ok()) return [this, sent, kb = answer.kilobytes] { takePushed(sent, kb); };
    return [this, sent, answer] {
      pushing_.erase(sent.id);
      log_.event("tile-push-failed",
                 pv::Json::object().set("tile", sent.id).set("error", answer.result.message));
      sendFailed(sent, answer);
    };
  });
}

void TileStudioSession::sendFailed(const tile::TileDoc& sent, const tiles::Sent& answer) {
  if (answer.elsewhere) return fetchTile(*answer.elsewhere);
  auto doc = load(sent.id);
  if (!doc || !answer.replaced) return;
  // It may have arrived all the same: then the account's copy is no other PC's.
  doc->extra = tile::withMember(doc->extra, tiles::sentAt, tile::formatIsoTime(sent.updatedAt));
  if (*answer.replaced > 0)
    doc->extra = tile::withMember(doc->extra, tiles::syncedAt, tile::formatIsoTime(*answer.replaced));
  store(*doc);
}

void TileStudioSession::takePushed(const tile::TileDoc& sent, std::size_t kilobytes) {
  pushing_.erase(sent.id);
  auto doc = load(sent.id);
  if (!doc) return;
  // A tile that was changed meanwhile is later than this, and sent again.
  doc->extra = tile::withMember(doc->extra, tiles::syncedAt, tile::formatIsoTime(sent.updatedAt));
  store(*doc);
  log_.event("tile-pushed", pv::Json::object().set("tile", sent.id).set("kb", kilobytes));
}

}  // namespace pvw
