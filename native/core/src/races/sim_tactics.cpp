/*
 * Decides for one simulated racer and one tick how much power it puts out and which line it wants.
 * stepRacer builds a Racer on the stack, whose constructor takes stock of reserves, grade and
 * distance left. step then sets the tempo, finds the wheel ahead, settles whether to chase and
 * runs the current mode, which leaves its answer in watts_ and targetLateral. Timers, mode and
 * random state live in BotState and carry over to the next tick, while Racer's own fields last for
 * one tick only. The order matters, since later steps read tempo_, wheel_ and pullTimer as the
 * earlier ones left them.
 */
#include <algorithm>
#include <cmath>

#include "pv/races/sim.h"

// How a simulated racer decides in one tick: how hard to ride, and where.
namespace pv::races {

namespace {

constexpr double tick = RaceSim::tickS;

bool fights(BotMode mode) {
  return mode == BotMode::attack || mode == BotMode::surge || mode == BotMode::sprint ||
         mode == BotMode::leadout;
}

// One racer in one tick: what it sees, and what it makes of it.
class Racer {
 public:
  Racer(const RaceSim& sim, BotState& bot) : sim_(sim), bot_(bot), persona_(*bot.persona) {
    sustainable_ = bot.sustainable(sim.raceTime);
    remaining_ = sim.finishDistance - bot.distance;
    grade_ = gradeAt(sim.course, bot.distance);
    cobbles_ = onCobbles(sim.course, bot.distance);
    // An empty reserve takes precedence over the mode in the cap below, so even a sprinter gets no
    // more than 1.02 times the sustainable power.
    empty_ = bot.wBalance <= 0;
    freshness_ = bot.wBalance / persona_.wprime;
    // By the mode that it had when the tick began: a sprint takes a tick to get going.
    cap_ = (empty_ ? 1.02 : bot.mode == BotMode::sprint ? persona_.kick : 1.8) * sustainable_;
  }

  void step(int index, RaceSim::Users users) {
    vary();
    lookAround(index, users);
    if (sim_.ttMode) {
      rideAlone();
    } else {
      decideChase();
      race();
      if (wasRiding_) answerUsers(users);
    }
    // The modes may ask for more than the racer has; the limit is applied here, in one place.
    bot_.spend(std::max(0.0, std::min(cap_, watts_)), sustainable_);
  }

 private:
  void vary() {
    bot_.variationTimer -= tick;
    if (bot_.variationTimer <= 0) {
      bot_.variationTimer = 10;
      // Half of the old variation carries over, so the form drifts rather than jumps. With a vary
      // of 0.03, an old value of 0.02 and a draw of 0.75 the new one is 0.015 + 0.01 = 0.025.
      const double drawn = (2 * nextUnit(bot_.rng) - 1) * persona_.vary + 0.5 * bot_.variation;
      bot_.variation = std::clamp(drawn, -2 * persona_.vary, 2 * persona_.vary);
    }
    tempo_ = (std::max(grade_, 0.0) * persona_.climb + 1) * sustainable_ * persona_.tempo;
    // Downhill the effort fades by 0.12 for each unit of grade below -2: at -5 it is 0.64 of the
    // tempo, and from about -10.3 it is zero.
    if (grade_ < -2) tempo_ *= std::max(0.0, 1 + 0.12 * (grade_ + 2));
    if (cobbles_) tempo_ *= 1 + persona_.cobble;
    tempo_ *= 1 + bot_.variation;
  }

  void sprintWhenNear() {
    if (bot_.mode != BotMode::sprint && remaining_ < persona_.kickM) bot_.mode = BotMode::sprint;
  }

  void rideAlone() {
    sprintWhenNear();
    watts_ = 1.12 * tempo_;
    if (bot_.mode == BotMode::sprint) watts_ = (empty_ ? 1.05 : persona_.kick) * sustainable_;
    bot_.exposed = true;
    bot_.targetLateral = wheelGap_ < 8 ? beside(1) : persona_.lane;  // nobody may sit on a wheel here
  }

