#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// A long journey through several worlds, one stage after the other. Distances in metres.
namespace pv::collections {

// Where a stage begins or ends.
struct StagePoint {
  std::string name, kind;
  double lat = 0, lon = 0;
  double gapM = 0;  // from here to the start of the next stage
};

struct Stage {
  std::string id;
  std::string world;  // "": has none yet
  std::string title;
  std::string state;  // "published"; all else can't be ridden
  double distanceM = 0, ascentM = 0;
  StagePoint start, end;
  std::string prev, next;  // ids in the same collection
};

struct Collection {
  std::string id, title, location, blurb;
  std::string kind;    // "stages", "loop": the last one leads to the first again
  std::string course;  // a world that has the whole journey in one
  int revision = 0;
  double distanceM = 0, ascentM = 0;
  std::vector<Stage> stages;  // at least one
};
std::optional<Collection> readCollection(const Json& document);

// What there is to fetch.
struct IndexEntry {
  std::string id, url;
};
std::vector<IndexEntry> readCollectionsIndex(const Json& document);

// --- which stages there are. Pointers live as long as the collection. ---

bool isRidable(const Stage& stage);
const Stage* findStage(const Collection& collection, std::string_view id);
const Stage* firstStageOnWorld(const Collection& collection, std::string_view world);
const Stage* nextStage(const Collection& collection,
                       std::string_view stageId);                // null when it can't be ridden
std::vector<double> stageOffsets(const Collection& collection);  // from the journey's start to each stage's

}  // namespace pv::collections
