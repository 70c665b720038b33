/*
 * Builds the picture of the race at each update and runs the watchers that turn it into spoken
 * lines. The constructor gathers what holds for the whole race, such as climbs, favourites and
 * earlier efforts; me_ is the last entry of the rider names. From then on update does the work: it
 * notes finishes, fills now_, counts efforts, lets the watchers fire and ends with speak().
 * Watchers see change by comparing now_ with before_, so the order of the steps in update matters.
 */
#include "pv/commentary/engine.h"

#include <algorithm>

#include "pv/route/climbs.h"

namespace pv::commentary {

using races::BotMode;

namespace {

constexpr int strongestWatched = 2;

bool contains(const std::vector<int>& riders, int rider) {
  return std::find(riders.begin(), riders.end(), rider) != riders.end();
}

// Clears names that isClimbName turns down and empty categories, so later code need only ask
// whether the optional has a value.
std::vector<Climb> withRealNames(std::vector<Climb> climbs) {
  for (Climb& climb : climbs) {
    if (climb.name && !isClimbName(*climb.name)) climb.name.reset();
    if (climb.category && climb.category->empty()) climb.category.reset();
  }
  return climbs;
}

// Jersey holders come first, each once even with two jerseys, then up to strongestWatched riders
// by watts per kilo.
std::vector<int> findFavourites(const Setup& setup, int me) {
  std::vector<int> favourites;
  const int count = static_cast<int>(setup.riderNames.size());
  if (setup.tour) {
    for (const auto& [jersey, rider] : setup.tour->leaders) {
      if (rider != me && rider >= 0 && rider < count && !contains(favourites, rider))
        favourites.push_back(rider);
    }
  }
  for (int i = 0; i < strongestWatched; ++i) {
    int strongest = -1;
    double wkg = 0;
    for (int rider = 0; rider < static_cast<int>(setup.riders.size()); ++rider) {
      const auto& info = setup.riders[static_cast<std::size_t>(rider)];
      // Leaving out those already chosen makes the second round find the next strongest. On equal
      // values the lower number wins, and a value of 0 never does.
      if (!info || info->wkg() <= wkg || contains(favourites, rider)) continue;
      strongest = rider;
      wkg = info->wkg();
    }
    if (strongest >= 0) favourites.push_back(strongest);
  }
  return favourites;
}

std::map<std::string, Effort> effortsOfTheStageBefore(const Setup& setup) {
  std::map<std::string, Effort> efforts;
  if (!setup.tour || setup.tourHistory.empty()) return efforts;
  const TourHistoryStage& last = setup.tourHistory.back();
  // Only the last entry is looked at, and its number must be two below that of the tour: with the
  // tour at 5 it has to be 3.
  if (last.stage != setup.tour->stage - 2 || !last.efforts) return efforts;
  for (const Effort& effort : *last.efforts) {
    // Kept by name, so of two efforts with the same name the later one stays.
    if (!effort.name.empty()) efforts[effort.name] = effort;
  }
  return efforts;
}

}  // namespace

// --- the road ---

double RouteInfo::heightAt(double distance) const {
  if (elevations.empty() || profileStepM <= 0) return 0;
  // Position counted in profile samples: with scale 1 and a step of 20 m, 50 m gives 2.5, halfway
  // between samples 2 and 3.
  const double x = distance * scale / profileStepM;
  // Written as a negation so that NaN ends here too, before it is turned into an index.
  if (!(x > 0)) return elevations.front();
  // Keeps i + 1 below within the samples.
  if (x >= static_cast<double>(elevations.size() - 1)) return elevations.back();
  const auto i = static_cast<std::size_t>(x);
  return elevations[i] + (elevations[i + 1] - elevations[i]) * (x - static_cast<double>(i));
}

double RouteInfo::gradeOf(const Climb& climb) const {
  const double length = climb.endM - climb.startM;
  // Mean grade in percent from foot to top: 80 m up over 1000 m gives 8. Dips in between don't
  // show.
  return length > 0 ? (heightAt(climb.endM) - heightAt(climb.startM)) / length * 100 : 0;
}

// --- the picture of a second ---

std::optional<double> Engine::Picture::positionOf(int rider) const {
  // Any number out of range, -1 among them, gives no position, so callers needn't check first.
  return rider >= 0 && rider < static_cast<int>(positions.size()) ? positions[static_cast<std::size_t>(rider)]
                                                                  : std::nullopt;
}

BotMode Engine::Picture::modeOf(int rider) const {
  // A negative rider becomes a huge index here and fails the range check below.
  const auto i = static_cast<std::size_t>(rider);
  return i < states.size() ? states[i].value_or(BotMode::ride) : BotMode::ride;
}

int Engine::Picture::clusterOf(int rider) const {
  const auto found =
      std::find_if(clusters.begin(), clusters.end(), [&](const Riders& c) { return contains(c, rider); });
  return found == clusters.end() ? -1 : static_cast<int>(found - clusters.begin());
}

double Engine::Picture::pelotonGapS() const {
  return peloton < 0 ? 0 : groups[static_cast<std::size_t>(peloton)].gapFrontS;
}

// --- the engine ---

Engine::Engine(Setup setup, const Pack& pack)
    : setup_(std::move(setup)),
      me_(static_cast<int>(setup_.riderNames.size()) - 1),
      riderCount_(static_cast<int>(setup_.riderNames.size())),
      climbs_(withRealNames(setup_.route.climbs)),
      favourites_(findFavourites(setup_, me_)),
      previousEfforts_(effortsOfTheStageBefore(setup_)),
      speaker_(pack, subSeed(setup_.seed, "commentary"), setup_.heard),
      counters_(static_cast<std::size_t>(std::max(0, riderCount_))) {
  restartFiller();
  const auto matches = [&](const Place& place) {
    return setup_.title.find(place.match) != std::string::npos ||
           setup_.world.find(place.match) != std::string::npos;
  };
  // The first match in the order of the pack wins, so a more particular place has to stand before
  // a general one.
  if (const auto place = std::find_if(pack.places.begin(), pack.places.end(), matches);
      place != pack.places.end()) {
    region_ = place->region;
    placeTags_ = place->tags;
  }
  constexpr std::string_view separator = " · ";
  // Takes what follows the last separator: "Tour · Stage 3" gives "Stage 3". Without a separator
  // event_ stays as it was.
  if (const std::size_t at = setup_.title.rfind(separator); at != std::string::npos) {
    event_ = setup_.title.substr(at + separator.size());
  }
}

const RiderInfo* Engine::infoOf(int rider) const {
  const auto i = static_cast<std::size_t>(rider);
  // Points into setup_, so it must not outlive the engine. Null for a number out of range and for
  // a rider without data.
  return rider >= 0 && i < setup_.riders.size() && setup_.riders[i] ? &*setup_.riders[i] : nullptr;
}

std::string Engine::nameOf(int rider) const {
  return rider >= 0 && rider < riderCount_ ? setup_.riderNames[static_cast<std::size_t>(rider)] : "";
}

// Looks for the nearest of the others behind the rider and subtracts the gaps at both places: 25 s
// there and 10 s at the rider give 15 s. 0 if none of them is behind him.
double Engine::leadOver(const Riders& others, int rider) const {
  const auto at = now_.positionOf(rider);
  std::optional<double> nearest;
  for (const int other : others) {
    const auto position = now_.positionOf(other);
    if (at && position && *position < *at && (!nearest || *position > *nearest)) nearest = position;
  }
  return nearest ? tracker_.gapAt(*nearest) - tracker_.gapAt(*at) : 0;
}

// The part of the rider's cluster without a hole of more than roomM, walked from front to back. A
// hole before he turns up drops what was gathered, one after him ends the walk: of 100, 95, 80 and
// 76 m the rider at 80 gets 80 and 76. He must be in a cluster, since the -1 of clusterOf would be
// a wild index.
Engine::Riders Engine::fileOf(int rider) const {
  constexpr double roomM = 10;
  Riders file;
  for (const int other : now_.clusters[static_cast<std::size_t>(now_.clusterOf(rider))]) {
    if (!file.empty() && *now_.positionOf(file.back()) - *now_.positionOf(other) > roomM) {
      if (contains(file, rider)) break;
      file.clear();
    }
    file.push_back(other);
  }
  return file;
}

bool Engine::isBack(int rider, const Riders& leftBehind) const {
  // The position is asked for before fileOf, which needs a rider on the road.
  if (leftBehind.empty() || !now_.positionOf(rider)) return false;
  const Riders file = fileOf(rider);
  const auto back = std::ranges::count_if(leftBehind, [&](int other) { return contains(file, other); });
  // Half of them is enough: 2 of 4, but of 3 it takes 2.
  return 2 * back >= std::ssize(leftBehind);
}

bool Engine::ridesApart(int rider) const {
  // True if his file holds less than half of the cluster: 4 of 9, but not 5 of 9.
  return 2 * fileOf(rider).size() < now_.clusters[static_cast<std::size_t>(now_.clusterOf(rider))].size();
}

std::vector<Utterance> Engine::update(double now, const races::Positions& positions, const States& states,
                                      const Watts& watts, const FinishTimes& finishTimes, int peopleHome) {
  // These two tell of the present update only, so they are cleared before the watchers run.
  winner_ = -1;
  breakEnded_ = false;
  // Comes before lookAt, which asks anyFinished() before it names a breakaway.
  noteFinishes(now, finishTimes, peopleHome);
  lookAt(now, positions, states);
  // Needs the new now_ with its breakaway and still the old before_.
  count(watts);
  if (!startSaid_ && now >= 3) {
    startSaid_ = true;
    constexpr double isNewsUntil = 30;  // who joins later would hear of the flag in the middle of the race
    if (now < isNewsUntil) fire("start");
  }
  watchAttacks();
  judgeAttacks();
  watchRider();
  watchBreak();
  watchBridges();
  watchFavourites();
  watchClimbs();
  watchSprint();
  watchDistanceToGo();
  watchFinish();
  watchClassification();
  followThreads();
  std::vector<Utterance> said = speak();
  // Has to come last: copied any earlier, the two pictures would be the same and no watcher would
  // see a change.
  before_ = now_;
  return said;
}

// Who has finished since the last second, in the order of the line.
void Engine::noteFinishes(double now, const FinishTimes& finishTimes, int peopleHome) {
  const auto timeOf = [&](int rider) { return *finishTimes[static_cast<std::size_t>(rider)]; };
  Riders crossed;
  for (int rider = 0; rider < static_cast<int>(finishTimes.size()); ++rider)
    if (finishTimes[static_cast<std::size_t>(rider)] && timeOf(rider) <= now &&
        !contains(finishOrder_, rider))
      crossed.push_back(rider);
  if (crossed.empty()) return;
  // Equal times stay in the order of the rider numbers.
  std::ranges::stable_sort(crossed, {}, timeOf);
  // The places of people already home are taken out and put in front again with the new number:
  // two of them before rider 7 give -1, -1, 7. This happens only when a rider crosses, so the
  // number is as fresh as the last crossing.
  std::erase(finishOrder_, -1);
  finishOrder_.insert(finishOrder_.begin(), static_cast<std::size_t>(peopleHome), -1);
  finishOrder_.insert(finishOrder_.end(), crossed.begin(), crossed.end());
}

void Engine::lookAt(double now, const races::Positions& positions, const States& states) {
  static const races::JerseyHolders nobody;
  // The tracker must know this second before groupRiders works with it.
  tracker_.record(now, positions);
  const races::GcTimes* gcTimes =
      setup_.tour && !setup_.tour->gcTimes.empty() ? &setup_.tour->gcTimes : nullptr;
  races::RaceGroups groups =
      races::groupRiders(tracker_, positions, me_, setup_.tour ? setup_.tour->leaders : nobody, gcTimes);
  now_ = {.time = now,
          .positions = positions,
          .states = states,
          .clusters = races::clusterRiders(positions),
          .groups = std::move(groups.groups),
          .virtualGc = groups.virtualGc,
          .leaderM = {},
          .myM = {},
          .breakaway = {},
          .facts = {},
          .words = {}};

  for (const auto& position : positions) {
    if (position) now_.leaderM = std::max(now_.leaderM.value_or(*position), *position);
  }
  now_.myM = now_.positionOf(me_);
  // Runs from back to front, so if several groups carry the mark the foremost one stays.
  for (std::size_t i = now_.groups.size(); i-- > 0;) {
    if (now_.groups[i].hasSubject) now_.myGroup = static_cast<int>(i);
    if (now_.groups[i].kind == "peloton") now_.peloton = static_cast<int>(i);
  }
  // May move the peloton and rename the first group, so pelotonCluster and the breakaway are
  // worked out after it.
  followPeloton();
  if (now_.peloton >= 0) now_.pelotonCluster = now_.groups[static_cast<std::size_t>(now_.peloton)].number - 1;
  const bool breakAhead = now_.groups.size() >= 2 && now_.groups[0].kind == "break";
  if (breakAhead && !anyFinished()) now_.breakaway = now_.clusters[0];
  now_.facts = raceFacts();
  now_.words = raceWords();
}

// The peloton stays the peloton when a larger group rides ahead of it or behind.
void Engine::followPeloton() {
  // A group's number counts clusters from 1: number 3 with a clusterCount of 2 takes in
  // clusters[2] and clusters[3].
  const auto ridersOf = [&](std::size_t group) {
    Riders riders;
    const races::RaceGroup& record = now_.groups[group];
    for (int i = 0; i < record.clusterCount; ++i) {
      const auto cluster = static_cast<std::size_t>(record.number - 1 + i);
      if (cluster < now_.clusters.size())
        riders.insert(riders.end(), now_.clusters[cluster].begin(), now_.clusters[cluster].end());
    }
    return riders;
  };
  const auto wasInIt = [&](int rider) { return contains(pelotonRiders_, rider); };
  // Nor is a break caught by a bunch that falls apart behind it.
  if (breakOn_ && now_.peloton == 0 && now_.groups.size() > 1 &&
      std::ranges::none_of(now_.clusters[0], wasInIt)) {
    now_.groups[0].kind = "break";
    now_.peloton = 1;
  }
  // Behind a break the peloton is the group with the most riders of the last one. If none has any,
  // the choice of groupRiders stands; on a tie the group further ahead wins.
  if (!pelotonRiders_.empty() && now_.peloton > 0 && now_.groups[0].kind == "break") {
    const auto sizeOf = [&](int group) { return now_.groups[static_cast<std::size_t>(group)].riderCount; };
    const int largest = now_.peloton;
    long most = 0;
    for (std::size_t group = 1; group < now_.groups.size(); ++group) {
      const Riders riders = ridersOf(group);
      const long shared = std::count_if(riders.begin(), riders.end(), wasInIt);
      if (shared <= most) continue;
      most = shared;
      now_.peloton = static_cast<int>(group);
    }
    // With 60 riders in the group first chosen, one of 25 loses the title again, one of 30 keeps
    // it.
    if (2 * sizeOf(now_.peloton) < sizeOf(largest)) now_.peloton = largest;  // a few are left of it
  }
  // The measure for the next update. Without a peloton it is emptied, and the next choice is made
  // without regard to earlier ones.
  pelotonRiders_ = now_.peloton < 0 ? Riders{} : ridersOf(static_cast<std::size_t>(now_.peloton));
}

void Engine::count(const Watts& watts) {
  for (std::size_t i = 0; i < counters_.size(); ++i) {
    const int rider = static_cast<int>(i);
    const auto position = now_.positionOf(rider);
    if (!position) continue;
    Counters& counters = counters_[i];
    const BotMode mode = now_.modeOf(rider);
    // Only the change into a mode counts, so an attack that lasts 20 updates is one attack.
    const bool changed = before_ && before_->modeOf(rider) != mode;
    const auto power = i < watts.size() ? watts[i] : std::nullopt;
    // A running mean that moves a thirtieth of the way each time: from 200 W a reading of 260 W
    // gives 202 W. A negative value means no reading yet, and the first one is taken as it is.
    if (power) counters.watts = counters.watts < 0 ? *power : counters.watts + (*power - counters.watts) / 30;
    const RiderInfo* info = infoOf(rider);
    // With power and FTP known the mean decides, above 300 W for an FTP of 250; otherwise the
    // riding mode does.
    const bool hard = power && info && info->ftp > 0
                          ? counters.watts > 1.2 * info->ftp
                          : mode == BotMode::attack || mode == BotMode::surge || mode == BotMode::sprint ||
                                mode == BotMode::leadout;
    // Adds 1 for each hard update, so these are seconds only as long as update is called once a
    // second.
    counters.hardS += hard;
    counters.attacks += changed && mode == BotMode::attack;
    counters.turns += changed && mode == BotMode::swingOff;
    const auto last = before_ ? before_->positionOf(rider) : std::nullopt;
    if (last && now_.breakaway && contains(*now_.breakaway, rider))
      counters.breakM += std::max(0.0, *position - *last);
  }
  if (!now_.leaderM) return;
  // The loop below drops points older than 60 s but leaves at least two, so that a stretch can
  // still be measured.
  leaderTrail_.emplace_back(now_.time, *now_.leaderM);
  while (leaderTrail_.size() >= 3 && now_.time - leaderTrail_.front().first > 60) leaderTrail_.pop_front();
}

std::vector<Effort> Engine::efforts() const {
  std::vector<Effort> efforts;
  for (int rider = 0; rider < riderCount_; ++rider) {
    const Effort effort = effortOf(rider);
    // One of the three is enough: a minute of hard riding, a single attack or a kilometre in the
    // breakaway. Riders without a name are left out.
    if (!effort.name.empty() && (effort.hardS >= 60 || effort.attacks > 0 || effort.breakM >= 1000))
      efforts.push_back(effort);
  }
  return efforts;
}

}  // namespace pv::commentary
