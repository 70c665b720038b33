/*
 * Steers the bots of a group ride, where the front riders take turns and the group waits for its
 * tail. Once per tick updateGroupPace sums up the whole field in pace, and then stepGroupRider
 * decides for each bot. It asks laneOf what is around the bot: with a wheel ahead the bot follows
 * it, without one leadPower sets the effort. After a while in front a bot swings off to the
 * outside, lets its lane pass and gets back in. The outcome is only power, targetLateral and
 * exposed; the movement itself happens later in the tick.
 */
#include <algorithm>
#include <cmath>

#include "pv/races/sim.h"

// Simulated riders who don't race: two lanes side by side, at a pace that the weakest can hold.
namespace pv::races {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

// A rider who has swung off or finished no longer marks where its lane has got to.
bool ridesInLane(const BotState& bot, int side) {
  return bot.side == side && bot.mode != BotMode::swingOff && bot.mode != BotMode::finished;
}

// What one rider sees of its lane.
struct Lane {
  double centre = 0;                // metres beside the road's middle
  const SimRider* wheel = nullptr;  // the nearest ahead within 25 m
  double gap = infinity;
  bool wheelIsUser = false;
  bool followed = false;
  bool passing = false;  // riders of the lane are beside or behind: no place to get back in yet
};

Lane laneOf(const RaceSim& sim, int index, RaceSim::Users users) {
  const BotState& bot = sim.bots[static_cast<std::size_t>(index)];
  Lane lane;
  lane.centre = bot.side == 0 ? -0.5 : 0.5;
  // Takes a rider only if it is nearer than the wheel found so far, and reports whether it did. Up
  // to 0.3 m ahead counts as level, not as a wheel.
  const auto consider = [&](const SimRider& other, double gap) {
    if (gap <= 0.3 || gap > 25 || gap >= lane.gap) return false;
    lane.wheel = &other;
    lane.gap = gap;
    return true;
  };
  for (int i = 0; i < static_cast<int>(sim.bots.size()); ++i) {
    const BotState& other = sim.bots[static_cast<std::size_t>(i)];
    // Riders who have swung off are ignored, so they neither serve as a wheel nor keep each other
    // from getting back in.
    if (i == index || other.side != bot.side || other.mode == BotMode::swingOff) continue;
    const double gap = other.distance - bot.distance;
    if (-gap > 0.3 && -gap <= 3) lane.followed = true;
    if (other.mode == BotMode::finished) continue;
    if (gap >= -30 && gap <= 1.5) lane.passing = true;
    consider(other, gap);
  }
  // Users come after the bots, so wheelIsUser is set only when a user is nearer than the bots
  // already considered.
  for (const SimRider& user : users) {
    if (std::abs(user.lateral - lane.centre) > 0.7 || user.distance < sim.pace.frontBotDistance - 30)
      continue;
    if (consider(user, user.distance - bot.distance)) lane.wheelIsUser = true;
  }
  return lane;
}

// At the front of its lane: the group's pace, unless a user leads, the tail is lost or the other lane is not
// level.
double leadPower(const RaceSim& sim, const BotState& bot, double power, double sustainable, double grade,
                 bool cobbles) {
  const GroupPace& pace = sim.pace;
  const auto powerFor = [&](double speed) { return sim.requiredPower(bot, speed, grade, cobbles); };
  const double toUser = pace.userAtFrontDistance - bot.distance;
  if (pace.userAtFront && toUser < 25) {
    // The bot closes 35% of the distance per second on top of the user's speed: 4 m behind a user
    // at 9 m/s it aims for 10.4 m/s.
    power = powerFor(toUser * 0.35 + pace.userAtFrontSpeed);
  } else if (pace.userAhead) {
    // With a user off the front the pace rises by up to 30%, but not beyond 105% of what the bot
    // can sustain.
    power = std::min(1.05 * sustainable, 1.3 * power);
  } else if (bot.distance < pace.frontBotDistance - 25) {
    power = std::max(power, 0.9 * sustainable);
  }

  if (sim.options.physical && !pace.userAtFront) {
    const BotState* beside = nullptr;
    for (const BotState& other : sim.bots) {
      // The other lane is represented by its foremost rider.
      if (ridesInLane(other, 1 - bot.side) && (!beside || other.distance > beside->distance)) beside = &other;
    }
    const double lead = beside ? beside->distance - bot.distance : infinity;
    if (lead > -1 && lead < 25) {
      // A lane 4 m behind one moving at 9 m/s aims for 10.2 m/s, limited to 105% of sustainable
      // power.
      const double level = std::min(1.05 * sustainable, powerFor(std::max(0.0, 0.3 * lead + beside->speed)));
      // Only who is clearly ahead eases: level riders who waited for each other would hardly set off.
      if (lead > 1)
        power = std::max(power, level);
      else if (lead < -0.5)
        power = std::min(power, level);
    }
  }
  if (pace.regrouping && bot.distance > pace.rearDistance + 15) {
    // On a climb the leader eases less, because gravity takes the speed away quickly there.
    const double share = grade > 2 ? 0.85 : 0.55;
    power = std::min(powerFor(share * pace.rearSpeed), share * power);
  }
  return power;
}

}  // namespace

