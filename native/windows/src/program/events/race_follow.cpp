// A race from its start pen to the result, as the rider sees it.
#include <algorithm>
#include <cmath>
#include <set>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/race_ride.h"
#include "program/events/stage_finish.h"
#include "pv/base/format.h"
#include "pv/commentary/race_link.h"
#include "pv/races/bots.h"
#include "races/road_summary.h"
#include "social/races.h"

namespace pvw {
namespace {

double wallMs() {
  return static_cast<double>(platform::nowMs());
}

bool isTimeTrial(const RaceOfRide& ride) {
  return ride.stage && ride.stage->plan.timeTrial;
}

// Who calls themselves by an address is "You".
std::string ownName(const App& app) {
  const std::string& name = app.rider.name();
  // Trailing spaces are cut. For a name of nothing but spaces, find_last_not_of gives npos, and
  // npos + 1 is 0, so the name becomes empty.
  return name.find('@') == std::string::npos ? name.substr(0, name.find_last_not_of(' ') + 1) : "";
}

// A course is raced over all of its stages, so its profile goes before that of the loaded stage.
const RouteProfile& racedRoad(const App& app) {
  return app.raceRide.course ? *app.raceRide.course : app.rideSession.road().profile;
}

// The road as it is scored; none for one without a document.
std::optional<pv::tours::StagePlan> planOfRoad(const App& app) {
  // A tour's stage keeps the plan that it is scored by; any other race gets one from its road's
  // profile, as ridden together.
  if (app.raceRide.stage) return app.raceRide.stage->plan;
  const auto road = summaryOf(racedRoad(app));
  return road ? std::optional(planStage(*road, pv::tours::Raced::Together)) : std::nullopt;
}

// Gives the number by which jerseys, times and positions refer to a rider: the simulated ones in
// the order of the field, then the rider. In a field of 15 they are 0 to 14 and the rider is 15.
// An id that is not in the race gives -1, which callers must check before using it as an index.
int riderIndex(const pv::races::RaceBots& race, const std::string& id) {
  const auto& field = race.personas();
  if (id == pv::tours::riderId) return static_cast<int>(field.size());
  const auto found = std::ranges::find_if(field, [&](const auto* persona) { return persona->id == id; });
  return found == field.end() ? -1 : static_cast<int>(found - field.begin());
}

// What the tour brings into this stage, by the riders' numbers in the race.
struct TourSoFar {
  pv::races::JerseyHolders jerseys;
  pv::races::GcTimes gcTimes;
};
TourSoFar tourSoFar(const RaceOfRide& ride, const pv::races::RaceBots& race) {
  TourSoFar tour;
  // Before a tour's first result there are no standings, so jerseys and times stay empty.
  if (!ride.stage || ride.stage->earlier.empty()) return tour;
  for (const auto& [kind, holder] : jerseyHolders(ride.standings))
    if (const int rider = riderIndex(race, holder); rider >= 0) tour.jerseys[kind] = rider;
  // One place more than there are simulated riders, for the rider at the end. Who is missing from
  // the standings keeps the default value.
  tour.gcTimes.resize(race.personas().size() + 1);
  for (const pv::tours::GcEntry& entry : ride.standings.gc)
    if (const int rider = riderIndex(race, entry.id); rider >= 0)
      tour.gcTimes[static_cast<std::size_t>(rider)] = entry.timeS;
  return tour;
}

RaceHud makeHud(const App& app, const pv::races::RaceBots& race) {
  const TourSoFar tour = tourSoFar(app.raceRide, race);
  RaceHud::Setup setup;
  // Names go in the order of riderIndex, because jerseys and times point to riders by number.
  for (const auto* persona : race.personas()) setup.names.push_back(persona->name);
  setup.myName = ownName(app);
  setup.plan = planOfRoad(app);
  setup.routeM = race.routeM();
  setup.jerseys = tour.jerseys;
  setup.gcTimes = tour.gcTimes;
  setup.timeTrial = isTimeTrial(app.raceRide);
  return RaceHud(std::move(setup));
}

// --- commentary ---

bool commentaryWanted(const App& app) {
  // A negative option leaves the choice to the rider's settings; 1 turns the commentary on, any
  // other value off.
  const int option = app.options.commentary;
  return option < 0 ? app.rider.settings().commentary : option == 1;
}

pv::commentary::RouteInfo routeInfo(const App& app, const pv::races::RaceBots& race) {
  pv::commentary::RouteInfo route;
  route.lengthM = race.routeM();
  route.cobbles = race.sim().course.sectors;
  const auto road = summaryOf(racedRoad(app));
  // Without a summary the commentary knows just the length and the cobbles.
  if (!road) return route;
  // Metres of the profile for one metre of the race. A profile of 10,000 m raced over 8,000 m
  // gives 1.25, so a climb at 5,000 m in the profile begins at 4,000 m of the race. Step and
  // heights stay in the profile's own metres.
  route.scale = road->totalDistance / route.lengthM;
  route.profileStepM = road->step;
  route.elevations = road->ele;
  for (const pv::tours::Climb& climb : road->climbs)
    route.climbs.push_back(
        {climb.name, climb.category, climb.startDistance / route.scale, climb.summitDistance / route.scale});
  if (const auto plan = planOfRoad(app); plan && plan->sprintAt)
    route.sprintM = *plan->sprintAt / route.scale;
  return route;
}

void tellOfTour(const App& app, const pv::races::RaceBots& race, pv::commentary::Setup& setup) {
  const RaceRide& ride = app.raceRide;
  const TourStageJoin& stage = *ride.stage;
  const TourSoFar before = tourSoFar(ride, race);
  pv::commentary::TourContext tour;
  tour.name = stage.tourTitle;
  // Stages are counted from 0 here and from 1 in what is told.
  tour.stage = stage.stage + 1;
  tour.stages = stage.stageCount;
  tour.gcTimes = before.gcTimes;
  tour.leaders = before.jerseys;
  const auto& gc = ride.standings.gc;
  if (!gc.empty()) {
    // The leader of the tour may be absent from this field; the index is then -1 and no leader is
    // named.
    const int leader = riderIndex(race, gc.front().id);
    if (gc.front().id == pv::tours::riderId)
      tour.leader = setup.myName;
    else if (leader >= 0)
      tour.leader = race.personas()[static_cast<std::size_t>(leader)]->name;
  }
  // The standings are in order of place, so the position found, plus one, is the rider's place:
  // index 2 is third.
  if (const auto me = std::ranges::find(gc, pv::tours::riderId, &pv::tours::GcEntry::id); me != gc.end()) {
    tour.gcPlace = static_cast<int>(me - gc.begin()) + 1;
    tour.gcGapS = me->gapS;
  }
  setup.tour = std::move(tour);

  std::set<std::string> tours;
  for (pv::commentary::TourHistoryStage& past : ride.commentary.tourHistory()) {
    tours.insert(past.tour);
    // Just the earlier stages of this tour are recalled, so a stage ridden again does not recall
    // itself. Other tours count towards toursRidden alone.
    if (past.tour == stage.tourId && past.stage < stage.stage) setup.tourHistory.push_back(std::move(past));
  }
  // Stable, so that entries of the same stage keep the order in which the history gave them.
  std::ranges::stable_sort(setup.tourHistory, {}, &pv::commentary::TourHistoryStage::stage);
  setup.toursRidden = static_cast<int>(tours.size());
}

void startCommentary(App& app, const pv::races::RaceBots& race) {
  RaceCommentary& commentary = app.raceRide.commentary;
  // Set before anything can decline or fail, so that followRace does not come back here each
  // second.
  commentary.tried = true;
  if (!commentaryWanted(app) || isTimeTrial(app.raceRide)) return;
  pv::commentary::Setup setup;
  setup.seed = app.raceRide.seed;
  setup.imperial = app.rider.imperial();
  const std::string name = ownName(app);
  setRiders(setup, race.personas(), name.empty() ? std::nullopt : std::optional(name));
  setup.route = routeInfo(app, race);
  setup.title = app.raceRide.course ? app.rideSession.title : app.rideSession.road().title;
  const std::int32_t world = app.worlds.list.indexOf(app.road.id());
  if (world >= 0) setup.world = app.worlds.list.worlds[static_cast<std::size_t>(world)].location;
  if (app.raceRide.stage) tellOfTour(app, race, setup);
  // Counted now, because start() gets the setup by move and the log needs these numbers
  // afterwards.
  const std::size_t climbs = setup.route.climbs.size(), memory = setup.tourHistory.size();
  const bool tour = setup.tour.has_value();
  pv::Json fields = pv::Json::object();
  if (commentary.start(std::move(setup)))
    fields.set("lines", commentary.lineCount()).set("climbs", climbs).set("tour", tour).set("memory", memory);
  else
    fields.set("error", "assets/commentary not read");
  app.log.event("commentary", fields);
}

// --- a second of the race ---

RaceMoment momentOf(const App& app, const pv::races::RaceBots& race) {
  const pv::races::RaceSim& sim = race.sim();
  RaceMoment moment;
  moment.clock = sim.raceTime;
  moment.lengthM = sim.finishDistance;
  // The ridden metres are put on the whole route first and then counted from the race's start, to
  // compare with the finish distance.
  moment.riderM = race.onRoute(app.rideState.distanceM) - race.startOffsetM();
  for (const pv::races::BotState& bot : sim.bots) {
    // Who has not started or has finished gets an empty entry, not a missing one: the index is the
    // rider's number.
    const bool riding = bot.mode != pv::races::BotMode::finished && sim.started(bot);
    moment.positions.push_back(riding ? std::optional(bot.distance) : std::nullopt);
  }
  const bool riding = moment.riderM < moment.lengthM && app.raceRide.riderStartOffset <= moment.clock;
  // The rider goes last; followRace relies on this when it reads positions.back().
  moment.positions.push_back(riding ? std::optional(moment.riderM) : std::nullopt);
  return moment;
}

void passTimeChecks(App& app, const pv::races::RaceBots& race) {
  RaceRide& ride = app.raceRide;
  // The start offsets include the rider at the end, while the names are those of the simulated
  // riders alone.
  TimeChecks::Riders riders{.names = {}, .startOffsets = ride.startOffsets};
  for (const auto* persona : race.personas()) riders.names.push_back(persona->name);
  for (pv::Json& passed :
       ride.checks.update(*ride.tracker, riders, platform::nowSeconds(), app.rider.imperial()))
    app.log.event("tt-check", std::move(passed));
}

}  // namespace

double StartPen::startIn(double nowMs) const {
  // A pen that is set counts down and stays at 0 until holdAtStart replaces it: 4,500 ms ahead
  // gives 4.5. After that, goUntilMs decides between "GO" and nothing.
  if (opensAtMs > 0) return std::max(0.0, (opensAtMs - nowMs) / 1000);
  return nowMs < goUntilMs ? 0 : -1;
}

std::string raceTitle(const RaceOfRide& ride) {
  if (!ride.stage) return !ride.race ? "" : ride.race->title.empty() ? "Race" : ride.race->title;
  if (ride.stage->plan.timeTrial)
    return "Time trial · you start " + pv::clockTextRounded(ride.riderStartOffset) + " after the first rider";
  constexpr std::pair<std::string_view, std::string_view> kinds[] = {
      {"flat", "Flat"}, {"hilly", "Hilly"}, {"mountain", "Mountain"}};
  // A kind outside the table stays "Road". The first stage of a tour, with the kind "hilly", reads
  // "Stage 1 · Hilly".
  std::string kind = "Road";
  for (const auto& [word, name] : kinds)
    if (ride.stage->plan.kind == word) kind = name;
  return "Stage " + std::to_string(ride.stage->stage + 1) + " · " + kind;
}

void holdAtStart(App& app) {
  StartPen& pen = app.raceRide.pen;
  if (pen.opensAtMs <= 0) return;
  const double now = wallMs();
  app.rideState.hold = pen.opensAtMs > now;
  if (app.rideState.hold) return;
  // The new pen has opensAtMs at 0, so later calls return at the top and the gun is logged once.
  // "GO" stays for a second and a half.
  pen = {.goUntilMs = now + 1500};
  app.log.event("pen-gun");
}

// Called after every step, but past the check of the clock it works at most once for each second
// of the race. The first pass makes the texts and the commentary, which need the race's field;
// each later one gives both the same moment.
void followRace(App& app) {
  const pv::races::RaceBots* race = app.company.bots.get();
  RaceRide& ride = app.raceRide;
  // Comes before the check of the clock, so that positions are read against the stage that is
  // loaded now.
  placeRaceOnRoad(app);
  if (!race || race->sim().raceTime < ride.nextSecond) return;
  const double clock = race->sim().raceTime;
  // At 12.4 the next pass is due at 13. A step that jumps on to 15.2 gives one pass, not three,
  // and the next is due at 16.
  ride.nextSecond = std::floor(clock) + 1;
  if (ride.finish) {  // the others are still riding
    constexpr double lastWords = 30;
    const pv::commentary::Engine* engine = ride.commentary.engine();
    const bool told = !engine || engine->riderFinished();
    // For 30 more seconds of the race the commentary is fed without a position of the rider.
    if (clock < ride.finishedAt + lastWords) ride.commentary.feed(*race, {});
    // told was read before the feed, so the moves are remembered on the one pass in which the
    // engine takes note of the finish.
    if (!told && engine->riderFinished() && ride.stage) rememberMoves(ride);
    return;
  }
  if (ride.stage && ride.trackStage) ride.trackStage(clock);
  if (ride.tracker && isTimeTrial(ride)) passTimeChecks(app, *race);
  if (!ride.hud) ride.hud = makeHud(app, *race);
  if (!ride.commentary.tried) startCommentary(app, *race);
  const RaceMoment moment = momentOf(app, *race);
  ride.hud->update(moment, isTimeTrial(ride) ? &ride.checks : nullptr, app.rider.imperial());
  // The commentary takes metres of the whole route, not those from the start as in the moment. It
  // gets none while the rider waits for the own start or is past the line.
  ride.commentary.feed(
      *race, moment.positions.back() ? std::optional(race->onRoute(app.rideState.distanceM)) : std::nullopt);
}

void placeRaceOnRoad(App& app) {
  pv::races::RaceBots* race = app.company.bots.get();
  if (!race || !app.road.onCourse()) return;
  const double length = app.stage->roadLine.length();
  // Tells the race where the loaded stage begins on the course and how their metres compare. Both
  // change from stage to stage.
  race->road = {.beginsAtM = app.road.alongCourse(0, length), .scale = app.road.scale(length)};
}

void finishRace(App& app, double agoS) {
  pv::races::RaceBots* race = app.company.bots.get();
  RaceRide& ride = app.raceRide;
  // A finish that is set marks the race as over for the rider, so a second call neither changes
  // the time nor posts the result again.
  if (!race || ride.finish) return;
  const auto [clock, standing] = race->finishUser(agoS);
  ride.finishedAt = clock;
  // In a time trial the clock runs from the first rider's start: who starts at 120 s and arrives
  // at 1,900 s has ridden 1,780 s.
  const double seconds = clock - ride.riderStartOffset;
  ride.finish = {.timeS = seconds, .place = {}, .field = {}};
  if (!race->sim().options.groupRide) {  // nobody wins a group ride
    ride.finish->place = standing.place;
    ride.finish->field = standing.fieldSize;
  }
  if (ride.hud) ride.hud->shown = false;
  if (ride.stage) {
    ride.stageDone = true;
    if (ride.finishStage) ride.finishStage();
  }
  if (ride.race) {
    postRaceResult(app.socialScreens, ride.race->id, *ride.finish);
    app.log.event("race-finish", pv::Json::object()
                                     .set("race", ride.race->id)
                                     .set("s", std::round(seconds))
                                     .set("place", standing.place)
                                     .set("field", standing.fieldSize));
  }
}

RideBanner raceBanner(const RaceOfRide& ride, RideBanner finish) {
  if (!ride.finish) return finish;
  finish.title = resultText(*ride.finish);
  // The result replaces the whole banner, with its title and time, so until must be set after it.
  if (ride.result) finish = *ride.result;
  finish.until = platform::nowSeconds() + 20;
  return finish;
}

void showRace(App& app, RideHud& hud, RideSummary& summary) {
  RaceRide& ride = app.raceRide;
  const double now = platform::nowSeconds();
  hud.startIn = ride.pen.startIn(wallMs());
  hud.startNote = raceTitle(ride);
  if (isTimeTrial(ride) && !ride.stageDone) ride.checks.show(hud, now);
  if (ride.hud) ride.hud->show(hud);
  hud.place = app.company.place;
  hud.fieldSize = app.company.fieldSize;
  // From the finish on, the fixed place replaces the live one, so later arrivals do not change it.
  // A group ride has no place and shows 0.
  if (ride.finish) {
    hud.place = ride.finish->place.value_or(0);
    hud.fieldSize = ride.finish->field.value_or(0);
    summary.raceResult = resultText(*ride.finish);
    if (ride.result)
      summary.raceResult = ride.result->title + "\n" + ride.result->detail + "\n" + ride.result->note;
  }
  // The wish for commentary is asked for at each showing, so a changed setting reaches the screen
  // during the race.
  ride.commentary.show(hud, now, commentaryWanted(app));
}

}  // namespace pvw
