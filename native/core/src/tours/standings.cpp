/*
 * Adds stage results up into tour standings and derives from them who wears which jersey and who
 * starts when. addUp sums by rider id, rank orders those who finished all stages and writes their
 * rank back into the totals, and board sorts the other classifications with that rank as a
 * tie-break. So rank must run before board. The functions after computeStandings work from
 * finished lists.
 */
#include "pv/tours/standings.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>

#include "pv/base/random.h"
#include "pv/races/groups.h"

namespace pv::tours {
namespace {

struct Totals {
  std::string id;
  double timeS = 0;
  int stages = 0, placeSum = 0, wins = 0, points = 0, kom = 0;
  double frontS = 0;
  // Higher than a real rank, so that riders outside the general classification lose ties on the
  // boards.
  std::size_t gcRank = 1'000'000'000;
};

std::vector<Totals> addUp(const std::vector<StageResult>& stages) {
  std::vector<Totals> totals;
  std::map<std::string, std::size_t> places;
  for (const StageResult& stage : stages) {
    for (const StageRider& rider : stage.riders) {
      // The map holds indexes, because references into totals would break when it grows.
      const auto [known, isNew] = places.emplace(rider.id, totals.size());
      if (isNew) totals.push_back({.id = rider.id});
      Totals& sum = totals[known->second];
      // Without a place the stage isn't counted as finished and adds no time, but its points,
      // mountain points and seconds in front still count below.
      if (rider.place > 0) {
        ++sum.stages;
        sum.timeS += rider.gcTimeS.value_or(0) - rider.bonusS;
        sum.placeSum += rider.place;
        sum.wins += rider.place == 1;
      }
      sum.points += rider.points;
      sum.kom += rider.kom;
      sum.frontS += rider.frontS;
    }
  }
  // Equal times that were added up from different tenths differ in a last digit, which would decide.
  for (Totals& sum : totals)
    for (double* seconds : {&sum.timeS, &sum.frontS}) *seconds = std::round(*seconds * 1000) / 1000;
  return totals;
}

std::vector<GcEntry> rank(std::vector<Totals>& totals, std::size_t stageCount) {
  std::vector<Totals*> order;
  for (Totals& rider : totals) {
    // One unfinished stage is enough to be left out: with three stages, a rider with two stays on
    // the boards but gets no rank. No stages give an empty list.
    if (stageCount > 0 && static_cast<std::size_t>(rider.stages) == stageCount) order.push_back(&rider);
  }
  std::sort(order.begin(), order.end(), [](const Totals* a, const Totals* b) {
    // Equal times go to the lower sum of places, then to the id, so the order doesn't depend on
    // the input.
    return std::tie(a->timeS, a->placeSum, a->id) < std::tie(b->timeS, b->placeSum, b->id);
  });
  std::vector<GcEntry> gc;
  for (std::size_t i = 0; i < order.size(); ++i) {
    // The pointers lead into totals, which must not grow while they are in use.
    order[i]->gcRank = i;
    // The gap is rounded from the exact difference, so it can differ by a tenth from that of the
    // two rounded times.
    gc.push_back({order[i]->id, roundTenth(order[i]->timeS), roundTenth(order[i]->timeS - order[0]->timeS)});
  }
  return gc;
}

// value: what the board is about; wins break ties where they count.
template <typename Value>
std::vector<ClassificationEntry> board(const std::vector<Totals>& totals, double least, bool winsCount,
                                       Value value) {
  std::vector<const Totals*> order;
  for (const Totals& rider : totals) {
    if (value(rider) >= least) order.push_back(&rider);
  }
  const auto key = [&](const Totals* rider) {
    // Negated, because the smallest key comes first and the highest value has to lead. Rounding
    // waits until the entries are written, so it can't create ties.
    return std::make_tuple(-value(*rider), winsCount ? -rider->wins : 0, rider->gcRank,
                           std::string_view(rider->id));
  };
  std::sort(order.begin(), order.end(), [&](const Totals* a, const Totals* b) { return key(a) < key(b); });
  std::vector<ClassificationEntry> entries;
  for (const Totals* rider : order) entries.push_back({rider->id, roundTenth(value(*rider))});
  return entries;
}

}  // namespace

TourStandings computeStandings(const std::vector<StageResult>& stages) {
  std::vector<Totals> totals = addUp(stages);
  TourStandings standings;
  standings.stageCount = static_cast<int>(stages.size());
  standings.gc = rank(totals, stages.size());
  standings.pointsBoard = board(totals, 1, true, [](const Totals& rider) { return double(rider.points); });
  standings.komBoard = board(totals, 1, true, [](const Totals& rider) { return double(rider.kom); });
  // The value is in seconds here, so less than one second in front doesn't list a rider. Wins
  // don't break ties on this board.
  standings.combativeBoard = board(totals, 1, false, [](const Totals& rider) { return rider.frontS; });
  return standings;
}

std::vector<std::string> boardIds(const TourStandings& standings, std::string_view kind) {
  std::vector<std::string> ids;
  const auto add = [&](const auto& entries) {
    for (const auto& entry : entries) ids.push_back(entry.id);
  };
  if (kind == "gc") {
    add(standings.gc);
  } else {
    // A kind that isn't named here gets the combative board.
    add(kind == "points" ? standings.pointsBoard
        : kind == "kom"  ? standings.komBoard
                         : standings.combativeBoard);
  }
  return ids;
}

// One jersey per rider: the kinds take their turn in the order of jerseyKinds, and a rider already
// dressed is passed over for the next on that board. If the same rider leads the first two kinds,
// the second jersey goes to the next one down. A kind with nobody left has no entry.
std::map<std::string, std::string> jerseyHolders(const TourStandings& standings) {
  std::map<std::string, std::string> holders;
  std::set<std::string> dressed;
  for (const std::string& kind : races::jerseyKinds()) {
    for (const std::string& id : boardIds(standings, kind)) {
      if (!dressed.insert(id).second) continue;
      holders[kind] = id;
      break;
    }
  }
  return holders;
}

std::vector<StartSlot> timeTrialStartOrder(const std::vector<std::string>& field,
                                           const std::vector<GcEntry>& gc) {
  constexpr double apartS = 30;
  const auto rankOf = [&](const std::string& id) {
    return std::find_if(gc.begin(), gc.end(), [&](const GcEntry& entry) { return entry.id == id; }) -
           gc.begin();
  };
  std::vector<std::string> order = field;  // who isn't ranked has the highest number, and so starts first
  // Last in the ranking starts first: with A, B and C ranked in that order, C starts at 0 s, B at
  // 30 and A at 60. Unranked riders keep their order in field.
  std::stable_sort(order.begin(), order.end(),
                   [&](const auto& a, const auto& b) { return rankOf(a) > rankOf(b); });
  std::vector<StartSlot> slots;
  // The number of slots so far serves as the rider's position, so the first offset is 0.
  for (const std::string& id : order) slots.push_back({id, apartS * static_cast<double>(slots.size())});
  return slots;
}

// Depends on nothing but the two numbers, so a stage can be seeded without running those before
// it. Stage 0 mixes in 1, stage 4 mixes in 5.
std::uint32_t stageSeed(std::uint32_t tourSeed, int stage) {
  return hashMix(tourSeed, static_cast<std::uint32_t>(stage) + 1);
}

}  // namespace pv::tours
