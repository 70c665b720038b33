#include "pv/collections/collection.h"

#include <algorithm>

#include "pv/base/number.h"

namespace pv::collections {
namespace {

std::string text(const Json& object, const char* key, std::string_view fallback = "") {
  return object[key].asString().value_or(std::string(fallback));
}

double number(const Json& object, const char* key) {
  return object[key].asNumber().value_or(0);
}

std::optional<double> plainNumber(const Json& object, const char* key) {
  return object[key].type() == Json::Number ? object[key].asNumber() : std::nullopt;
}

StagePoint readPoint(const Json& object) {
  return {.name = text(object, "name"),
          .kind = text(object, "kind"),
          .lat = number(object, "lat"),
          .lon = plainNumber(object, "lon").value_or(number(object, "lng")),
          .gapM = number(object, "gapM")};
}

Stage readStage(const Json& object) {
  Stage stage;
  stage.id = text(object, "id");
  stage.world = text(object, "world");
  stage.title = text(object, "title", stage.id);
  stage.state = text(object, "state", "planned");
  stage.distanceM = number(object, "distanceM");
  stage.ascentM = number(object, "ascentM");
  stage.start = readPoint(object["start"]);
  stage.end = readPoint(object["end"]);
  stage.prev = text(object, "prev");
  stage.next = text(object, "next");
  return stage;
}

}  // namespace

std::optional<Collection> readCollection(const Json& document) {
  Collection collection;
  collection.id = text(document, "id");
  if (text(document, "format") != "pelvantir-collection/1" || collection.id.empty()) return {};
  collection.title = text(document, "title", collection.id);
  collection.location = text(document, "location");
  collection.blurb = text(document, "blurb");
  collection.kind = text(document, "kind", "stages");
  collection.course = text(document, "course");
  collection.revision = toInt32(number(document, "revision"));
  collection.distanceM = number(document, "distanceM");
  collection.ascentM = number(document, "ascentM");
  const Json stages = document["stages"];
  for (const Json& item : stages.items()) {
    if (!text(item, "id").empty()) collection.stages.push_back(readStage(item));
  }
  if (collection.stages.empty()) return {};
  return collection;
}

std::vector<IndexEntry> readCollectionsIndex(const Json& document) {
  std::vector<IndexEntry> entries;
  if (text(document, "format") != "pelvantir-collections/1") return entries;
  const Json items = document["collections"];
  for (const Json& item : items.items()) {
    const std::string id = text(item, "id"), url = text(item, "url");
    if (id.empty() || url.empty()) continue;
    entries.push_back({.id = id, .url = url});
  }
  return entries;
}

bool isRidable(const Stage& stage) {
  return !stage.world.empty() && stage.state == "published";
}

const Stage* findStage(const Collection& collection, std::string_view id) {
  const auto found = std::find_if(collection.stages.begin(), collection.stages.end(),
                                  [&](const Stage& s) { return s.id == id; });
  return found == collection.stages.end() ? nullptr : &*found;
}

const Stage* firstStageOnWorld(const Collection& collection, std::string_view world) {
  if (world.empty()) return nullptr;
  const auto found = std::find_if(collection.stages.begin(), collection.stages.end(),
                                  [&](const Stage& s) { return s.world == world; });
  return found == collection.stages.end() ? nullptr : &*found;
}

const Stage* nextStage(const Collection& collection, std::string_view stageId) {
  const Stage* stage = findStage(collection, stageId);
  const Stage* next = stage && !stage->next.empty() ? findStage(collection, stage->next) : nullptr;
  return next && next->id != stage->id && isRidable(*next) ? next : nullptr;
}

std::vector<double> stageOffsets(const Collection& collection) {
  std::vector<double> offsets;
  double at = 0;
  for (const Stage& stage : collection.stages) {
    offsets.push_back(at);
    at += stage.distanceM;
  }
  return offsets;
}

}  // namespace pv::collections
