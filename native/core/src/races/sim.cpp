/*
 * Moves the simulated riders of a race, time trial or group ride forward in fixed steps. In tick
 * each rider first chooses power and a lateral target, then drag from the riders around it is
 * worked out, and only then do speed, distance and lateral position change. With options.physical
 * riders also have bodies: holdBehind stops them lengthwise and moveLaterally sideways. Users are
 * only read here; their own movement comes from outside. The vectors order_ and distancesBefore_
 * are working storage that is refilled within a tick.
 */
#include "pv/races/sim.h"

#include <algorithm>
#include <cmath>

#include "pv/races/field.h"

namespace pv::races {

namespace {

constexpr double edge = RaceSim::roadHalfWidth;
constexpr double infinity = std::numeric_limits<double>::infinity();

// Towards dx with at most this speed, braking in time.
double steeringSpeed(double dx, double fastest, double acceleration) {
  const double away = std::abs(dx);
  // The square root is the highest speed from which the rider can still stop in time: at 0.25 m
  // and 0.5 m/s² it is 0.5 m/s. Within 2 cm a linear rule takes over, because the root falls too
  // steeply there and the rider would swing around its target.
  const double speed = std::min(fastest, away < 0.02 ? 2 * away : std::sqrt(2 * acceleration * away));
  return dx < 0 ? -speed : speed;
}

}  // namespace

RaceSim::RaceSim(const std::vector<const Persona*>& field, std::uint32_t seed, CourseProfile profile,
                 const std::vector<double>& startTimes, SimOptions wanted)
    : ttMode(!startTimes.empty()), options(wanted), course(std::move(profile)) {
  // Start times mean a time trial, where riders set off one by one, so a group ride is switched
  // off.
  options.groupRide = options.groupRide && !ttMode;
  finishDistance = course.laps * course.lapLength;
  const double height = course.altitude / 8500;
  // The first terms of the series for exp(-height) approximate how air thins out: 850 m gives 0.1
  // and so 1.225 * 0.905, about 1.109.
  airDensity = 1.225 * (1 - height + height * height / 2);

  for (std::size_t i = 0; i < field.size(); ++i) {
    const Persona& persona = *field[i];
    BotState bot;
    // Only the address is stored, so the personas in field have to outlive the simulation.
    bot.persona = &persona;
    // Seeding by persona id gives each persona its own random sequence, whatever its place in the
    // field.
    bot.rng = subSeed(seed, persona.id);
    bot.ftp = persona.ftp;
    bot.mass = persona.kg + 8;
    bot.wBalance = persona.wprime;
    bot.side = static_cast<int>(i % 2);
    if (options.bodySizes) {
      const BodyFactors body = bodyFactors(persona.kg, persona.heightCm);
      bot.length = 1.8 * body.scale;
      if (options.physical) {
        bot.scale = body.scale;
        bot.build = body.build;
      }
    }
    if (ttMode) {
      // Riders beyond the end of the list start at 0.
      bot.startTime = i < startTimes.size() ? startTimes[i] : 0;
    } else {
      // The grid has three riders to a row, behind the line: rider 4 stands in row 1, column 1, at
      // -3 m in the middle of the road.
      const int row = static_cast<int>(i / 3), column = static_cast<int>(i % 3);
      bot.distance = -0.5 - 2.5 * row;
      bot.lateral = (column - 1) * (options.physical ? 0.9 : 0.8);
      // The left column takes side 0 and the right one side 1; the middle column alternates by
      // row, which keeps the two sides about equally long.
      if (options.physical) bot.side = column == 1 ? row % 2 : column / 2;
    }
    bot.targetLateral = bot.committedLateral = bot.lateral;
    bots.push_back(bot);
  }
}

double BotState::sustainable(double raceTime) const {
  // Fatigue lowers the sustainable power linearly, down to 60% of ftp: a fade of 0.05 leaves 90%
  // after two hours.
  return std::max(0.6, 1 - raceTime / 3600 * persona->fade) * ftp;
}

// Power above the sustainable level drains wBalance in full, while power below it refills only 60%
// of the difference, up to wprime. The balance may fall below zero, and callers test for that to
// limit the effort.
void BotState::spend(double watts, double sustainableWatts) {
  power = watts;
  if (power > sustainableWatts) {
    wBalance -= (power - sustainableWatts) * RaceSim::tickS;
  } else {
    wBalance = std::min(persona->wprime, wBalance + 0.6 * (sustainableWatts - power) * RaceSim::tickS);
  }
}

double BotState::halfWidth() const {
  return std::max(0.42 * scale + 0.35, 0.6 * scale * build);
}

// After the finish a rider keeps its line and pedals gently for 150 m, then coasts.
void RaceSim::rollOut(BotState& bot) const {
  const double sustainable = bot.sustainable(raceTime);
  bot.targetLateral = bot.lateral;
  bot.spend(bot.distance < finishDistance + 150 ? 0.4 * sustainable : 0, sustainable);
}

double RaceSim::requiredPower(const BotState& bot, double targetSpeed, double grade, bool cobbles) const {
  const double slope = grade / 100, along = std::sqrt(1 + slope * slope);
  const double weight = bot.mass * 9.81;
  // Adds air drag, gravity and rolling resistance to the force that closes half of the speed
  // difference per second. For 80 kg, being 1 m/s too slow costs 40 N, or 400 W at 10 m/s. The
  // result is negative when braking would be needed.
  const double force = 0.5 * bot.persona->cda * bot.dragFactor * airDensity * targetSpeed * targetSpeed +
                       0.5 * bot.mass * (targetSpeed - bot.speed) + weight * slope / along +
                       (cobbles ? 3 : 1) * 0.004 * weight / along;
  return std::max(targetSpeed, 1.0) * force;
}

void RaceSim::tick(Users users) {
  // Groups and pace come first, because the riders' decisions below read them.
  if (!ttMode) analyseGroups(users);
  if (options.groupRide) updateGroupPace(users);
  const int count = static_cast<int>(bots.size());
  for (int i = 0; i < count; ++i) {
    if (!onRoad(i)) continue;
    options.groupRide ? stepGroupRider(i, users) : stepRacer(i, users);
  }
  if (options.physical) steer(users);
  // Drag is worked out from where everybody stands before anyone moves, so it doesn't depend on
  // the riders' order. Decisions above still used the factor of the tick before.
  draft(users);

  distancesBefore_.clear();
  for (const BotState& bot : bots) distancesBefore_.push_back(bot.distance);
  if (options.physical) {
    for (BotState& bot : bots) {
      if (started(bot)) accelerate(bot);
    }
    // Everybody has to have moved along the road already, as the new positions are compared with
    // distancesBefore_.
    holdBehind(users);
  }
  for (int i = 0; i < count; ++i) {
    if (!onRoad(i)) continue;
    BotState& bot = bots[static_cast<std::size_t>(i)];
    if (options.physical) {
      moveLaterally(i, users);
    } else {
      accelerate(bot);
      moveFreely(bot);
    }
    finishIfThere(i);
  }
  // The clock advances last; finishIfThere counts on raceTime still being the start of this tick.
  ++tickCount;
  raceTime += tickS;
}

void RaceSim::analyseGroups(Users users) {
  constexpr double splitM = 25;
  // A run of riders with no gap over splitM between neighbours; front and last are the distances
  // of its two ends.
  struct Group {
    double front, last;
    double bestWkg = 0;
    int size = 0;
    bool wantsLeadout = false;
  };
  order_.clear();
  for (int i = 0; i < riderCount(users); ++i) {
    // Finished bots drop out so that they don't join groups together, but users always count.
    if (!isBot(i) || bots[static_cast<std::size_t>(i)].mode != BotMode::finished) order_.push_back(i);
  }
  std::sort(order_.begin(), order_.end(), [&](int a, int b) {
    const double at = rider(a, users).distance, bt = rider(b, users).distance;
    return at != bt ? at > bt : a < b;
  });

  std::vector<Group> groups;
  std::vector<std::size_t> groupOf(bots.size());
  for (const int i : order_) {
    const double distance = rider(i, users).distance;
    if (groups.empty() || groups.back().last - distance > splitM) groups.push_back({distance, distance});
    Group& group = groups.back();
    group.last = distance;
    ++group.size;
    if (!isBot(i)) {
      group.bestWkg = infinity;  // nobody knows what a user can do
      continue;
    }
    const BotState& bot = bots[static_cast<std::size_t>(i)];
    group.bestWkg = std::max(group.bestWkg, bot.ftp / bot.mass);
    group.wantsLeadout = group.wantsLeadout || bot.persona->leadWanted >= 1;
    groupOf[static_cast<std::size_t>(i)] = groups.size() - 1;
  }

  for (std::size_t i = 0; i < bots.size(); ++i) {
    BotState& bot = bots[i];
    // Infinity means that there is no group on that side. The resets also apply to finished bots,
    // which have no valid entry in groupOf and are skipped next.
    bot.gapAhead = bot.gapBehind = infinity;
    bot.bestWkgAhead = 0;
    bot.sizeBehind = 0;
    bot.groupSize = 1;
    bot.groupWantsLeadout = false;
    if (bot.mode == BotMode::finished) continue;
    const std::size_t g = groupOf[i];
    bot.groupSize = groups[g].size;
    bot.groupWantsLeadout = groups[g].wantsLeadout;
    if (g > 0) {
      // Gaps between groups run from the tail of one to the front of the other, not from the rider
      // itself.
      bot.gapAhead = groups[g - 1].last - groups[g].front;
      bot.bestWkgAhead = groups[g - 1].bestWkg;
    }
    if (g + 1 < groups.size()) {
      bot.gapBehind = groups[g].last - groups[g + 1].front;
      bot.sizeBehind = groups[g + 1].size;
    }
  }
}

void RaceSim::draft(Users users) {
  for (BotState& bot : bots) {
    bot.dragFactor = 1;
    if (ttMode) continue;
    DraftSum sum;  // a rider is no wheel for itself: the gap is 0
    for (const BotState& other : bots) {
      sum.add(draftShare(other.distance - bot.distance, other.lateral - bot.lateral));
    }
    for (const SimRider& user : users) {
      sum.add(draftShare(user.distance - bot.distance, user.lateral - bot.lateral));
    }
    bot.dragFactor = sum.factor();
  }
}

void RaceSim::accelerate(BotState& bot) const {
  const double slope = gradeAt(course, bot.distance) / 100;
  const double along = std::sqrt(1 + slope * slope);
  const double rough = onCobbles(course, bot.distance) ? 3 : 1;
  const double weight = bot.mass * 9.81;
  // The lower bound of 0.5 m/s avoids dividing by zero at a standstill and limits the push there:
  // 300 W give at most 600 N.
  const double force = bot.power / std::max(bot.speed, 0.5) - weight * slope / along -
                       rough * 0.004 * weight / along -
                       0.5 * bot.persona->cda * bot.dragFactor * airDensity * bot.speed * bot.speed;
  // Speed stops at zero, so a steep climb can't roll a rider backwards.
  bot.speed = std::clamp(bot.speed + force / bot.mass * tickS, 0.0, 25.0);
  bot.distance += bot.speed * tickS;
}

// Nobody gets through the rider in front: whoever would is held a bicycle's length behind.
void RaceSim::holdBehind(Users users) {
  constexpr double slack = 0.05, space = 0.1;
  order_.clear();
  for (int i = 0; i < static_cast<int>(bots.size()); ++i) {
    if (onRoad(i)) order_.push_back(i);
  }
  const std::vector<double>& before = distancesBefore_;
  // Going from front to back by the old positions means that each bot ahead has its final distance
  // before the riders behind are held to it.
  std::sort(order_.begin(), order_.end(), [&](int a, int b) {
    const double at = before[static_cast<std::size_t>(a)], bt = before[static_cast<std::size_t>(b)];
    return at != bt ? at > bt : a < b;
  });
  for (std::size_t k = 0; k < order_.size(); ++k) {
    const auto i = static_cast<std::size_t>(order_[k]);
    BotState& bot = bots[i];
    double allowed = infinity, speed = 0;
    const auto hold = [&](const SimRider& other, double gapBefore, double next) {
      const double length = lengthClearance(bot, other);
      // With a length of 1.8 m, a rider who was 2 m behind is held 1.9 m behind the other's new
      // position. One who already overlapped at 1.2 m keeps that 1.2 m instead of being thrown
      // back.
      const double limit = gapBefore >= length - slack ? next - length - space : next - gapBefore;
      if (limit >= allowed) return;
      allowed = limit;
      speed = other.speed;
    };
    for (std::size_t a = 0; a < k; ++a) {
      const auto j = static_cast<std::size_t>(order_[a]);
      if (std::abs(bots[j].lateral - bot.lateral) >= lateralClearance(bot, bots[j])) continue;
      hold(bots[j], before[j] - before[i], bots[j].distance);
    }
    for (const SimRider& user : users) {
      const double gap = user.distance - before[i];
      if (gap < 0 || std::abs(user.lateral - bot.lateral) >= lateralClearance(bot, user)) continue;
      // Level with a user the rider keeps its place beside, whatever the gap was.
      const double next = user.distance + tickS * user.speed;
      hold(user, gap, next);
    }
    if (allowed >= bot.distance) continue;
    // Being held never moves a rider back from where the tick began.
    bot.distance = std::max(allowed, before[i]);
    bot.speed = std::min(bot.speed, speed);
  }
}

void RaceSim::moveFreely(BotState& bot) const {
  const double target = std::clamp(bot.targetLateral, -edge, edge);
  // Without smoothing the rider simply shifts by up to 0.175 m per tick.
  if (!options.smoothLateral) {
    bot.lateral += std::clamp(target - bot.lateral, -0.175, 0.175);
    return;
  }
  // Small changes of target are ignored to stop constant weaving; an exposed rider follows each
  // one.
  const bool moves = bot.exposed || std::abs(target - bot.committedLateral) > 0.3;
  if (moves) bot.committedLateral = target;
  const bool quick = moves && bot.exposed;
  const double acceleration = quick ? 1.4 : 0.5, fastest = quick ? 1.1 : 0.45;
  const double wanted = steeringSpeed(bot.committedLateral - bot.lateral, fastest, acceleration);
  bot.lateralVelocity +=
      std::clamp(wanted - bot.lateralVelocity, -tickS * acceleration, tickS * acceleration);
  bot.lateral += tickS * bot.lateralVelocity;
  if (std::abs(bot.lateral) <= edge) return;
  bot.lateral = std::clamp(bot.lateral, -edge, edge);
  bot.lateralVelocity = 0;
}

void RaceSim::moveLaterally(int index, Users users) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  const double target = std::clamp(bot.targetLateral, -edge, edge);
  const double off = std::abs(target - bot.committedLateral);
  // A rider who has almost stopped moving sideways also corrects smaller errors, above 0.1 m,
  // which the 0.3 m threshold would leave standing.
  const bool moves = bot.exposed || off > 0.3 || (std::abs(bot.lateralVelocity) < 0.01 && off > 0.1);
  if (moves) bot.committedLateral = target;
  const bool quick = moves && bot.exposed;
  const double acceleration = quick ? 0.7 : 0.25;
  // The sideways limit grows with forward speed, so a standing rider can't slide across the road.
  // At 5 m/s it is 0.5 m/s when quick and 0.25 m/s otherwise.
  const double fastest = quick ? std::min(0.1 * bot.speed, 0.7) : std::min(0.05 * bot.speed, 0.28);
  const double wanted = steeringSpeed(bot.committedLateral - bot.lateral, fastest, acceleration);
  bot.lateralVelocity +=
      std::clamp(wanted - bot.lateralVelocity, -tickS * acceleration, tickS * acceleration);
  const double proposed = bot.lateral + tickS * bot.lateralVelocity;

