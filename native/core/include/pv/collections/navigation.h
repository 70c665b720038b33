#pragma once
#include <functional>
#include <string>
#include <vector>

#include "pv/collections/collection.h"
#include "pv/world/world_list.h"

// Where a world that is being ridden lies in a journey, and what follows.
namespace pv::collections {

using WorldTest = std::function<bool(const std::string& world)>;  // whether it is ready to be ridden

struct Place {
  const Collection* collection = nullptr;
  const Stage* stage = nullptr;

  explicit operator bool() const { return stage != nullptr; }
};
// hint: what the world catalogue says; may be empty or wrong.
Place locateStage(const std::vector<Collection>& collections, const std::string& world,
                  const CollectionPlace& hint);

// What to offer when a stage ends.
struct NextStep {
  bool inCollection = false;
  std::string collectionId, stageId;
  std::string nextWorld;  // "": nothing is offered
  double gapM = 0;        // from the end to the next start
  std::string source;     // "manifest", or "titles": no collection decides
  std::string kind;       // "next", "loop", "planned", "end", or ""
};
NextStep afterStage(const std::vector<Collection>& collections, const std::string& world,
                    const WorldTest& ready, const CollectionPlace& hint);

// The worlds of one long ride: those of the collection that are ready in a row, for the planned ones.
std::vector<std::string> worldChain(const Collection* collection, const std::vector<std::string>& planned,
                                    const WorldTest& ready);

}  // namespace pv::collections
