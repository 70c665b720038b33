/*
 * Steers simulated riders sideways around each other and around users. Each tick, steer walks
 * through the bots in index order and edits targetLateral, power and exposed; lateral itself is
 * only read here. It first applies room that another bot has asked for, then changeLine shortens
 * or mirrors a blocked move, letPass yields to faster users and keepApart separates riders who
 * already overlap. Requests pass between bots through the room fields, so a bot later in the order
 * follows one in the same tick and an earlier one in the next.
 */
#include <algorithm>
#include <cmath>

#include "pv/races/sim.h"

// How simulated riders get around each other. Whoever wants to change its line looks whether somebody is in
// the way, asks for room, and else waits behind or takes the other side.
namespace pv::races {

namespace {

constexpr double edge = RaceSim::roadHalfWidth;

// How long a move across the road takes.
double moveSeconds(double travel, double speed) {
  // At 10 m/s the sideways speed is 0.5 m/s, so 1 m takes 2 s. Below 3 m/s the floor of 0.15 m/s
  // holds, which also avoids a division by zero at a standstill.
  return std::min(6.0, travel / std::max(0.15, 0.05 * speed));
}

// The side on which self gets away from other.
double awayFrom(const SimRider& other, const SimRider& self) {
  return self.lateral >= other.lateral ? 1 : -1;
}

}  // namespace

void RaceSim::steer(Users users) {
  for (int i = 0; i < static_cast<int>(bots.size()); ++i) {
    BotState& bot = bots[static_cast<std::size_t>(i)];
    if (!started(bot) || bot.mode == BotMode::finished) continue;
    if (bot.roomTimer > 0) {
      bot.roomTimer -= tickS;
      // The request only counts where it lies farther in the asked direction than the bot's own
      // target, so it cannot pull back a bot that is already going farther.
      if ((bot.roomTarget - bot.targetLateral) * bot.roomDir > 0) bot.targetLateral = bot.roomTarget;
      if (bot.roomForExposed) bot.exposed = true;
    }
    if (options.groupRide) continue;
    changeLine(i, users);
    if (!isCommitted(bot)) letPass(bot, users);
    keepApart(i, users);
  }
}

void RaceSim::changeLine(int index, Users users) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  const double target = std::clamp(bot.targetLateral, -edge, edge);
  const double diff = target - bot.lateral;
  const int dir = diff > 0.05 ? 1 : diff < -0.05 ? -1 : 0;
  if (dir == 0) return;
  const int blocker = findBlocker(index, target, dir, users);
  if (blocker < 0 || (isBot(blocker) && askToMakeRoom(index, blocker, target, dir, users))) return;

  const SimRider& other = rider(blocker, users);
  const double limit = other.lateral - dir * lateralClearance(bot, other);
  // The move ends beside the blocker but does not turn backwards: from 0 toward 2, with the
  // blocker at 1 and a clearance of 0.8, the target becomes 0.2. With less room than the clearance
  // the bot holds its present line.
  bot.targetLateral = dir > 0 ? std::max(limit, bot.lateral) : std::min(limit, bot.lateral);
  if (other.distance - bot.distance <= -0.5) return;
  if (!bot.exposed) {
    bot.power *= 0.7;
    return;
  }
  // Only an exposed bot gets this far. It tries the same distance to the other side: at 0.2 with a
  // target of 1.0 the mirrored line is -0.6.
  const double mirrored = bot.lateral - diff;
  if (std::abs(mirrored) <= edge && findBlocker(index, mirrored, -dir, users) < 0)
    bot.targetLateral = mirrored;
}

// A user who comes from behind, faster, in the same line.
void RaceSim::letPass(BotState& bot, Users users) const {
  for (const SimRider& user : users) {
    const double behind = bot.distance - user.distance, faster = user.speed - bot.speed;
    const double length = lengthClearance(bot, user), clearance = lateralClearance(bot, user) + 0.1;
    // The user must still be behind and more than 0.3 m/s faster. The window grows with the speed
    // difference: with a length of 1.8 m and 2 m/s it reaches back 7.3 m.
    if (behind < length - 0.05 || faster <= 0.3 || behind > length + 1.5 + 2 * faster) continue;
    if (std::abs(user.lateral - bot.lateral) >= clearance) continue;
    const double aside = user.lateral + awayFrom(user, bot) * clearance;
    if (std::abs(aside) > edge ||
        std::abs(aside - user.lateral) <= std::abs(bot.targetLateral - user.lateral)) {
      continue;
    }
    bot.targetLateral = aside;
    bot.exposed = true;
  }
}

