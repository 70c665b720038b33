#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "pv/tiles/tile_files.h"

namespace pvw {

// The rider's lands on this PC. What was put here is read back at once, though its files, 12 MB a land, are
// written afterwards by a worker that calls write. For any thread.
class LandFiles {
 public:
  explicit LandFiles(std::string folder) : folder_(std::move(folder)) {}

  std::vector<pv::tile::TileDoc> list(double now) const;  // newest first; now as in pv/tiles/tile_files.h
  std::optional<pv::tile::TileDoc> document(const std::string& id, double now) const;
  std::optional<pv::tile::LoadedTile> whole(const std::string& id, double now) const;

  // Without heights those that it has stay.
  void put(const pv::tile::TileDoc& doc, std::shared_ptr<const pv::tile::Heights> heights = nullptr);
  void remove(const std::string& id);

  // The land as it was put last. False when the disk refused it: it waits here for the next call.
  bool write(const std::string& id);
  bool writeAll();
  bool waits(const std::string& id) const;
  void giveUp(const std::string& id);  // what isn't written of it

 private:
  struct Waiting {
    std::optional<pv::tile::TileDoc> doc;  // none: it was removed
    std::shared_ptr<const pv::tile::Heights> heights;
    std::uint64_t number = 0;  // of the change that made it so
  };
  std::optional<Waiting> waiting(const std::string& id) const;

  const std::string folder_;
  std::mutex writing_;  // one file at a time: an older copy must not come last
  mutable std::mutex lock_;
  std::map<std::string, Waiting> waiting_;
  std::uint64_t changes_ = 0;
};

}  // namespace pvw
