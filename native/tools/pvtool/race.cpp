/*
 * Runs a race of bots without a window, on a road from a file or a made one, and prints its
 * attacks, groups, results and a hash. raceCommand reads the riders, and runRace starts the race
 * in a Company and steps it tick by tick through Companion. After a tick the hash, the Reporter,
 * the CSV file and the commentary read the same simulation, which none of them changes. The
 * Company owns the race and has to outlive the objects that refer to it.
 */
#include <algorithm>
#include <cinttypes>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <exception>
#include <memory>
#include <stdexcept>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/format.h"
#include "pv/base/random.h"
#include "pv/races/bots.h"
#include "pv/races/groups.h"
#include "pv/ride/ride_step.h"
#include "pv/world/files.h"
#include "race_cast.h"
#include "race_commentary.h"
#include "race_course.h"
#include "ride/company.h"
#include "road.h"
#include "shared/command.h"

namespace {

using pv::races::BotMode;
using pv::races::BotState;

constexpr double tickS = pv::races::RaceSim::tickS;

// FNV-1a over the bits of every rider's figures: two races with the same hash were the same race.
class RaceHash {
 public:
  void add(const std::vector<BotState>& bots) {
    for (const BotState& bot : bots) {
      for (const double figure : {bot.distance, bot.speed, bot.lateral, bot.power}) {
        std::uint64_t bits;
        // Copies the bits as they are, so even 0.0 and -0.0 give different hashes.
        std::memcpy(&bits, &figure, sizeof bits);
        // Takes the bytes by shifting, lowest first, so the memory order of the machine doesn't
        // matter. The product is meant to wrap at 64 bits.
        for (int i = 0; i < 8; ++i) hash_ = (hash_ ^ ((bits >> (8 * i)) & 255)) * 1099511628211u;
      }
    }
  }
  std::uint64_t value() const { return hash_; }

 private:
  std::uint64_t hash_ = 14695981039346656037u;
};

// A user who rides along with constant watts.
class Companion {
 public:
  explicit Companion(double watts) { ride_.powerW = static_cast<float>(watts); }

  // This is the only call in the race loop that moves anything on, so it has to run in every tick,
  // also with 0 watts and after the user has arrived.
  void step(pvw::Company& company, const pv::RouteLine& route) {
    stepRide(ride_, company, route, tickS);
    if (arrived_) return;
    // Sums the share over time. A share of 0.3 for 600 s adds 180; over a ride of 1200 s,
    // printResult makes that 15 %.
    drafted_ += ride_.draftShare * tickS;
    if (!ride_.crossing) return;
    // Set before finishUser, so that the user finishes once and the draft sum stays as it was at
    // the line.
    arrived_ = true;
    finish_ = company.bots->finishUser(ride_.crossing->agoS);
  }

  float distance() const { return static_cast<float>(ride_.distanceM); }
  bool arrived() const { return arrived_; }

  void print(const pv::races::RaceBots& race) const {
    const auto place = race.placeOf(distance());
    std::printf("        you: %.2f km, place %d of %d, %.1f km/h, draft %.0f %%\n", ride_.distanceM / 1000,
                place.place, place.fieldSize, ride_.speedKmh, ride_.draftShare * 100.0);
  }
  void printResult() const {
    std::printf("you: %s, place %d of %d, %.0f %% of the drag spared on average\n",
                pv::clockText(finish_.clockS).c_str(), finish_.place.place, finish_.place.fieldSize,
                drafted_ / finish_.clockS * 100);
  }

 private:
  pv::Ride ride_;
  pv::races::RaceBots::Finish finish_;
  double drafted_ = 0;
  bool arrived_ = false;
};

// What is told of a race while it runs.
class Reporter {
 public:
  explicit Reporter(const pv::races::RaceBots& race) : race_(race) {
    // Names, modes, personas and the simulation's bots share one index, the rider's number.
    for (const auto* persona : race.personas()) names_.push_back(persona->name);
    modes_.resize(names_.size(), BotMode::ride);
  }

