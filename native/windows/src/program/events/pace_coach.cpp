/*
 * Connects the pace plan and its coach to the roads, the ride and the simulated company.
 * followPacePlan fills the open sheet once heights arrive; beginPaceCoach starts the coach and
 * gives the company callbacks for its power and its place; stepPaceCoach then moves it on. Under a
 * plan for a whole course, planM and coachRider convert between the course's metres and those of
 * the loaded stage.
 */
#include "program/events/pace_coach.h"

#include <algorithm>
#include <cmath>

#include "platform/folders.h"
#include "platform/web_page.h"
#include "program/app.h"

namespace pvw {
namespace {

// Without heights until its profile is there.
PaceRoad paceRoad(const App& app, const std::string& id) {
  const KnownRoad road = app.knownRoads.road(id, Urgency::next);
  return {id, road.title, road.profile ? std::span<const float>(road.profile->ele) : std::span<const float>(),
          road.lengthM};
}

// A plan for a whole course holds for all of its stages.
bool coursePlanned(const App& app) {
  return app.road.onCourse() && app.pace.coachOn(app.road.id());
}

// Where the rider is, in the metres of the coach's plan.
double planM(const App& app) {
  const double ridden = app.rideState.distanceM;
  return coursePlanned(app) ? app.road.alongCourse(ridden, app.stage->roadLine.length()) : ridden;
}

// The road being ridden, with the heights that its page has: the coach keeps to the plan that the rider saw.
PaceRoad riddenRoad(const App& app) {
  if (coursePlanned(app)) return paceRoad(app, app.road.id());
  // Fewer than two heights make no profile, so the road's own elevations stand in.
  const RideRoad& road = app.rideSession.road();
  return {road.id, road.title, road.profile.ele.size() > 1 ? road.profile.ele : road.elevations,
          road.lengthM};
}

void openSheet(App& app, const std::string& road) {
  app.log.event("tap", pv::Json::object().set("label", "Pace plan"));
  app.pace.selectRoad(paceRoad(app, road));
  app.ui.openSheet(Sheet::PacePlan);
}

}  // namespace

void openPacePlan(App& app) {
  app.pace.openPage = platform::openOwnPage;
  app.pace.open(platform::dataFolder());
}

void followPacePlan(App& app) {
  app.pace.followRider();
  // A usable profile ends the wait, so the road is not selected anew in each frame.
  if (app.ui.topSheet() != Sheet::PacePlan || app.pace.profile.usable()) return;
  if (const PaceRoad road = paceRoad(app, app.pace.road); !road.elevations.empty()) app.pace.selectRoad(road);
}

std::vector<Click> paceClicks(App& app) {
  std::vector<Click> clicks = app.pace.clicks(app.dialogs);
  // Each click runs its former action first and logs afterwards, so the log has the pacing as
  // changed.
  for (Click& click : clicks)
    click.act = [&app, change = std::move(click.act)](const UiAction& action) {
      change(action);
      app.log.event("pace", pv::Json::object()
                                .set("cmd", action.text)
                                .set("coach", app.pace.pacing().coach)
                                .set("goalS", std::round(app.pace.pacing().goal))
                                .set("fitted", app.pace.kept.fitted));
    };
  clicks.push_back({Action::Pace, "open", [&app](const UiAction& action) { openSheet(app, action.text2); }});
  return clicks;
}

void beginPaceCoach(App& app) {
  pv::Ride& ride = app.rideState;
  ride.cdA = app.pace.kept.cda;
  ride.crr = app.pace.kept.crr;
  // A coach that still has road left under a course's plan is kept for the next stage instead of
  // being started again.
  const bool ridesOn = coursePlanned(app) && app.pace.coach.hasLeft();  // onto the course's next stage
  if (!ridesOn && app.pace.startCoach(riddenRoad(app), planM(app)))
    app.log.event("pace-coach",
                  pv::Json::object().set("finishS", std::round(app.pace.coach.plan().totalTime)));

  app.company.coachPower = [&coach = app.pace.coach](double grade) { return coach.plan().powerFor(grade); };
  app.company.coachRider = [&app, &coach = app.pace.coach](pv::mp::Rider& rider) {
    constexpr double beside = 1.5, crankTurnsPerMetre = 0.31;
    const double length = app.stage->roadLine.length();
    const double along = coursePlanned(app) ? app.road.onRoad(coach.distance(), length) : coach.distance();
    // On a course the coach can be on another stage than the rider. Its place then lies outside 0
    // to length, and no rider is shown for it.
    if (!coach.onRoad() || along < 0 || along > length) return false;
    rider.distance = static_cast<float>(along);
    rider.speed = static_cast<float>(coach.speedMps());
    rider.lateral = static_cast<float>(beside);
    // Pedalling follows the distance: 100 m make 31 turns, and a coach that stands still keeps its
    // feet still.
    rider.phase = static_cast<float>(crankTurnsPerMetre * coach.distance());
    return true;
  };
}

void stepPaceCoach(App& app, double seconds, bool waits) {
  const pv::Ride& ride = app.rideState;
  // The gradient goes from percent to a fraction and the speed from km/h to m/s: 6 and 36 become
  // 0.06 and 10.
  app.pace.coach.step({seconds, planM(app), ride.gradient / 100, ride.speedKmh / 3.6, waits});
}

}  // namespace pvw
