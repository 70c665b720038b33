#include "platform/folders.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/events/ride_frame.h"
#include "program/open_training.h"
#include "program/services.h"
#include "program/session_log.h"
#include "toolbox/rider_file.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

// "NAME {…}", the document left out when there is nothing to tell.
void logSensorEvent(ClientLog& log, const std::string& event) {
  const std::size_t blank = event.find(' ');
  const pv::Json fields = blank == std::string::npos ? pv::Json() : pv::Json::parse(event.substr(blank + 1));
  log.event(event.substr(0, blank), fields.type() == pv::Json::Object ? fields : pv::Json::object());
}

void tellAboutRiderFiles(App& app, double now) {
  watchRiderFiles(now);
  if (const auto trouble = takeRiderFileTrouble()) app.ui.tell(*trouble);
}

void showTrainingLog(const Rider& rider, Services& services) {
  TrainingLogView& view = services.history.trainingLogView;
  const TrainingLogState state = services.trainingLog.state();
  // Until the service has answered nobody knows whether there is a connection: who has one would be asked for his key.
  view = {.shown = rider.signedIn() && state.known,
          .connected = state.connected,
          .busy = state.busy,
          .line = services.trainingLog.statusLine(),
          .message = state.message,
          .messageIsError = state.messageIsError};
  if (!state.connected) return;
  if (state.importing) {
    view.line += "  ·  fetching your rides…";
  } else if (!state.importMessage.empty()) {
    view.line += "  ·  " + state.importMessage;
  } else if (state.importedCount > 0) {
    view.line += "  ·  " + std::to_string(state.importedCount) +
                 (state.importedCount == 1 ? " ride" : " rides") + " from " + trainingLogName +
                 " in Training";
  }
}

// Who keeps something of an account has one function for it, and a line here.
void tellOfOtherRider(App& app) {
  app.services.history.forgetRider();
  app.services.trainingLog.forget();
  app.services.kits.forgetRider();
  app.rooms.forgetRider();
  if (app.rider.takeLeaving()) {  // what he had joined and chosen for his next ride
    app.choice.forgetRider();
    app.services.workouts.selectWorkout("");
  }
  app.roads.showTo(app.rider.lastId());
  app.studio.forgetRider();
  app.socialScreens.forgetRider();
  app.live.load(platform::dataFolder(), app.options, app.rider.lastId());
  loadHisProgress(app);
}

}  // namespace

void pumpServices(App& app, double now) {
  for (JobQueue* queue : {&app.worker, &app.loader, &app.stageWork}) queue->deliver();
  if (!app.run.servicesStarted) return;
  Services& services = app.services;
  app.rider.update(mayAskAgain(app));
  if (app.rider.takeSessionEnd())
    app.ui.tell("Your account asks you to sign in again. Until then your rides stay on this PC.");
  if (app.rider.takeChange()) tellOfOtherRider(app);
  tellAboutRiderFiles(app, now);
  showTrainingLog(app.rider, services);
  app.rooms.update();
  if (app.run.uiOn) app.links.update(now);
  if (app.links.takeArrival() && app.window) app.window->restoreAndRaise();
  answerNote(app);
  app.rideSession.saver.deliver();
  app.rideSession.saver.watch(now);
  announceSavedRides(app);
  app.live.tick(now);
  for (const std::string& event : services.sensors.takeEvents()) logSensorEvent(app.log, event);
  services.sensors.update();
  rideWithNewTrainer(app);
  const bool mayAsk = mayAskAgain(app);
  if (mayAsk) askAgain(app.worlds);
  services.workouts.frame();
  services.history.frame(mayAsk);
}

}  // namespace pvw