  double low = -edge, high = edge;
  for (int i = 0; i < riderCount(users); ++i) {
    if (i == index || !onRoad(i)) continue;
    const SimRider& other = rider(i, users);
    // Bots have already moved in this tick but users haven't, so a user's position is carried
    // forward by one tick.
    const double at = isBot(i) ? other.distance : other.distance + tickS * other.speed;
    if (std::abs(at - bot.distance) >= lengthClearance(bot, other)) continue;
    const double clearance = lateralClearance(bot, other);
    if (other.lateral >= bot.lateral) {
      high = std::min(high, other.lateral - clearance);
    } else {
      low = std::max(low, other.lateral + clearance);
    }
  }
  // Somebody who overlaps already stays where it is instead of being thrown aside.
  high = std::max(high, bot.lateral);
  low = std::min(low, bot.lateral);
  if (proposed > high) bot.lateralVelocity = std::min(bot.lateralVelocity, 0.0);
  if (proposed < low) bot.lateralVelocity = std::max(bot.lateralVelocity, 0.0);
  // The two lines that widen the range to the rider's own position also guarantee that low is not
  // above high, which clamp requires.
  bot.lateral = std::clamp(proposed, low, high);
}

void RaceSim::finishIfThere(int index) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  if (bot.mode == BotMode::finished || bot.distance < finishDistance) return;
  bot.mode = BotMode::finished;
  // Takes the overshoot off the end of the tick: 0.4 m past the line at 10 m/s means finishing
  // 0.04 s earlier. The lower bound on speed prevents a division by zero.
  bot.finishTime = raceTime + tickS - (bot.distance - finishDistance) / std::max(bot.speed, 0.1);
  finishOrder.push_back(index);
}

}  // namespace pv::races
