#include "program/actions.h"

#include <algorithm>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/events/pace_coach.h"
#include "program/events/ride_frame.h"
#include "program/events/riding_together.h"
#include "program/events/road_actions.h"
#include "program/leave.h"
#include "program/session_log.h"
#include "program/world_change.h"
#include "ride/ride_state.h"
#include "rider/profile_form.h"
#include "rider/rider_actions.h"

namespace pvw {
namespace {

bool riding(const App& app) {
  return app.run.phase == Phase::riding;
}

// --- the ride menu ---

void back(App& app, const UiAction&) {
  if (app.worldLoad.state() == WorldLoadState::failureShown) endRide(app, RideCounts::no);
}
void pause(App& app, const UiAction&) {
  app.rideState.paused = true;
}
void resume(App& app, const UiAction&) {
  app.rideState.paused = false;
  app.run.quitAfterRide = false;
}
void endThisRide(App& app, const UiAction&) {
  if (!riding(app)) return;
  endRide(app, RideCounts::yes);
  if (app.run.quitAfterRide) requestQuit(app);
}
// A ride that could not be saved goes on waiting, with its sheet open.
void saveRide(App& app, const UiAction& action) {
  if (riding(app) && saveThisRide(app, action.request)) endThisRide(app, action);
}

// --- power and camera ---

void ridePower(App& app, double watts) {
  if (app.rideSession.input().powerFrom() == pv::PowerFrom::simulated)
    changeSimulatedPower(app.rideSession.habits, app.rideState, watts);
}
void powerUp(App& app, const UiAction&) {
  ridePower(app, app.rideState.powerW + 10);
}
void powerDown(App& app, const UiAction&) {
  ridePower(app, app.rideState.powerW - 10);
}
void setPower(App& app, const UiAction& action) {
  ridePower(app, action.value > 0 ? action.value : 0);
}
void useSimulatedPower(App& app, const UiAction&) {
  app.services.sensors.useSimulated();
  app.rideSession.input().useSimulated();
}
void setCamera(App& app, const UiAction& action) {
  chooseCamera(app.rideSession.habits, app.rideState, std::clamp(action.index, 0, 2));
}
void nextCamera(App& app, const UiAction&) {
  chooseCamera(app.rideSession.habits, app.rideState, (app.rideState.cameraMode + 1) % 3);
}

// --- sensors ---

void searchSensors(App& app, const UiAction&) {
  app.services.sensors.search();
}
void useSensor(App& app, const UiAction& action) {
  app.services.sensors.use(action.id);
}
void forgetSensor(App& app, const UiAction& action) {
  app.services.sensors.forget(action.id);
}

// --- the program ---

void toggleFullscreen(App& app, const UiAction&) {
  app.window.toggleFullscreen();
}
void switchUnits(App& app, const UiAction&) {
  app.rider.chooseUnits(!app.rider.imperial());
}

// --- the account: each form learns what became of it ---

Rider::Answered answerTo(App& app, const UiAction& action) {
  return [&app, request = action.request](Outcome outcome) { app.ui.answer(request, std::move(outcome)); };
}
void signIn(App& app, const UiAction& action) {
  app.rider.signIn(action.text, action.text2, answerTo(app, action));
}
void signOut(App& app, const UiAction&) {
  // What his training log has brought is fetched again when he comes back.
  app.worker.post([&log = app.services.trainingLog, id = app.rider.id()] { log.clearImported(id); });
  app.rider.signOut();
}
void createAccount(App& app, const UiAction& action) {
  app.rider.signUp(action.text, action.text2, action.text3, answerTo(app, action));
}
void resetPassword(App& app, const UiAction& action) {
  app.rider.requestPasswordReset(action.text, answerTo(app, action));
}
void saveProfile(App& app, const UiAction& action) {
  app.rider.saveProfile({action.text, action.text2, action.text3, action.index == 1}, answerTo(app, action));
}
bool changeStream(App& app, const UiAction& action) {
  return app.live.handle(action, riding(app) ? Livestream::Riding::Yes : Livestream::Riding::No,
                         platform::nowSeconds());
}
void changeKit(App& app, const UiAction& action) {
  app.services.kits.handle(action);
  app.ui.done(action.request);
}
void restart(App& app, const UiAction&) {
  restartAndUpdate(app);
}
bool changeLand(App& app, const UiAction& action) {
  return app.studio.handleAction(app.ui, action);
}
void quit(App& app, const UiAction&) {
  requestQuit(app);
}

struct Row {
  constexpr Row(Action of, void (*handler)(App& app, const UiAction& action), const char* label = nullptr)
      : kind(of), handle(handler), tap(label) {}
  // For kinds with command words: false when it doesn't know the word.
  constexpr Row(Action of, bool (*handler)(App& app, const UiAction& action), const char* label = nullptr)
      : kind(of), handleWord(handler), tap(label) {}