void RaceSim::updateGroupPace(Users users) {
  double front = -infinity, rear = infinity, rearSpeed = 0;
  double frontBot = -infinity, rearBot = infinity, weakest = infinity;
  for (const BotState& bot : bots) {
    if (bot.mode == BotMode::finished) continue;
    if (bot.distance < rearBot) {
      rearBot = bot.distance;
      rearSpeed = bot.speed;
    }
    frontBot = std::max(frontBot, bot.distance);
    weakest = std::min(weakest, bot.sustainable(raceTime) / bot.mass);
  }
  const bool anyBot = frontBot > -infinity;
  front = frontBot;
  rear = rearBot;

  // These two values carry over from tick to tick and have to be saved before pace is reset.
  const double slowdown = pace.slowdown;
  const bool wasRegrouping = pace.regrouping;
  pace = {};
  bool dropped = false;
  for (const SimRider& user : users) {
    if (user.distance < rear) {
      rear = user.distance;
      rearSpeed = user.speed;
    }
    front = std::max(front, user.distance);
    if (!anyBot) continue;
    // More than 8 m ahead of the first bot a user is away; from there to 0.5 m behind it the user
    // leads the group. If several users do, the last in the list counts.
    if (user.distance > frontBot + 8) {
      pace.userAhead = true;
    } else if (user.distance >= frontBot - 0.5) {
      pace.userAtFront = true;
      pace.userAtFrontSpeed = user.speed;
      pace.userAtFrontDistance = user.distance;
    }
    if (user.distance < rearBot - 8) dropped = true;
  }
  const bool anybody = front > -infinity;
  pace.frontDistance = anybody ? front : 0;
  pace.rearDistance = anybody ? rear : 0;
  pace.rearSpeed = rearSpeed;
  pace.frontBotDistance = anyBot ? frontBot : 0;
  const double spread = pace.frontDistance - pace.rearDistance;
  // Two thresholds keep the state from flickering: with 20 riders regrouping begins above 58 m and
  // lasts until the spread is down to 38 m.
  pace.regrouping = spread > 1.4 * riderCount(users) + (wasRegrouping ? 10 : 30);
  // The pace drifts slowly, going from 1.0 to 0.6 in 800 ticks while a user is more than 8 m
  // behind the last bot, and recovers at the same rate.
  pace.slowdown = std::clamp(slowdown + (dropped ? -0.0005 : 0.0005), 0.6, 1.0);
  // Measuring by the weakest bot's sustainable watts per kilogram keeps the pace within reach of
  // the others.
  pace.targetWkg = anyBot ? 0.68 * weakest * pace.slowdown : 0;
}

