/*
 * Follows the user by comparing him with companions_, the riders he last rode with. countApart
 * counts how long he has been clear of them, and watchRider makes an attack or a drop of it.
 * watchCaughtAndBridged uses the moment before to tell whether others came back to him or he rode
 * across to them. His current move stays in myMove_ until endMyMove files it, while drops and
 * bridges are recorded at once.
 */
#include <algorithm>
#include <cmath>
#include <iterator>

#include "pv/commentary/engine.h"

// The rider's own race: attacked, dropped, caught, bridged.
namespace pv::commentary {
namespace {

constexpr double togetherM = 25, worthTellingM = 60;
constexpr int certainS = 4;  // apart for so long means more than a gap that opens and closes
constexpr std::size_t mostMoves = 6;

bool contains(const std::vector<int>& riders, int rider) {
  return std::find(riders.begin(), riders.end(), rider) != riders.end();
}

}  // namespace

void Engine::watchRider() {
  const int mine = now_.clusterOf(me_);
  if (anyFinished() || !now_.myM || mine < 0) return;
  // Must run before the two tests below, which read the counters it updates.
  countApart(mine);
  const std::string* climb = nullptr;
  if (const auto name = now_.facts.find("climbName"); name != now_.facts.end())
    climb = std::get_if<std::string>(&name->second);
  if (aheadS_ >= certainS) {
    const ThreadPtr thread =
        openThread({.kind = "me-attack", .subject = me_, .startTime = now_.time, .leftBehind = companions_});
    fire(isTrue(now_.facts, "uphill") ? "me-attack-climb" : "me-attack", {}, {}, thread);
    opensTheClimb(me_);
    // A move under way is not replaced, so a second attack from the break still belongs to the
    // first move.
    if (!myMove_) {
      myMove_ = {.kind = "attack", .at = *now_.myM, .climb = {}, .leftBehind = companions_};
      if (climb) myMove_->climb = *climb;
    }
    // Clearing the companions makes sure one escape is told once; new ones are gathered below.
    companions_.clear();
    aheadS_ = 0;
  }
  if (behindS_ >= certainS) {
    // Losing his group only counts as dropped when the peloton is ahead of him. In any other case
    // the companions are just forgotten.
    if (now_.peloton >= 0 && now_.peloton < now_.myGroup) {
      fire("me-dropped", {}, {}, openThread({.kind = "me-dropped", .subject = me_, .startTime = now_.time}));
      recordNow("dropped");
    }
    companions_.clear();
    behindS_ = 0;
  }
  watchCaughtAndBridged(mine);
  const Riders& cluster = now_.clusters[static_cast<std::size_t>(mine)];
  // The list stays as it is while a counter runs, or the riders he is being compared with would be
  // replaced before the fourth count.
  if (aheadS_ == 0 && behindS_ == 0 && cluster.size() >= 3) {
    companions_ = cluster;
    std::erase(companions_, me_);
  }
}

void Engine::countApart(int myCluster) {
  const Riders& cluster = now_.clusters[static_cast<std::size_t>(myCluster)];
  int onRoad = 0, ahead = 0, behind = 0;
  bool together = false;
  for (const int companion : companions_) {
    // A single companion still in his cluster sets both counters back to 0.
    together |= contains(cluster, companion);
    const auto position = now_.positionOf(companion);
    onRoad += position.has_value();
    ahead += position && *position > *now_.myM;
    behind += position && *position < *now_.myM;
  }
  // All companions on the road must be behind him. With three behind and one ahead, neither
  // counter runs. Those without a position are ignored.
  aheadS_ = onRoad > 0 && !together && behind == onRoad ? aheadS_ + 1 : 0;
  behindS_ = onRoad > 0 && !together && ahead == onRoad ? behindS_ + 1 : 0;
}

void Engine::watchCaughtAndBridged(int myCluster) {
  const Riders& cluster = now_.clusters[static_cast<std::size_t>(myCluster)];
  // Nobody is caught by those who got away with him, when the break strings out.
  const auto caughtBy = [&, file = fileOf(me_)](int rider) {
    return contains(file, rider) && !contains(breakAtFormation_, rider);
  };
  // Who is joined in the break isn't caught. Who falls out of it is, long before the others.
  const bool away = now_.breakaway && contains(*now_.breakaway, me_);
  // Falling back to the peloton's cluster or further ends his move, even if nobody he left behind
  // has reached him.
  const bool fellBack =
      now_.breakaway && contains(breakAtFormation_, me_) && myCluster >= now_.pelotonCluster;
  if (myMove_ && !away && (fellBack || std::ranges::any_of(myMove_->leftBehind, caughtBy))) {
    fire("me-caught");
    // Also takes him out of breakAtFormation_, so breakIsOver doesn't tell his capture a second
    // time.
    endMyMove(*now_.myM, true);
  }
  const int last = before_ ? before_->clusterOf(me_) : -1;
  if (last < 0) return;
  const Riders& clusterBefore = before_->clusters[static_cast<std::size_t>(last)];
  Riders joined;
  // Joined are those now in his cluster who were outside it a moment ago and more than 25 m ahead.
  // Riders coming up from behind don't count.
  std::ranges::copy_if(cluster, std::back_inserter(joined), [&](int rider) {
    const auto position = before_->positionOf(rider);
    return rider != me_ && !contains(clusterBefore, rider) && position &&
           *position - *before_->myM > togetherM;
  });
  // Who sits in the bunch hasn't ridden across when it catches somebody, nor who lost the wheel for a moment.
  if (joined.size() >= 2 && last != before_->pelotonCluster && gapAheadM_ >= worthTellingM) nearing_ = joined;
  // Only after the test above has used the gap may it be reset.
  if (!joined.empty()) gapAheadM_ = 0;
  if (myCluster > 0) {
    const Riders& next = now_.clusters[static_cast<std::size_t>(myCluster) - 1];
    if (contains(clusterBefore, next.back())) gapAheadM_ = 0;  // they rode off just now
    // Keeps the widest gap seen: one that shrinks from 80 m to 30 m stays 80, so the bridge still
    // passes the 60 m test when it closes.
    gapAheadM_ = std::max(gapAheadM_, *now_.positionOf(next.back()) - *now_.positionOf(cluster.front()));
  }
  // The last metres can take minutes, and some never close them.
  if (std::ranges::none_of(nearing_, [&](int rider) { return contains(cluster, rider); })) nearing_.clear();
  // nearing_ is kept from call to call until he really is with them.
  if (!isBack(me_, nearing_)) return;
  nearing_.clear();
  fire("me-bridge");
  recordNow("bridge");
}

void Engine::recordNow(const char* kind) {
  Move move{.kind = kind, .at = now_.myM.value_or(0)};
  if (const auto name = now_.facts.find("climbName"); name != now_.facts.end())
    move.climb = std::get<std::string>(name->second);
  recordMove(std::move(move));
}

void Engine::recordMove(Move move) {
  move.at = std::floor(move.at + 0.5);
  move.lastedM = std::floor(move.lastedM + 0.5);
  // The first six moves are kept, later ones are discarded.
  if (moves_.size() < mostMoves) moves_.push_back(std::move(move));
}

// Does nothing without a current move, so callers needn't check. A move from 40,500 m that ends at
// 42,000 m lasted 1,500 m.
void Engine::endMyMove(double distance, bool caught) {
  if (!myMove_) return;
  recordMove({.kind = myMove_->kind,
              .at = myMove_->at,
              .climb = myMove_->climb,
              .lastedM = distance - myMove_->at,
              .caught = caught});
  myMove_.reset();
  if (caught) std::erase(breakAtFormation_, me_);
}

}  // namespace pv::commentary
