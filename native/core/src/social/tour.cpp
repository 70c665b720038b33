/*
 * Reads tours, their roads and their standings from JSON answers, and writes new tours and stage
 * reports back as JSON. Readers fill missing members with fallbacks instead of failing, and cap
 * the lists so that a huge answer stays bounded. readTourView joins the tour, the rider's own
 * results and the jersey boards into one view, which resultOf and nextStage then search. Stages
 * are counted from 0: a result's stage number is the index into the tour's stages.
 */
#include "pv/social/tour.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/races/groups.h"
#include "pv/social/rider_text.h"
#include "pv/tours/summary.h"

namespace pv::social {
namespace {

constexpr std::size_t mostRows = 1000;  // of any list in an answer

// The row type is deduced from read's return type; calling it on the list there is unevaluated and
// serves the type alone. Rows past mostRows are dropped without notice.
template <typename Read>
auto readRows(const Json& list, Read&& read) {
  std::vector<decltype(read(list))> rows;
  for (const Json& row : list.items()) {
    if (rows.size() == mostRows) break;
    rows.push_back(read(row));
  }
  return rows;
}

// A boolean counts as 1 or 0, and what is neither boolean nor number counts as 0.
double number(const Json& value) {
  if (value.type() == Json::Bool) return value.asBool().value_or(false);
  return value.asNumber().value_or(0);
}

TourResult readResult(const Json& row) {
  return {.stage = toInt32(number(row["stage"])),
          .category = riderText(row["category"], longestName, "C"),
          .timeS = number(row["timeS"]),
          .place = toInt32(number(row["place"])),
          .field = tours::readStageResult(row["field"])};
}

// With the hours also when there are none, so that a column of them lines up.
std::string hoursText(double seconds) {
  // Rounding comes before the split, so that seconds cannot show as 60: 59.6 becomes 0:01:00, and
  // 3725.4 becomes 1:02:05.
  const int whole = toInt32(std::round(seconds));
  return formatString("%d:%02d:%02d", whole / 3600, whole / 60 % 60, whole % 60);
}

std::string boardText(std::string_view kind, const Json& row) {
  if (kind == "gc")
    return std::to_string(toInt32(number(row["stages"]))) + " st  ·  " + hoursText(number(row["timeS"]));
  if (kind == "combative") return clockTextRounded(number(row["frontS"])) + " clear";
  // Any kind that is not named here falls to the "kom" member.
  return std::to_string(toInt32(number(row[kind == "points" ? "points" : "kom"]))) + " pts";
}

}  // namespace

// A time trial is named as such even when its size is not known. Otherwise an unknown size gives
// an empty kind rather than one worked out from meaningless distances.
std::string_view stageKindOf(const TourStage& stage) {
  if (stage.timeTrial) return "tt";
  return stage.sizeKnown ? tours::stageKind(stage.distanceM, stage.gainM) : std::string_view();
}

SocialTour readSocialTour(const Json& tour) {
  constexpr std::size_t mostStages = 100;
  const auto id = [](const Json& value) { return jsonStringOr(value, "").substr(0, longestId); };
  // Unlike number() above, this counts a boolean as 0.
  const auto count = [](const Json& value) { return toInt32(value.asNumber().value_or(0)); };
  SocialTour read;
  read.id = id(tour["id"]);
  read.title = riderText(tour["title"], longestTitle, "Tour");
  read.about = riderText(tour["about"], longestText);
  read.ownerName = riderText(tour["owner"]["name"], longestName, "A rider");
  read.groupId = id(tour["group"]["id"]);
  read.groupName = riderText(tour["group"]["name"], longestName);
  read.category = id(tour["you"]["category"]);
  read.official = tour["official"].asBool().value_or(false);
  read.mine = tour["owner"]["you"].asBool().value_or(false);
  // Going through 64 bits wraps a seed above the int32 range instead of losing bits: 4294967295
  // becomes -1.
  read.seed = static_cast<std::int32_t>(toInt64(tour["seed"].asNumber().value_or(0)));  // all 32 bits matter
  read.riders = count(tour["riders"]);
  read.stagesDone = count(tour["you"]["stagesDone"]);
  const std::vector<Json>& stages = tour["stages"].items();
  // Stages past the cap are cut from the end, so the indexes of those kept still match the stage
  // numbers in results.
  for (std::size_t i = 0; i < std::min(stages.size(), mostStages); ++i)
    read.stages.push_back({.world = id(stages[i]["world"]),
                           .title = riderText(stages[i]["title"], longestTitle),
                           .timeTrial = stages[i]["tt"].asBool().value_or(false)});
  return read;
}

std::vector<TourRoad> readTourRoads(const Json& answer) {
  return readRows(answer["roads"], [](const Json& road) {
    return TourRoad{.world = jsonStringOr(road["world"], "").substr(0, longestId),
                    .title = riderText(road["title"], longestTitle, "A road"),
                    .creatorName = riderText(road["creator"]["name"], longestName, "A rider"),
                    .mine = road["creator"]["you"].asBool().value_or(false)};
  });
}

TourView readTourView(const Json& answer) {
  TourView view;
  view.tour = readSocialTour(answer["tour"]);
  view.results = readRows(answer["results"], readResult);
  // Stable, so that several results for one stage keep the order of the answer; resultOf then
  // finds the first of them.
  std::ranges::stable_sort(view.results, {}, &TourResult::stage);
  const std::vector<std::string>& kinds = races::jerseyKinds();
  // Boards and jersey kinds are paired by index. There must be at least as many kinds as boards,
  // and their order decides which board lands where.
  for (std::size_t i = 0; i < view.boards.size(); ++i)
    view.boards[i] = readRows(answer["board"].get(kinds[i]), [&](const Json& row) {
      return BoardRow{riderText(row["name"], longestName, "A rider"), boardText(kinds[i], row),
                      row["you"].asBool().value_or(false)};
    });
  return view;
}

// The pointer reaches into view.results, so it lasts only as long as that vector is neither
// changed nor destroyed. Null means that the stage has no result.
const TourResult* resultOf(const TourView& view, std::size_t stage) {
  const auto found = std::ranges::find(view.results, static_cast<int>(stage), &TourResult::stage);
  return found == view.results.end() ? nullptr : &*found;
}

// The first stage without a result, even if later ones have theirs: results for stages 0 and 2
// give 1. When none is left the answer equals the number of stages, so check it before using it as
// an index.
std::size_t nextStage(const TourView& view) {
  std::size_t next = 0;
  while (next < view.tour.stages.size() && resultOf(view, next)) ++next;
  return next;
}

Json writeNewTour(const NewTour& tour) {
  Json stages = Json::array();
  for (const TourStage& stage : tour.stages) {
    // Title and time trial mark are sent only when they say something; readSocialTour takes their
    // absence as empty and false.
    Json row = Json::object().set("world", stage.world);
    if (!stage.title.empty()) row.set("title", stage.title);
    if (stage.timeTrial) row.set("tt", true);
    stages.push(row);
  }
  Json body = Json::object().set("title", tour.title).set("about", tour.about).set("stages", stages);
  if (!tour.groupId.empty()) body.set("group", tour.groupId);
  return body;
}

// A rider without a time is reported with 0 seconds. The field travels in the form that
// tours::writeStageResult makes, with the report's checks worked into it.
Json writeStageReport(const StageReport& report) {
  return Json::object()
      .set("stage", report.stage)
      .set("category", report.category)
      .set("timeS", report.rider.timeS.value_or(0))
      .set("bonusS", report.rider.bonusS)
      .set("points", report.rider.points)
      .set("kom", report.rider.kom)
      .set("frontS", report.rider.frontS)
      .set("place", report.rider.place)
      .set("field", tours::writeStageResult(report.field, report.checks));
}

}  // namespace pv::social
