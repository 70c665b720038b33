/*
 * Sets up the two dialogs for riding together, filled from a sample room, and reports what they
 * show. The sample is loaded first, then the front page is opened and given time to settle, and
 * only then does the dialog open on top. Both set-ups end by checking that the expected sheet is
 * uppermost, so a dialog that stays shut becomes an error and not a wrong picture.
 */
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "rooms/screens/riding.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"

// Riding together, with a private ride that nobody has opened.
namespace pvw {
namespace {

void showSample(App& app, const std::string& screen) {
  static RoomView sample;  // lives as long as the picture
  // The view is copied once after loading, so later changes to app.rooms don't alter the picture.
  // The callback needs no capture, since the copy is static.
  app.rooms.loadSample(screen);
  sample = app.rooms.view();
  app.views.sample = [](UiFrame& frame) { frame.room = &sample; };
}

bool showPrivateRide(CaptureRun& run, App& app) {
  showSample(app, "rooms-private");
  goToFrontPage(app);
  openWorldPage(app.worlds, app.ui, app.road.world());
  // The world's page is drawn before the dialog for that same world is laid over it.
  run.settle(2);
  openJoinDialog(app.ui, Sheet::Riding, app.road.world());
  return app.ui.topSheet() == Sheet::Riding || app.errors.fail("the Riding dialog did not open");
}

bool showJoin(CaptureRun& run, App& app) {
  showSample(app, "rooms-join");
  goToFrontPage(app);
  run.settle(2);
  openJoinDialog(app.ui, Sheet::JoinRide);
  // Typed after the dialog was opened, so that the keys go to it.
  run.type("samp-le23");
  return app.ui.topSheet() == Sheet::JoinRide || app.errors.fail("the Join a ride dialog did not open");
}

}  // namespace

// Adds the dialog and the chosen room to the report's "capture" part. With no room joined for this
// world the fields are still there, with a default target's values.
void describeRoom(const App& app, pv::Json& report) {
  const Joined* joined = app.choice.on(app.road.world());
  const pv::social::RideTarget room = joined ? joined->room : pv::social::RideTarget();
  const Sheet sheet = app.ui.topSheet();
  // Taken out, extended and put back, so that entries already in it are kept.
  pv::Json capture = report["capture"];
  // Empty when the interface is off, which differs from "none": an interface that has neither of
  // these two dialogs on top.
  capture.set("dialog", !app.run.uiOn              ? ""
                        : sheet == Sheet::JoinRide ? "join-ride"
                        : sheet == Sheet::Riding   ? "riding-with"
                                                   : "none");
  capture.set(
      "room",
      pv::Json::object().set("world", room.world).set("instance", room.instance).set("code", room.code));
  report.set("capture", capture);
}

std::vector<ScreenCapture> roomCaptures() {
  return {{.name = "rooms-private", .sampleData = true, .setUp = showPrivateRide, .describe = describeRoom},
          {.name = "rooms-join", .sampleData = true, .setUp = showJoin, .describe = describeRoom}};
}

}  // namespace pvw
