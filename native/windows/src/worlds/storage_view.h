#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace pvw {

// A world that is kept on this PC.
struct StoredWorld {
  std::string id;
  std::string name;        // for one that no list has
  std::int64_t bytes = 0;  // what removing it frees
  bool complete = false;   // all of it is here, not only a beginning
  bool inUse = false;      // by the ride
};

// What the storage sheets show.
struct StorageView {
  bool listed = false;  // this PC was looked at
  bool busy = false;    // a removal is running
  bool riding = false;
  std::vector<StoredWorld> worlds = {};  // those in use first, then by size
  std::int64_t totalBytes = 0;           // with what several worlds share
  std::string message = {};              // about the last removal
};

}  // namespace pvw
