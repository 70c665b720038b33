/*
 * Carries the commentary's memory, the tour stages ridden and the lines already heard, to and from
 * JSON, and puts moves and efforts into phrases. Readers fall back to 0, false, an empty text or
 * no value where a field can't be read, so an incomplete document still gives a result. Readers
 * and writers share their keys and have to be changed together, or stored values are lost.
 */
#include "pv/commentary/memory.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/commentary/words.h"

namespace pv::commentary {
namespace {

// Beyond this number the oldest entries go.
constexpr std::size_t mostStages = 400;

double number(const Json& object, const char* key) {
  const Json value = object[key];
  // A Bool counts as a number here: true gives 1, false 0.
  if (value.type() == Json::Bool) return value.asBool().value_or(false);
  return value.asNumber().value_or(0);
}

int integer(const Json& object, const char* key) {
  return toInt32(number(object, key));
}

std::string text(const Json& object, const char* key) {
  return object[key].asString().value_or("");
}

Json textOrNull(const std::optional<std::string>& value) {
  // Null stands for no value, so that it stays distinct from an empty text.
  return value ? Json(*value) : Json();
}

Move readMove(const Json& object) {
  return {.kind = text(object, "kind"),
          .at = number(object, "at"),
          .climb = object["climb"].asString(),
          .lastedM = number(object, "lastedM"),
          .caught = object["caught"].asBool().value_or(false)};
}

Json writeMove(const Move& move) {
  return Json::object()
      .set("kind", move.kind)
      .set("at", move.at)
      .set("climb", textOrNull(move.climb))
      .set("lastedM", move.lastedM)
      .set("caught", move.caught);
}

Effort readEffort(const Json& object) {
  return {.name = text(object, "name"),
          .hardS = number(object, "hardS"),
          .attacks = integer(object, "attacks"),
          .breakM = number(object, "breakM")};
}

Json writeEffort(const Effort& effort) {
  return Json::object()
      .set("name", effort.name)
      .set("hardS", effort.hardS)
      .set("attacks", effort.attacks)
      .set("breakM", effort.breakM);
}

// Writes the items in their order, each turned into JSON by the given function.
template <typename Item, typename Write>
Json list(const std::vector<Item>& items, Write write) {
  Json array = Json::array();
  for (const Item& item : items) array.push(write(item));
  return array;
}

}  // namespace

std::string moveText(const Move& move, bool imperial) {
  const std::string lasted = distanceText(move.lastedM, imperial);
  // Brings its own leading space, so that a phrase without a climb has no gap in it.
  const std::string on = move.climb ? " on " + *move.climb : "";
  if (move.kind == "attack") {
    // Short attacks are told without a distance. From 500 m on it is named, as in "and was caught
    // after" or "and stayed clear for".
    if (move.lastedM < 500) return "attacked" + on + (move.caught ? " but was brought back quickly" : "");
    return "attacked" + on + (move.caught ? " and was caught after " : " and stayed clear for ") + lasted;
  }
  if (move.kind == "break") return "spent " + lasted + " in the breakaway";
  if (move.kind == "summit") return "took the mountain points" + (move.climb ? " at " + *move.climb : "");
  if (move.kind == "sprint") return "won the intermediate sprint";
  if (move.kind == "dropped") return "lost contact" + on;
  if (move.kind == "bridge") return "bridged across" + on;
  // A kind not known here gives an empty text, which the caller has to expect.
  return move.kind == "win" ? "won the stage" : "";
}

// Only the first match is told, so the order ranks the efforts: 5200 m in the breakaway hides four
// attacks, and 300 s of hard riding hides two. Empty if nothing reaches its threshold.
std::string effortText(const Effort& effort, bool imperial) {
  if (effort.breakM >= 5000) return "spent " + distanceText(effort.breakM, imperial) + " in the breakaway";
  if (effort.attacks >= 3) return "attacked " + numberWord(effort.attacks) + " times";
  if (effort.hardS >= 300) return "spent " + durationText(effort.hardS) + " well above threshold";
  if (effort.attacks == 2) return "attacked twice";
  if (effort.hardS >= 60) return "spent " + durationText(effort.hardS) + " in the red";
  return effort.attacks == 1 ? "attacked once" : "";
}

TourHistoryStage readHistoryStage(const Json& object) {
  TourHistoryStage stage;
  stage.tour = text(object, "tour");
  stage.stage = integer(object, "stage");
  stage.world = text(object, "world");
  stage.place = integer(object, "place");
  stage.of = integer(object, "of");
  stage.gapS = number(object, "gapS");
  stage.timeS = number(object, "timeS");
  // An entry that isn't a text becomes an empty one, so the number of jerseys is kept.
  for (const Json& jersey : object["jerseys"].items())
    stage.jerseys.push_back(jersey.asString().value_or(""));
  stage.winner = object["winner"].asString();
  for (const Json& move : object["moves"].items()) stage.moves.push_back(readMove(move));
  stage.at = number(object, "at");
  // No array leaves efforts unset, while an empty array gives an empty list;
  // effortsOfTheStageBefore asks for that difference.
  if (const Json efforts = object["efforts"]; efforts.type() == Json::Array) {
    stage.efforts.emplace();
    for (const Json& effort : efforts.items()) stage.efforts->push_back(readEffort(effort));
  }
  return stage;
}

Json writeHistoryStage(const TourHistoryStage& stage) {
  Json object =
      Json::object()
          .set("tour", stage.tour)
          .set("stage", stage.stage)
          .set("world", stage.world)
          .set("place", stage.place)
          .set("of", stage.of)
          .set("gapS", stage.gapS)
          .set("timeS", stage.timeS)
          .set("jerseys", list(stage.jerseys, [](const std::string& jersey) { return Json(jersey); }))
          .set("winner", textOrNull(stage.winner))
          .set("moves", list(stage.moves, writeMove));
  // Left out when not above 0; the reader then gives 0 again.
  if (stage.at > 0) object.set("at", stage.at);
  // Written even when the list is empty, and left out only when it is unset, so both states
  // survive a round trip.
  if (stage.efforts) object.set("efforts", list(*stage.efforts, writeEffort));
  return object;
}

std::vector<TourHistoryStage> readTourHistory(const Json& document) {
  std::vector<TourHistoryStage> stages;
  for (const Json& stage : document["stages"].items()) stages.push_back(readHistoryStage(stage));
  return stages;
}

Json writeTourHistory(const std::vector<TourHistoryStage>& stages) {
  // readTourHistory doesn't look at the format, only at the stages.
  return Json::object()
      .set("format", "pelvantir-tour-history/1")
      .set("stages", list(stages, writeHistoryStage));
}

void addToHistory(std::vector<TourHistoryStage>& stages, TourHistoryStage stage) {
  // A stage ridden again replaces its old entry and moves to the end. The end matters:
  // effortsOfTheStageBefore looks only at the last entry.
  std::erase_if(stages, [&](const TourHistoryStage& old) {
    return old.tour == stage.tour && old.stage == stage.stage;
  });
  stages.push_back(std::move(stage));
  // With 401 stages the first one goes, and the newest 400 keep their order.
  if (stages.size() > mostStages) stages.erase(stages.begin(), stages.end() - mostStages);
}

HeardLines readHeardLines(const Json& document) {
  HeardLines heard;
  const Json lines = document["heard"];
  // A count that isn't a number becomes 0, but the id stays in the map.
  for (const auto& [id, count] : lines.members()) heard[id] = toInt32(count.asNumber().value_or(0));
  return heard;
}

Json writeHeardLines(const HeardLines& heard) {
  Json lines = Json::object();
  for (const auto& [id, count] : heard) lines.set(id, count);
  return Json::object().set("format", "pelvantir-commentary/1").set("heard", lines);
}

}  // namespace pv::commentary