  Action kind;
  void (*handle)(App& app, const UiAction& action) = nullptr;
  bool (*handleWord)(App& app, const UiAction& action) = nullptr;
  const char* tap;  // the log's word for it
};
constexpr Row rows[] = {
    {Action::OpenWorld, openWorld, "Open world"},
    {Action::Ride, rideWorld, "Ride"},
    {Action::Back, back, "Back"},
    {Action::Pause, pause, "Pause"},
    {Action::Resume, resume, "Resume"},
    {Action::Finish, pause, "Finish"},
    {Action::SaveRide, saveRide, "Save ride"},
    {Action::DiscardRide, endThisRide, "Discard ride"},
    {Action::EndRide, endThisRide, "End ride"},
    {Action::KeepRiding, resume, "Keep riding"},
    {Action::PowerUp, powerUp},
    {Action::PowerDown, powerDown},
    {Action::SetPower, setPower},
    {Action::SimulatedPower, useSimulatedPower},
    {Action::NextCamera, nextCamera},
    {Action::Camera, setCamera},
    {Action::FullScreen, toggleFullscreen},
    {Action::Units, switchUnits},
    {Action::Quit, quit},
    {Action::Stream, changeStream},
    {Action::Storage, handleStorageAction},
    {Action::RestartAndUpdate, restart},
    {Action::Studio, changeLand},
    {Action::Pace, handlePaceAction},
    {Action::Kit, changeKit},
    {Action::Workout, handleWorkoutAction},
    {Action::SelectWorkout, handleWorkoutAction},
    {Action::ConnectTrainingLog, changeTrainingLog, "Connect the training log"},
    {Action::DisconnectTrainingLog, changeTrainingLog, "Disconnect the training log"},
    {Action::ReportProblem, reportProblem, "Report a problem"},
    {Action::FindSensors, searchSensors},
    {Action::SearchAgain, searchSensors},
    {Action::ConnectSensor, useSensor, "Connect sensor"},
    {Action::ForgetSensor, forgetSensor},
    {Action::UseSensor, useSensor, "Use this sensor"},
    {Action::StageEnd, chooseStageEnd},
    {Action::SignIn, signIn, "Sign in"},
    {Action::SignOut, signOut},
    {Action::CreateAccount, createAccount},
    {Action::ResetPassword, resetPassword},
    {Action::SaveProfile, saveProfile},
    {Action::Welcome, takeWelcomeChoice},
    {Action::RideCode, submitRideCode},
    {Action::PasteRideCode, submitRideCode, "Ride code: paste"},
    {Action::DeleteAccount, deleteAccount},
    {Action::RideWithOthers, toggleCompany},
    {Action::Room, handleRoomAction},
    {Action::RideCommand, handleSkyAction},
    {Action::Choice, takeChoice},
    {Action::Editor, handleEditorAction},
    {Action::OpenGpx, handleRoadAction},
    {Action::RoadOpened, handleRoadAction},
    {Action::RideRoad, handleRoadAction},
    {Action::RenameRoad, handleRoadAction},
    {Action::DeleteRoad, handleRoadAction},
    {Action::YourRoads, handleRoadAction},
};

// False when nobody took it.
bool handle(App& app, const UiAction& action) {
  if (asksForTrainer(app, action)) return true;
  for (const Row& row : rows) {
    if (row.kind != action.kind) continue;
    if (row.tap) app.log.event("tap", pv::Json::object().set("label", row.tap));
    if (row.handleWord) return row.handleWord(app, action);
    row.handle(app, action);
    return true;
  }
  return changeRiderSetting(app.rider, action) || app.socialScreens.handleAction(app.ui, action) ||
         app.services.workouts.handle(action) || app.services.history.handleAction(action);
}

void noteUnhandled(App& app, const UiAction& action) {
  app.run.unhandled = "action " + std::to_string(static_cast<int>(action.kind)) + " \"" + action.text + "\"";
  app.log.event("unhandled-click", pv::Json::object().set("kind", static_cast<int>(action.kind)));
}

}  // namespace

void handleInterfaceActions(App& app) {
  std::vector<UiAction> actions = app.ui.takeActions();
  for (const UiAction& action : actions)
    if (!handle(app, action)) noteUnhandled(app, action);
  wipe(actions);
}

}  // namespace pvw