  void printField() const {
    for (const auto* persona : race_.personas()) {
      std::printf("  %-24s %-12s %4.0f W %3.0f kg\n", persona->name.c_str(), persona->archetype.c_str(),
                  persona->ftp, persona->kg);
    }
  }

  // Has to run after every tick, or a short attack could be missed. Gaps are recorded once a
  // second and groups printed once a minute.
  void afterTick() {
    const auto& sim = race_.sim();
    for (std::size_t i = 0; i < modes_.size(); ++i) {
      const BotState& bot = sim.bots[i];
      // Only the change into attack counts. A rider who stays in it for many ticks is told of
      // once, and again after leaving it and coming back.
      if (bot.mode == BotMode::attack && modes_[i] != BotMode::attack) {
        std::printf("%s  %.1f km: %s attacks\n", pv::clockText(sim.raceTime).c_str(), bot.distance / 1000,
                    names_[i].c_str());
        ++attacks_;
      }
      modes_[i] = bot.mode;
    }
    // The comparison is exact, so what follows relies on the race time landing on whole seconds
    // without a rounding error.
    if (std::fmod(sim.raceTime, 1) != 0) return;
    pv::races::Positions onRoad = race_.positions();
    for (std::size_t i = 0; i < modes_.size(); ++i) {
      // Whoever has finished is off the road and must not form a group. The modes were brought up
      // to date just above.
      if (modes_[i] == BotMode::finished) onRoad[i].reset();
    }
    // Recorded before printGroups, which reads the gaps from this history.
    gaps_.record(sim.raceTime, onRoad);
    if (std::fmod(sim.raceTime, 60) == 0) printGroups(onRoad);
  }

  void printResult() const {
    const auto times = race_.finishTimes();
    std::vector<std::size_t> order;
    for (std::size_t i = 0; i < times.size(); ++i) {
      // Riders without a time are left out of the order and the list.
      if (times[i]) order.push_back(i);
    }
    // Sorts rider numbers, not times, so names and personas can still be looked up. Equal times
    // keep the order of the riders.
    std::stable_sort(order.begin(), order.end(), [&](auto a, auto b) { return *times[a] < *times[b]; });
    std::printf("%d attacks\n", attacks_);
    for (std::size_t k = 0; k < order.size(); ++k) {
      std::printf("%2zu  %-24s %-12s %s  +%.1f s\n", k + 1, names_[order[k]].c_str(),
                  race_.personas()[order[k]]->archetype.c_str(), pv::clockText(*times[order[k]]).c_str(),
                  *times[order[k]] - *times[order[0]]);
    }
  }

 private:
  void printGroups(const pv::races::Positions& positions) const {
    const auto groups = groupRiders(gaps_, positions, -1, {}, nullptr).groups;
    const auto labels = labelGroups(groups, pv::races::clusterRiders(positions), names_, nullptr);
    // With nobody left on the road there is no front group to read below.
    if (groups.empty()) return;
    const double front = *positions[static_cast<std::size_t>(groups[0].frontRider)];
    std::printf("%s  %.1f km", pv::clockText(race_.sim().raceTime).c_str(), front / 1000);
    for (const auto& label : labels) {
      std::printf(" | %s %d +%s", label.label.c_str(), label.riderCount, pv::clockText(label.gapS).c_str());
    }
    std::printf("\n");
  }

  const pv::races::RaceBots& race_;
  std::vector<std::string> names_;
  std::vector<BotMode> modes_;
  pv::races::GapTracker gaps_;
  int attacks_ = 0;
};

// Called on whole seconds only, so the time loses nothing by being printed without decimals. The
// mode is written as the number of its enum value.
void writeRow(std::FILE* file, const pv::races::RaceBots& race) {
  const auto& sim = race.sim();
  for (std::size_t i = 0; i < sim.bots.size(); ++i) {
    const BotState& bot = sim.bots[i];
    std::fprintf(file, "%.0f,%s,%.2f,%.3f,%.3f,%.1f,%d,%.0f\n", sim.raceTime, race.personas()[i]->id.c_str(),
                 bot.distance, bot.speed, bot.lateral, bot.power, static_cast<int>(bot.mode), bot.wBalance);
  }
}

// Lets a unique_ptr own the file, so it is closed on a throw as well. An empty pointer never gets
// here.
struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};