  void lookAround(int index, RaceSim::Users users) {
    for (int i = 0; i < sim_.riderCount(users); ++i) {
      if (i == index) continue;
      const SimRider& other = sim_.rider(i, users);
      const double gap = other.distance - bot_.distance;
      // Somebody counts as following only when close behind and nearly in line; rideInFront needs
      // this to tell a lone rider from one who tows others.
      if (-gap > 0.3 && -gap <= 3 && std::abs(other.lateral - bot_.lateral) < 1) followed_ = true;
      // The nearest rider ahead wins, whatever the line. Those less than 0.3 m ahead count as
      // level and give no wheel.
      if (gap <= 0.3 || gap > 25 || gap >= wheelGap_) continue;
      const BotState* bot = sim_.isBot(i) ? &sim_.bots[static_cast<std::size_t>(i)] : nullptr;
      if (bot && bot->mode == BotMode::finished) continue;
      wheelGap_ = gap;
      wheel_ = &other;
      wheelBot_ = bot;
    }
    far_ = !wheel_;
    loose_ = wheelGap_ > 6;
    space_ = wheelGap_;
    // Distances are between riders, so the bicycles' lengths come off: without body sizes a gap of
    // 2.5 m leaves 0.7 m. With no wheel the space stays infinite.
    if (wheel_) space_ -= sim_.options.bodySizes ? (wheel_->length + bot_.length) / 2 : 1.8;
  }

  void decideChase() {
    bot_.attackCooldown -= tick;
    bot_.surgeCooldown -= tick;
    bot_.pullTimer = std::max(0.0, bot_.pullTimer - tick);
    groupAhead_ = bot_.gapAhead <= 1000;
    const bool chasedBreak = bot_.gapBehind <= 1000 && bot_.groupSize > 1 && bot_.groupSize < bot_.sizeBehind;
    // A chase ends at once when its reason is gone, but a new one starts only at the draw every 15
    // seconds.
    if (!groupAhead_ && !chasedBreak) bot_.chasing = false;

    bot_.chaseTimer -= tick;
    if (bot_.chaseTimer <= 0) {
      bot_.chaseTimer = 15;
      if (bot_.mode != BotMode::sprint && remaining_ > persona_.kickM) {
        if (groupAhead_ && bot_.gapAhead > persona_.chaseGap && mayChase()) {
          bot_.chasing = persona_.chase > nextUnit(bot_.rng);
        } else if (chasedBreak && !groupAhead_) {
          bot_.chasing = persona_.breakWork > nextUnit(bot_.rng);
        }
      }
    }
    if (bot_.chasing) bot_.pullTimer = 15;
    // Turns at the front spread back through the line, a little shorter with every rider.
    if (wheelBot_) {
      // A fighting wheel counts as 6 seconds of pulling, so those behind it close up even if it
      // has no turn of its own. A chaser at 15 hands on 15 less one tick.
      const double left = fights(wheelBot_->mode) ? 6 : wheelBot_->pullTimer - tick;
      bot_.pullTimer = std::max(bot_.pullTimer, left);
    }
    sprintWhenNear();
  }

  bool mayChase() const {
    if (persona_.chaseWhen == "always") return true;
    if (persona_.chaseWhen == "late") return remaining_ < sim_.finishDistance / 2;
    // Somebody ahead is a threat from 97% of this racer's own power per mass: at 300 W and 75 kg
    // that is 3.88 W/kg. With any other word in chaseWhen the racer does not chase a group ahead.
    return persona_.chaseWhen == "threat" && bot_.bestWkgAhead >= 0.97 * bot_.ftp / bot_.mass;
  }

  void race() {
    switch (bot_.mode) {
      case BotMode::sprint:
        bot_.exposed = true;
        watts_ = (empty_ ? 1.05 : persona_.kick) * sustainable_;
        bot_.targetLateral = wheelGap_ < 4 ? beside(0.9) : bot_.lateral;
        return;
      case BotMode::attack:
        bot_.modeTimer -= tick;
        attack(cobbles_ ? 1 + persona_.cobble : 1);
        if (bot_.modeTimer <= 0 || empty_) endMove();
        return;
      case BotMode::leadout:
        return leadOut();
      case BotMode::surge:
        return surge();
      case BotMode::swingOff:
        return swingOff();
      case BotMode::ride:
        return ride();
      case BotMode::finished:
        return;
    }
  }

  // Users make no room, nor does anybody in a time trial: they are passed on the side that is nearer and has some.
  double beside(double share) const {
    // Needs a wheel, so callers check the gap, far_ or loose_ first. Behind a bot the persona's
    // own side decides; in the other cases share is ignored and the distance is 1 m.
    if (wheelBot_ && !sim_.ttMode) return wheel_->lateral + share * persona_.side;
    const double side = bot_.lateral < wheel_->lateral ? -1 : 1;
    return wheel_->lateral + (std::abs(wheel_->lateral + side) > RaceSim::roadHalfWidth ? -side : side);
  }

  void endMove() {
    bot_.mode = BotMode::ride;
    bot_.attackCooldown = 120;
  }

  void attack(double bonus) {
    bot_.exposed = true;
    watts_ = sustainable_ * persona_.attackPower * bonus;
    bot_.targetLateral = far_ || loose_ ? bot_.lateral : beside(1);
  }