void RaceSim::stepGroupRider(int index, Users users) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  bot.exposed = false;
  if (bot.mode == BotMode::finished) return rollOut(bot);

  const double sustainable = bot.sustainable(raceTime);
  const double grade = gradeAt(course, bot.distance);
  const bool cobbles = onCobbles(course, bot.distance);
  const bool fresh = bot.wBalance > 0;
  // Climbing adds 1.2% of power per percent of grade, up to 25%: a grade of 10 gives a factor of
  // 1.12.
  double power = pace.targetWkg * bot.mass * std::min(1.25, 1 + 0.012 * std::max(grade, 0.0));
  // Below -2% the effort fades out: a grade of -6 leaves 52%, and from about -10.3 nothing is
  // left.
  if (grade < -2) power *= std::max(0.0, 1 + 0.12 * (grade + 2));
  if (cobbles) power *= 1.05;

  const Lane lane = laneOf(*this, index, users);
  // This is -1 or 1 and points from the middle of the road to the lane's outer side.
  const double outside = 2 * lane.centre;
  if (bot.mode == BotMode::swingOff) {
    bot.modeTimer -= tickS;
    // While its body is still in the lane the bot keeps up its power and moves aside quickly, so
    // that those behind don't run into it. It eases only once it is clear.
    if (options.physical && std::abs(bot.lateral - lane.centre) < bot.halfWidth()) {
      bot.exposed = true;
    } else {
      power *= 0.72;
    }
    // It returns when nobody of the lane is beside or close behind, or after two minutes at the
    // latest.
    if (!lane.passing || bot.modeTimer <= 0) {
      bot.mode = BotMode::ride;
      bot.frontTime = 0;
    }
    bot.targetLateral = outside + lane.centre;
  } else if (lane.wheel) {
    // Distances are between the riders' centres, so half of each length comes off to get the free
    // space between the bicycles.
    const double space = lane.gap - (lane.wheel->length + bot.length) / 2;
    const double wheelSpeed = lane.wheel->speed;
    // The excess over the wanted gap becomes extra speed: 1 m too far back means 0.35 m/s faster
    // than the wheel, and never more than 2 m/s faster.
    const double speed = std::clamp((space - bot.persona->gap) * 0.35 + wheelSpeed, 0.0, wheelSpeed + 2);
    power = std::min(requiredPower(bot, speed, grade, cobbles), (fresh ? 1.3 : 1) * sustainable);
    bot.targetLateral = lane.wheelIsUser ? lane.wheel->lateral : lane.centre;
    // Closing in fast with under a metre left, the bot steps out beside the wheel.
    if (bot.speed > wheelSpeed + 0.5 && space < 1) {
      bot.exposed = true;
      bot.targetLateral = lane.centre + 0.6 * outside;
    }
    bot.frontTime = 0;
  } else {
    bot.frontTime += tickS;
    power = leadPower(*this, bot, power, sustainable, grade, cobbles);
    bot.targetLateral = lane.centre;
    // A turn lasts 30 s plus 30 s per unit of pull, so a pull of 1 gives a minute. With nobody
    // close behind to take over, the bot stays in front.
    if (lane.followed && bot.frontTime > 30 * bot.persona->pull + 30) {
      bot.mode = BotMode::swingOff;
      bot.modeTimer = 120;
      bot.frontTime = 0;
      bot.exposed = true;
      bot.targetLateral = outside + lane.centre;
    }
  }

  if (options.physical && bot.mode != BotMode::swingOff) {
    for (const SimRider& user : users) {
      const double gap = user.distance - bot.distance;
      const double clearance = lateralClearance(bot, user) + 0.1;
      // laneOf doesn't take users this far behind the front as a wheel, so they have to be passed.
      // The same 30 m limit in both places means that a user is either followed or ridden around.
      if (gap <= 0 || gap > 10 || user.distance >= pace.frontBotDistance - 30) continue;
      if (std::abs(user.lateral - lane.centre) >= clearance) continue;
      bot.targetLateral = user.lateral + clearance * outside;
      bot.exposed = true;
    }
  }
  // The last limit applies to each case above: half as much again as sustainable while wBalance
  // lasts, and hardly more than sustainable after that.
  bot.spend(std::max(0.0, std::min(power, (fresh ? 1.5 : 1.02) * sustainable)), sustainable);
}

}  // namespace pv::races
