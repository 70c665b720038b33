#include "studio/land_files.h"

namespace pvw {

namespace tile = pv::tile;

std::optional<LandFiles::Waiting> LandFiles::waiting(const std::string& id) const {
  const std::lock_guard lock(lock_);
  const auto found = waiting_.find(id);
  return found == waiting_.end() ? std::nullopt : std::optional(found->second);
}

bool LandFiles::waits(const std::string& id) const {
  const std::lock_guard lock(lock_);
  return waiting_.contains(id);
}

// --- reading: what waits is asked for first, since it may reach the disk while that is read ---

std::vector<tile::TileDoc> LandFiles::list(double now) const {
  std::map<std::string, Waiting> newer;
  {
    const std::lock_guard lock(lock_);
    newer = waiting_;
  }
  std::vector<tile::TileDoc> lands = tile::listTiles(folder_, now);
  if (newer.empty()) return lands;
  std::erase_if(lands, [&](const tile::TileDoc& land) { return newer.contains(land.id); });
  for (const auto& [id, land] : newer)
    if (land.doc) lands.push_back(*land.doc);
  tile::sortTiles(lands);
  return lands;
}

std::optional<tile::TileDoc> LandFiles::document(const std::string& id, double now) const {
  const std::optional<Waiting> newer = waiting(id);
  return newer ? newer->doc : tile::loadTileDoc(folder_, id, now);
}

std::optional<tile::LoadedTile> LandFiles::whole(const std::string& id, double now) const {
  const std::optional<Waiting> newer = waiting(id);
  if (!newer) return tile::loadTile(folder_, id, now);
  if (!newer->doc) return std::nullopt;
  if (newer->heights) return tile::LoadedTile{*newer->doc, *newer->heights};
  auto land = tile::loadTile(folder_, id, now);
  if (land) land->doc = *newer->doc;
  return land;
}

// --- writing ---

void LandFiles::put(const tile::TileDoc& doc, std::shared_ptr<const tile::Heights> heights) {
  const std::lock_guard lock(lock_);
  Waiting& land = waiting_[doc.id];
  land.doc = doc;
  if (heights) land.heights = std::move(heights);
  land.number = ++changes_;
}

void LandFiles::remove(const std::string& id) {
  const std::lock_guard lock(lock_);
  waiting_[id] = {.doc = {}, .heights = {}, .number = ++changes_};
}

void LandFiles::giveUp(const std::string& id) {
  const std::lock_guard lock(lock_);
  waiting_.erase(id);
}

bool LandFiles::write(const std::string& id) {
  const std::lock_guard turn(writing_);
  const std::optional<Waiting> land = waiting(id);
  if (!land) return true;
  if (!land->doc)
    tile::deleteTile(folder_, id);
  else if (!tile::saveTile(folder_, *land->doc, land->heights.get()))
    return false;

  const std::lock_guard lock(lock_);
  const auto now = waiting_.find(id);
  if (now == waiting_.end()) return true;
  if (now->second.number == land->number)
    waiting_.erase(now);
  else if (now->second.heights == land->heights)
    now->second.heights.reset();
  return true;
}

bool LandFiles::writeAll() {
  std::vector<std::string> ids;
  {
    const std::lock_guard lock(lock_);
    for (const auto& [id, land] : waiting_) ids.push_back(id);
  }
  bool written = true;
  for (const std::string& id : ids) written &= write(id);
  return written;
}

}  // namespace pvw