  void leadOut() {
    bot_.exposed = true;
    watts_ = empty_ ? sustainable_ : (1.2 + 0.25 * persona_.leadout) * sustainable_;
    bot_.targetLateral = far_ || loose_ ? persona_.lane : beside(1);
    if (empty_) endMove();
  }

  double surgePower() const { return empty_ ? sustainable_ : 1.25 * sustainable_; }

  void surge() {
    bot_.exposed = true;
    bot_.modeTimer -= tick;
    watts_ = surgePower();
    // The surge is over when the wheel is less than a metre away, or when its time runs out.
    if (bot_.modeTimer <= 0 || space_ < 1) bot_.mode = BotMode::ride;
    bot_.targetLateral = far_ ? bot_.lateral : wheel_->lateral;
  }

  double pullPower() const { return (0.9 + 0.15 * persona_.pull) * tempo_; }

  void swingOff() {
    bot_.modeTimer -= tick;
    watts_ = 0.75 * tempo_;
    // It eases only when it is out of the way of those behind.
    if (sim_.options.physical && std::abs(bot_.lateral - bot_.pullLateral) < bot_.halfWidth()) {
      bot_.exposed = true;
      watts_ = pullPower();
    }
    if (bot_.modeTimer <= 0) bot_.mode = BotMode::ride;
  }

  void ride() {
    wasRiding_ = true;
    // The flag is set before the draw, so a racer gets one chance at a lead-out, whatever comes of
    // it. The window closes 200 m before its own sprint begins.
    if (!bot_.leadoutDecided && remaining_ < persona_.leadoutM && remaining_ > persona_.kickM + 200 &&
        bot_.groupWantsLeadout && persona_.leadWanted < 1) {
      bot_.leadoutDecided = true;
      if (persona_.leadout > nextUnit(bot_.rng)) return startLeadout();
    }
    // attackRate is per hour and is scaled down to one tick: a rate of 2 on terrain with a factor
    // of 4 gives 8 attacks an hour on average. The draw comes last, so no random number is used up
    // while an attack is ruled out.
    if (sim_.raceTime > 30 && bot_.attackCooldown <= 0 && freshness_ > 0.7 &&
        remaining_ > persona_.kickM + 800 &&
        persona_.attackRate / 3600 * terrainFactor() * tick > nextUnit(bot_.rng)) {
      bot_.mode = BotMode::attack;
      bot_.modeTimer = persona_.attackSecs;
      return attack(1);
    }
    far_ ? rideInFront() : follow();
  }

  void startLeadout() {
    bot_.mode = BotMode::leadout;
    leadOut();
  }

  double terrainFactor() const {
    const std::string& terrain = persona_.terrain;
    if (terrain == "climb") return grade_ > 4 ? 4 : 0.4;
    if (terrain == "punch") return grade_ >= 2 && grade_ <= 8 ? 4 : 0.6;
    if (terrain == "cobble") return cobbles_ ? 4 : 0.5;
    if (terrain == "flat") return grade_ > -2 && grade_ < 2 ? 1.2 : 0.5;
    return 1;
  }

  void rideInFront() {
    bot_.frontTime += tick;
    if (!followed_) {
      watts_ = tempo_;
      bot_.targetLateral = persona_.lane;
    } else if (bot_.pullTimer > 0) {
      watts_ = pullPower() * (groupAhead_ ? 1.1 : 1);
      // A chaser with a pull of 0.6 stays in front for 40 s. Without a chase, and with a chase
      // value of 0.5, the turn is 10.5 s.
      const double turn = bot_.chasing ? persona_.pull * 50 + 10 : persona_.pull * 25 * persona_.chase + 3;
      if (bot_.frontTime <= turn) return;
      bot_.mode = BotMode::swingOff;
      bot_.modeTimer = 8;
      // Clearing the time in front also ends the commitment that it stands for in isCommitted, so
      // the racer can give way again while it drifts back.
      bot_.frontTime = 0;
      bot_.exposed = true;
      bot_.targetLateral = bot_.lateral + 1.2 * persona_.side;
      if (sim_.options.physical) bot_.pullLateral = bot_.lateral;
    } else {
      // Nobody is asking for turns here. With a pull of 0.5 the racer tires of towing after 240 s
      // and slows, which invites those behind to come past.
      const bool tired = bot_.frontTime > persona_.pull * 240 + 120;
      watts_ = tired ? 0.7 * tempo_ : towPower();
    }
  }

  double towPower() const { return (0.78 + 0.12 * persona_.pull) * tempo_; }

