#include "races/time_checks.h"

#include "pv/base/format.h"
#include "pv/base/ordinal.h"
#include "pv/tours/stage_tracker.h"
#include "ride/ride_hud.h"

namespace pvw {
namespace {

std::string checkPlace(const pv::tours::StagePlan& plan, std::size_t check, bool imperial) {
  return "Check " + std::to_string(check + 1) + " at " +
         pv::distanceText(plan.timeChecks[check], imperial, 1) + "  ·  ";
}

}  // namespace

TimeChecks::TimeChecks(const pv::tours::StagePlan& plan, bool imperial) {
  if (!plan.timeChecks.empty()) nextLine = checkPlace(plan, 0, imperial) + "nobody through yet";
}

std::vector<pv::Json> TimeChecks::update(const pv::tours::StageTracker& tracker, const Riders& riders,
                                         double now, bool imperial) {
  std::vector<pv::Json> passed;
  const pv::tours::StagePlan& plan = tracker.plan();
  const std::size_t count = plan.timeChecks.size();
  if (count == 0) return passed;
  const auto nameOf = [&](int rider) {
    const auto index = static_cast<std::size_t>(rider);
    return index < riders.names.size() ? riders.names[index] : std::string("You");
  };
  const std::vector<pv::tours::Times> times = tracker.timeCheckTimes(riders.startOffsets);
  const int me = tracker.riderCount() - 1;
  for (; next_ < count; ++next_) {
    const auto mine = pv::tours::placeAt(times[next_], me);
    if (!mine) break;
    const double time = *times[next_][static_cast<std::size_t>(me)];
    const std::string number = std::to_string(next_ + 1);
    const std::string place = pv::ordinalText(mine->place) + " of " + std::to_string(mine->timed) + "  ·  ";
    headline_ = "CHECK " + number + " OF " + std::to_string(count) + "  ·  " + pv::clockTextRounded(time);
    detail_ = "First through";
    summary = "Check " + number + ": first through";
    if (mine->bestOther) {
      const bool ahead = mine->gapS < 0;
      const std::string on = " on " + nameOf(*mine->bestOther);
      const std::string gap = pv::clockTextRounded(ahead ? -mine->gapS : mine->gapS);
      detail_ = place + (ahead ? "−" : "+") + gap + on;
      summary = "Check " + number + ": " + place + (mine->gapS <= 0 ? "fastest" : "+" + gap + on);
    }
    fastest_ = mine->place == 1;
    shownUntil_ = now + 10;
    passed.push_back(pv::Json::object()
                         .set("n", static_cast<double>(next_ + 1))
                         .set("place", mine->place)
                         .set("of", mine->timed)
                         .set("s", time)
                         .set("gap", mine->bestOther ? mine->gapS : 0));
  }
  nextLine.clear();
  if (next_ == count) return passed;
  const auto best = pv::tours::fastestAt(times[next_]);
  nextLine = checkPlace(plan, next_, imperial) +
             (best ? "best " + pv::clockTextRounded(best->time) + "  ·  " + nameOf(best->rider)
                   : "nobody through yet");
  return passed;
}

void TimeChecks::show(HudRace& hud, double now) const {
  hud.noticeHint = nextLine;
  if (now >= shownUntil_) return;
  hud.noticeTitle = headline_;
  hud.noticeText = detail_;
  hud.noticeGood = fastest_;
}

}  // namespace pvw