int runRace(tools::Arguments& arguments, const std::vector<pv::races::Persona>& cast) {
  pvw::RaceStart setup;
  setup.personas = cast;
  setup.category = arguments.option("--category").value_or("B");
  setup.seed = pv::seedFromNumber(arguments.number("--seed", 1));
  setup.count = static_cast<int>(arguments.number("--count", 12));
  setup.groupRide = arguments.flag("--group-ride");
  const double km = arguments.number("--km", 20), watts = arguments.number("--watts", 0);
  // Any power above 0 means that a user rides along; 0 leaves the race to the bots.
  setup.solo = watts > 0;
  const std::string profile = arguments.option("--profile").value_or("hills");
  const auto csv = arguments.option("--csv");
  const bool commented = arguments.flag("--commentary");
  const auto road = arguments.next();
  // Written as a negation so that NaN is refused too. It is checked even when a road file makes
  // the length unused.
  if (!(km > 0 && km <= 500)) throw std::runtime_error("--km is at most 500");
  const pv::RouteLine route = road ? openRoad(*road).road.line : madeRaceCourse(profile, km);

  pvw::Company company;
  if (!company.startRace(setup, route))
    throw std::runtime_error("nobody rides in " + setup.category + ", or the road is too short");
  // Valid only once startRace has succeeded. The company is declared before all that refers to the
  // race, so it is destroyed after them.
  const pv::races::RaceBots* race = company.bots.get();
  std::unique_ptr<std::FILE, CloseFile> rows;
  if (csv) {
    rows.reset(pv::openFile(*csv, "wb"));
    if (!rows) throw std::runtime_error("cannot write " + *csv);
    std::fprintf(rows.get(), "second,rider,distance,speed,lateral,power,mode,wbalance\n");
  }

  std::optional<RaceCommentary> commentary;
  if (commented) {
    commentary.emplace(pv::joinPath(platform::exeDir(), "assets", "commentary"), *race, route, setup.seed);
  }
  Reporter reporter(*race);
  reporter.printField();
  Companion you(watts);
  const auto riding = [&] { return watts > 0 && !you.arrived(); };
  RaceHash hash;
  constexpr double longest = 24 * 3600;
  // Goes on until the bots are in and so is the user, if there is one. The limit is in race time
  // and ends a race that someone can't finish.
  while (race->sim().raceTime < longest && (!race->sim().allFinished() || riding())) {
    you.step(company, route);
    hash.add(race->sim().bots);
    reporter.afterTick();
    const double time = race->sim().raceTime;
    if (rows && std::fmod(time, 1) == 0) writeRow(rows.get(), *race);
    if (commentary && std::fmod(time, 1) == 0) {
      // Without a user on the road the commentary gets no distance, be it that none started or
      // that the user has arrived.
      commentary->afterSecond(riding() ? std::optional<double>(you.distance()) : std::nullopt);
    }
    if (riding() && std::fmod(time, 60) == 0) you.print(*race);
  }
  reporter.printResult();
  if (watts > 0) you.printResult();
  std::printf("%016" PRIx64 "\n", hash.value());
  // Exit code 1 means that the time limit came before the last bot.
  return race->sim().allFinished() ? 0 : 1;
}

}  // namespace

int raceCommand(tools::Arguments& arguments) {
  try {
    const std::string file =
        arguments.option("--personas").value_or(pv::joinPath(platform::exeDir(), "assets", "personas.json"));
    const auto cast = pv::races::readPersonas(pv::readJsonFile(file));
    if (cast.empty()) throw std::runtime_error(file + ": no riders");
    // Checks the riders and stops there, without a race.
    if (arguments.flag("--cast")) return checkCast(cast) ? 0 : 1;
    return runRace(arguments, cast);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