  void follow() {
    const double wheelSpeed = wheel_->speed, lateral = wheel_->lateral;
    const bool jumps =
        wheelBot_ && (wheelBot_->mode == BotMode::attack || wheelBot_->mode == BotMode::sprint);
    // May switch the mode to surge, which the power choice below already follows in the same tick.
    if (bot_.surgeCooldown <= 0 && (jumps || (wheelSpeed > bot_.speed + 1.2 && space_ > 1))) answer(40);

    const double wantedGap = bot_.pullTimer > 0 ? persona_.gap : persona_.gap + 1;
    // Closes the gap in proportion: behind a wheel at 10 m/s with 3 m of space and 1 m wanted, it
    // aims for 10.7 m/s. It aims at most 3 m/s above the wheel.
    const double speed = std::min(std::max(0.0, (space_ - wantedGap) * 0.35 + wheelSpeed), wheelSpeed + 3);
    if (bot_.mode == BotMode::surge) {
      bot_.exposed = true;
      watts_ = surgePower();
    } else {
      watts_ = std::min(sim_.requiredPower(bot_, speed, grade_, cobbles_), (empty_ ? 1 : 1.5) * sustainable_);
    }
    // While turns are being ridden the line stays close to the wheel, otherwise the bunch fans
    // out. With a lane of 0.5 behind a wheel at 0 that is 0.1 against 0.7.
    bot_.targetLateral = bot_.pullTimer > 0 ? lateral + (persona_.lane - lateral) * 0.2
                                            : lateral + (2 * persona_.lane - lateral) * 0.7;
    if (bot_.speed > wheelSpeed + 0.5 && space_ < 1.5) pullOut();
    if (bot_.mode == BotMode::ride) comeThrough();
    bot_.frontTime = 0;
  }

  void pullOut() {
    bot_.exposed = true;
    bot_.targetLateral = beside(0.9);
  }

  // Compares with the watts_ that follow has just set for staying behind, so it has to run after
  // that. Each case asks for a margin, or racers would swap places over a few watts.
  void comeThrough() {
    double wanted = 0;
    if (!wheelBot_) {
      // Nobody stays behind a user who rides far below the race: those who like a wheel do while it saves them much.
      const double worthIt = persona_.pull >= 0.5 ? 1.1 : grade_ < 3 ? 2 : 1.25;
      if (tempo_ <= worthIt * watts_) return;
      wanted = tempo_;
    } else if (bot_.chasing && wheelBot_->pullTimer <= 0) {
      wanted = (0.85 + 0.15 * persona_.pull) * tempo_;
      if (1.05 * watts_ >= wanted) return;
    } else {
      // Only the one right behind the front rider takes over, as frontTime is cleared for those
      // who follow.
      if (bot_.pullTimer > 0 || wheelBot_->frontTime <= 0 || persona_.pull < 0.6) return;
      wanted = towPower();
      if (1.2 * watts_ >= wanted) return;
    }
    watts_ = wanted;
    pullOut();
  }

  // The draw comes before the look at the reserves: the order of draws is the race.
  void answer(double seconds) {
    // The wait starts even when the draw fails, so one jump does not get a new draw in each tick.
    bot_.surgeCooldown = 8;
    if (!(persona_.surge > nextUnit(bot_.rng)) || freshness_ <= 0.3) return;
    bot_.mode = BotMode::surge;
    bot_.modeTimer = seconds;
  }

  void answerUsers(RaceSim::Users users) {
    for (const SimRider& user : users) {
      // An answer sets the cooldown, so at most one user is answered in a tick. The power for this
      // tick is already chosen; the surge shows from the next one.
      if (bot_.mode != BotMode::ride || bot_.surgeCooldown > 0) return;
      const double gap = user.distance - bot_.distance;
      if (gap > 0 && gap <= 3 && user.speed > bot_.speed + 1) answer(30);
    }
  }

  const RaceSim& sim_;
  BotState& bot_;
  const Persona& persona_;
  double sustainable_ = 0, remaining_ = 0, grade_ = 0, freshness_ = 0, cap_ = 0, tempo_ = 0;
  bool cobbles_ = false, empty_ = false;

  const SimRider* wheel_ = nullptr;     // the nearest rider ahead within 25 m
  const BotState* wheelBot_ = nullptr;  // the same, unless it is a user
  double wheelGap_ = std::numeric_limits<double>::infinity();
  double space_ = 0;  // between the two bicycles
  bool far_ = true, loose_ = true;
  bool followed_ = false, groupAhead_ = false;
  bool wasRiding_ = false;

  double watts_ = 0;  // the decision
};

}  // namespace

void RaceSim::stepRacer(int index, Users users) {
  BotState& bot = bots[static_cast<std::size_t>(index)];
  // Modes and steering set this anew where it applies; left standing, it would give the bot
  // priority after its move is over.
  bot.exposed = false;
  if (bot.mode == BotMode::finished) return rollOut(bot);
  Racer(*this, bot).step(index, users);
}

}  // namespace pv::races