void RaceSim::keepApart(int index, Users users) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  const bool committed = isCommitted(bot);
  bool eased = false;
  for (int i = 0; i < riderCount(users); ++i) {
    if (i == index || !onRoad(i)) continue;
    const SimRider& other = rider(i, users);
    const double ahead = other.distance - bot.distance;
    if (std::abs(ahead) >= lengthClearance(bot, other)) continue;
    const double clearance = lateralClearance(bot, other) + (isBot(i) ? 0 : 0.1);
    if (std::abs(other.lateral - bot.lateral) >= clearance) continue;
    // The rear one of an overlapping pair eases. Of two bots level within 5 cm it is the one with
    // the higher index, so they do not both slow down and stay level. The flag keeps several
    // overlaps from cutting power more than once.
    if (!eased && (ahead > 0.05 || (std::abs(ahead) <= 0.05 && i < index))) {
      bot.power *= 0.7;
      eased = true;
    }
    // A committed bot eases like the others but holds its line.
    if (committed) continue;
    const double aside = other.lateral + awayFrom(other, bot) * clearance;
    if (std::abs(aside) <= edge &&
        std::abs(aside - other.lateral) > std::abs(bot.targetLateral - other.lateral)) {
      bot.targetLateral = aside;
    }
  }
}

// Whether both are beside each other at some time of the mover's way across the road.
bool RaceSim::inTheWay(int mover, int other, double moveTime, Users users) const {
  const SimRider& a = rider(mover, users);
  const SimRider& b = rider(other, users);
  const double length = lengthClearance(a, b);
  const double gap = b.distance - a.distance;
  const double projected = gap - (a.speed - b.speed) * moveTime;
  // Tests the whole span between the gap now and the gap after the move, so a rider who is passed
  // in between counts too. With a length of 1.8 m, a gap of 5 m closing at 2 m/s for 2 s ends at 1
  // m, below 2.3, and is in the way.
  return std::max(gap, projected) > -length && std::min(gap, projected) < length + 0.5;
}

int RaceSim::findBlocker(int mover, double target, int dir, Users users) const {
  const SimRider& bot = rider(mover, users);
  const double travel = (target - bot.lateral) * dir;
  const double moveTime = moveSeconds(travel, bot.speed);
  int blocker = -1;
  double nearest = std::numeric_limits<double>::infinity();
  for (int i = 0; i < riderCount(users); ++i) {
    if (i == mover || !onRoad(i)) continue;
    const SimRider& other = rider(i, users);
    const double offset = (other.lateral - bot.lateral) * dir;
    // Offsets are positive in the direction of the move, so riders on the other side or exactly in
    // line are left out. The nearest one wins, as the mover meets that one first.
    if (offset <= 0 || offset >= lateralClearance(bot, other) + travel || offset >= nearest) continue;
    if (!inTheWay(mover, i, moveTime, users)) continue;
    nearest = offset;
    blocker = i;
  }
  return blocker;
}

// Both indices must belong to bots, as they go straight into the bots array. A true result means
// that the mover may keep its target and the blocker has been told to move.
bool RaceSim::askToMakeRoom(int mover, int blocker, double target, int dir, Users users) {
  const BotState& bot = bots[static_cast<std::size_t>(mover)];
  BotState& other = bots[static_cast<std::size_t>(blocker)];
  if (other.mode == BotMode::finished || isCommitted(other)) return false;
  if (other.roomTimer > 0 && other.roomDir != dir) return false;
  const double lead = bot.distance - other.distance;
  if (lead < -0.5) return false;
  if (lead <= 0.5) {  // side by side: the one who means it, or else the stronger
    const bool stronger = bot.persona->surge > other.persona->surge + 0.1;
    // An exposed mover gets past one that is not exposed. If both are exposed, or neither is, it
    // needs the higher surge by more than 0.1.
    if (bot.exposed ? other.exposed && !stronger : other.exposed || !stronger) return false;
  }
  const double room = target + dir * lateralClearance(bot, other);
  if (std::abs(room) > edge) return false;

  const double travel = (room - other.lateral) * dir;
  const double moveTime = moveSeconds(travel, other.speed);
  for (int i = 0; i < riderCount(users); ++i) {
    if (i == mover || i == blocker || !onRoad(i)) continue;
    const SimRider& third = rider(i, users);
    const double offset = (third.lateral - other.lateral) * dir;
    if (offset <= 0 || offset >= lateralClearance(other, third) + travel) continue;
    // A third rider in the blocker's path ends the request, so pushes do not chain through a
    // bunch.
    if (inTheWay(blocker, i, moveTime, users)) return false;
  }
  other.roomTarget = room;
  // Each further request starts the 3 seconds anew; without one the blocker is free again once
  // they run out.
  other.roomTimer = 3;
  other.roomDir = dir;
  other.roomForExposed = bot.exposed;
  return true;
}

bool RaceSim::isCommitted(const BotState& bot) const {
  if (bot.mode == BotMode::attack || bot.mode == BotMode::surge || bot.mode == BotMode::sprint ||
      bot.mode == BotMode::leadout || bot.frontTime > 0) {
    return true;
  }
  if (bot.pullTimer > 0 && gradeAt(course, bot.distance) >= 3) return true;
  const double centre = bot.side == 1 ? 0.5 : -0.5;
  return options.groupRide && bot.mode != BotMode::swingOff && std::abs(bot.lateral - centre) <= 0.25;
}

}  // namespace pv::races
