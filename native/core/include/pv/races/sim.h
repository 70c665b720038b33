#pragma once
#include <algorithm>
#include <cstdint>
#include <limits>
#include <span>
#include <utility>
#include <vector>

#include "pv/base/random.h"
#include "pv/races/course.h"
#include "pv/races/persona.h"

// The race itself: simulated riders on a one-dimensional course, in steps of a quarter of a second. The same
// seed, course and inputs give the same race on every machine, bit for bit: nothing here may depend on the
// order of equal keys, and the order in which random numbers are drawn is part of the race.
namespace pv::races {

// Anybody on the road. Distances count from the start line of the race, laterals to the right of the road's
// middle.
struct SimRider {
  double distance = 0;
  double speed = 0;
  double lateral = 0;
  double scale = 1;  // of the body, see BodyFactors
  double build = 1;
  double length = 1.8;
};

// How far apart the middles of two riders must be, across the road or along it, so that they don't touch.
inline double lateralClearance(const SimRider& a, const SimRider& b) {
  const double bars = (0.42 * a.scale + 0.42 * b.scale) / 2 + 0.35;
  const double shoulders = (0.6 * a.scale * a.build + 0.6 * b.scale * b.build) / 2;
  return std::max(bars, shoulders);
}

inline double lengthClearance(const SimRider& a, const SimRider& b) {
  return (1.75 * a.scale + 1.75 * b.scale) / 2;
}

enum class BotMode : std::int32_t { ride, attack, surge, swingOff, sprint, finished, leadout };

struct BotState : SimRider {
  const Persona* persona = nullptr;
  RngState rng = 0;
  double ftp = 0;
  double mass = 0;  // with the bicycle
  double power = 0;
  double dragFactor = 1;
  double targetLateral = 0;

  BotMode mode = BotMode::ride;
  double modeTimer = 0;  // left of an attack, a surge or a swing-off
  double frontTime = 0;  // without a wheel within 25 m
  double pullTimer = 0;  // while above 0 the riders take turns at the front
  double wBalance = 0;   // joules
  double variation = 0;  // slow ups and downs of the power
  double variationTimer = 0;
  double attackCooldown = 0, surgeCooldown = 0;
  bool chasing = false;  // also: works in a break
  double chaseTimer = 0;
  bool leadoutDecided = false;
  double startTime = 0;
  double finishTime = -1;

  // What the groups on the road look like from here.
  double gapAhead = std::numeric_limits<double>::infinity();
  double bestWkgAhead = 0;
  double gapBehind = std::numeric_limits<double>::infinity();
  std::int32_t sizeBehind = 0;
  std::int32_t groupSize = 1;
  bool groupWantsLeadout = false;

  // Steering.
  bool exposed = false;  // leaves the line on purpose in this tick
  double committedLateral = 0;
  double lateralVelocity = 0;
  std::int32_t side = 0;   // the lane of a group ride: 0 left, 1 right
  double pullLateral = 0;  // where the last swing-off began
  double roomTimer = 0;    // makes room for somebody who passes
  double roomTarget = 0;
  std::int32_t roomDir = 0;
  bool roomForExposed = false;

  double sustainable(double raceTime) const;  // watts; less with every hour
  // Rides a tick with this power: what is above the sustainable comes out of W′, what is below refills it.
  void spend(double watts, double sustainableWatts);
  // How far its shoulders or bars reach to each side.
  double halfWidth() const;
};

struct SimOptions {
  bool smoothLateral = true;
  bool bodySizes = true;
  bool groupRide = false;  // not in a time trial
  bool physical = true;    // nobody rides through anybody
};

// The pace of a group ride, found anew in every tick.
struct GroupPace {
  bool regrouping = false;
  double targetWkg = 0;
  double frontDistance = 0, rearDistance = 0, rearSpeed = 0;
  double frontBotDistance = 0;
  bool userAhead = false, userAtFront = false;
  double userAtFrontSpeed = 0, userAtFrontDistance = 0;
  double slowdown = 1;  // below 1 while a user has been dropped
};

// How much of its drag a rider is spared by one who is gap metres ahead and offset metres aside.
inline double draftShare(double gap, double offset) {
  constexpr double reach = 8, width = 0.9;
  const double aside = std::abs(offset);
  if (gap <= 0.5 || aside >= width) return 0;
  const double space = gap > 1.8 ? gap - 1.8 : 0;
  if (space >= reach) return 0;
  double share = 0.38 / ((space / 1.6) * (space / 1.6) + 1);
  if (space > 6) share *= (reach - space) / 2;
  return (1 - (aside / width) * (aside / width)) * share;
}

// The drag that is left behind all riders together: the nearest wheel and a quarter of the second best.
class DraftSum {
 public:
  void add(double share) {
    if (share > best_) std::swap(share, best_);
    if (share > second_) second_ = share;
  }
  double factor() const { return 1 - std::min(0.45, best_ + 0.25 * second_); }

 private:
  double best_ = 0, second_ = 0;
};

class RaceSim {
 public:
  static constexpr double tickS = 0.25;
  static constexpr double roadHalfWidth = 2.2;

  using Users = std::span<const SimRider>;  // riders who are not simulated: in the way, but not moved

  // One start time for each rider makes a time trial.
  RaceSim(const std::vector<const Persona*>& field, std::uint32_t seed, CourseProfile profile,
          const std::vector<double>& startTimes, SimOptions wanted);

  void tick(Users users);

  bool started(const BotState& bot) const { return !ttMode || bot.startTime <= raceTime; }
  bool allFinished() const { return finishOrder.size() == bots.size(); }

  std::vector<BotState> bots;
  std::vector<std::int32_t> finishOrder;
  double raceTime = 0;
  std::int32_t tickCount = 0;
  bool ttMode = false;
  SimOptions options;
  CourseProfile course;
  double finishDistance = 0;
  double airDensity = 0;
  GroupPace pace;

  // The stages of a tick. Public for tests.
  void analyseGroups(Users users);
  void updateGroupPace(Users users);
  void stepRacer(int index, Users users);
  void stepGroupRider(int index, Users users);
  void steer(Users users);

  // What reaches the speed within some two seconds.
  double requiredPower(const BotState& bot, double targetSpeed, double grade, bool cobbles) const;

  // In every list about a race the simulated riders come first, the users last.
  int riderCount(Users users) const { return static_cast<int>(bots.size() + users.size()); }
  bool isBot(int index) const { return index < static_cast<int>(bots.size()); }
  const SimRider& rider(int index, Users users) const {
    const auto i = static_cast<std::size_t>(index);
    return i < bots.size() ? bots[i] : users[i - bots.size()];
  }
  bool onRoad(int index) const { return !isBot(index) || started(bots[static_cast<std::size_t>(index)]); }

 private:
  void rollOut(BotState& bot) const;  // behind the finish line

  // sim_steering.cpp
  int findBlocker(int mover, double target, int dir, Users users) const;
  bool inTheWay(int mover, int other, double moveTime, Users users) const;
  bool askToMakeRoom(int mover, int blocker, double target, int dir, Users users);
  bool isCommitted(const BotState& bot) const;
  void changeLine(int index, Users users);
  void letPass(BotState& bot, Users users) const;
  void keepApart(int index, Users users);

  // sim.cpp
  void draft(Users users);
  void accelerate(BotState& bot) const;
  void holdBehind(Users users);
  void moveFreely(BotState& bot) const;
  void moveLaterally(int index, Users users);
  void finishIfThere(int index);

  std::vector<double> distancesBefore_;  // kept between ticks
  std::vector<int> order_;
};

}  // namespace pv::races
