#include <algorithm>
#include <cmath>

#include "pv/collections/progress.h"

// Which stretches of a journey an old ride covered, from what was saved of it.
namespace pv::collections {
namespace {

std::optional<double> finite(const Json& value) {
  const std::optional<double> number = value.type() == Json::Number ? value.asNumber() : std::nullopt;
  return number && std::isfinite(*number) ? number : std::nullopt;
}

class RideSpans {
 public:
  RideSpans(const Collection& collection, const Json& ride)
      : collection_(collection),
        ride_(ride),
        id_(*ride["id"].asString()),
        startMs_(*finite(ride["started_at"])),
        seconds_(finite(ride["duration_s"]).value_or(0)),
        metres_(finite(ride["distance_m"]).value_or(0)) {}

  std::vector<RiddenSpan> read() {
    const Json summary = ride_["summary"];
    if (summary["sittings"].type() == Json::Array) {
      readSittings(summary["sittings"]);
    } else {
      readEvents(summary["events"]);
    }
    return std::move(spans_);
  }

 private:
  enum class Ends { AsGiven, OnTheStage };  // small differences to the stage's ends are none

  double momentAt(const std::optional<double>& seconds) const {
    return startMs_ + 1000 * seconds.value_or(seconds_);
  }

  void add(const Stage* stage, double fromM, double toM, std::optional<double> timeS, double at, Ends ends) {
    if (!stage) return;
    if (ends == Ends::OnTheStage) {
      const double tolerance = std::max(0.005 * stage->distanceM, 200.0);
      if (fromM <= tolerance) fromM = 0;
      if (toM >= stage->distanceM - tolerance) toM = stage->distanceM;
    }
    if (!(fromM < toM)) return;
    if (timeS && !(*timeS > 0)) timeS.reset();
    spans_.push_back({.stage = stage->id,
                      .fromM = std::max(fromM, 0.0),
                      .toM = toM,
                      .timeS = timeS,
                      .at = at,
                      .rideKey = id_ + "/" + std::to_string(spans_.size())});
  }

  void readSittings(const Json& sittings) {
    for (const Json& sitting : sittings.items()) {
      const std::string collection = sitting["collection"].asString().value_or("");
      const std::optional<double> toM = finite(sitting["toM"]);
      if (sitting.type() != Json::Object || (!collection.empty() && collection != collection_.id) || !toM)
        continue;
      const auto id = sitting["stage"].asString();
      const Stage* stage = id ? findStage(collection_, *id) : nullptr;
      if (!stage) stage = firstStageOnWorld(collection_, sitting["world"].asString().value_or(""));
      add(stage, finite(sitting["fromM"]).value_or(0), *toM, finite(sitting["timeS"]),
          momentAt(finite(sitting["atS"])), Ends::AsGiven);
    }
  }

  // Each event says that a stage ended there, and how much of it was ridden.
  void readEvents(const Json& events) {
    double metresBefore = 0, secondsBefore = 0, metresTold = 0, secondsTold = 0;
    const Stage* last = nullptr;
    int count = 0;
    for (const Json& event : events.items()) {
      const std::string kind = event["kind"].asString().value_or("");
      const bool loop = kind == "loop";
      if (!loop && kind != "stage") continue;
      if (loop && !event["back"].asBool().value_or(false)) return;  // rode on, on the same stage
      const std::optional<double> atM = finite(event["atM"]), atS = finite(event["atS"]);
      double metres = atM.value_or(metresBefore) - metresBefore,
             seconds = atS.value_or(secondsBefore) - secondsBefore;
      if (!loop) {
        metres = finite(event["distanceM"]).value_or(metres);
        seconds = finite(event["timeS"]).value_or(seconds);
      }
      last = firstStageOnWorld(collection_, event["world"].asString().value_or(""));
      if (last)
        add(last, last->distanceM - metres, last->distanceM, seconds, momentAt(atS), Ends::OnTheStage);
      ++count;
      metresTold += metres;
      secondsTold += seconds;
      if (loop) return;
      secondsBefore = atS.value_or(secondsBefore + seconds);
      metresBefore = atM.value_or(metresBefore + metres);
    }
    if (count > 0) return addRest(last, metres_ - metresTold, seconds_ - secondsTold);
    if (const auto progress = finite(ride_["progress"])) addWholeRide(std::clamp(*progress, 0.0, 1.0));
  }

  // What was ridden after the last stage ended belongs to the next one.
  void addRest(const Stage* last, double metres, double seconds) {
    const Stage* next = last && !last->next.empty() ? findStage(collection_, last->next) : nullptr;
    if (!next || next->world.empty() || next->id == last->id || metres <= 0) return;
    add(next, 0, std::min(next->distanceM, metres), seconds, momentAt({}), Ends::OnTheStage);
  }

  void addWholeRide(double progress) {
    const std::string world =
        ride_["world_id"].asString().value_or(ride_["route_key"].asString().value_or(""));
    if (world.empty()) return;
    if (const Stage* stage = firstStageOnWorld(collection_, world)) {
      const double end = progress * stage->distanceM;
      return add(stage, end - metres_, end, seconds_, momentAt({}), Ends::OnTheStage);
    }
    if (collection_.course != world) return;
    const double end = progress * collection_.distanceM, start = std::max(0.0, end - metres_);
    double offset = 0;
    for (const Stage& stage : collection_.stages) {
      const double from = std::max(offset, start), to = std::min(offset + stage.distanceM, end);
      if (to > from) add(&stage, from - offset, to - offset, {}, momentAt({}), Ends::OnTheStage);
      offset += stage.distanceM;
    }
  }

  const Collection& collection_;
  const Json& ride_;
  const std::string id_;
  const double startMs_, seconds_, metres_;
  std::vector<RiddenSpan> spans_;
};

bool isDated(const Json& ride) {
  return ride["id"].asString() && finite(ride["started_at"]);
}

bool isBefore(const Json* a, const Json* b) {
  const double startA = *finite((*a)["started_at"]), startB = *finite((*b)["started_at"]);
  return startA != startB ? startA < startB : *(*a)["id"].asString() < *(*b)["id"].asString();
}

}  // namespace

std::vector<RiddenSpan> spansFromRide(const Collection& collection, const Json& ride) {
  const std::string source = ride["source"].asString().value_or("");
  const bool foreign = ride["_icu"] || ride["_imp"] || source == "intervals" || source == "import";
  if (!isDated(ride) || foreign || ride["deleted"].asBool().value_or(false)) return {};
  return RideSpans(collection, ride).read();
}

std::optional<Progress> progressWithHistory(const Collection& collection,
                                            const std::optional<Progress>& stored,
                                            const std::vector<Json>& rides) {
  std::vector<const Json*> order;
  for (const Json& ride : rides) {
    if (isDated(ride)) order.push_back(&ride);
  }
  std::stable_sort(order.begin(), order.end(), isBefore);
  std::optional<Progress> derived;
  for (const Json* ride : order) {
    for (const RiddenSpan& span : spansFromRide(collection, *ride)) {
      derived = applySpan(collection, derived ? std::move(*derived) : emptyProgress(collection), span);
    }
  }
  if (!stored || !derived || stored->timedToTheLine) return combineProgress(stored, derived);
  Progress timed = *stored;
  timed.timedToTheLine = true;
  for (auto& [id, stage] : timed.stages)
    if (const auto ridden = derived->stages.find(id); ridden != derived->stages.end() && ridden->second.bestTimeS)
      stage.bestTimeS = ridden->second.bestTimeS;
  return combineProgress(timed, derived);
}

}  // namespace pv::collections
