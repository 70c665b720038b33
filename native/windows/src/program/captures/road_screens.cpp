/*
 * Shows the pages for a rider's own roads, with GPX files from the command line as the roads. The
 * set-ups build on each other: the front page with the roads added, then the list, then the first
 * road's page, then a dialog or the sharing rows on it. When a step returns false, the ones that
 * build on it stop too. The dialogs are reached by key presses, so these pictures also show that
 * the keyboard gets there.
 */
#include <memory>

#include "platform/keys.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_rider.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "pv/base/file.h"
#include "pv/route/gpx_document.h"
#include "pv/route/road_library.h"
#include "social/creations_view.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// The rider's own roads, made of the --gpx files of this run alone.
namespace pvw {
namespace {

// A view without a copy: the bytes must outlive it. In showHome they do, as the route is made
// within the same statement.
std::string_view textOf(const pv::Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Returns true even when files fail. Their errors are recorded, and it is showRoads that insists
// on at least one road.
bool showHome(CaptureRun&, App& app) {
  app.roads.nothingKept = true;
  for (const std::string& path : app.options.gpxFiles) {
    pv::Bytes bytes;
    if (!pv::readFile(path, bytes)) {
      app.errors.fail("cannot read " + path);  // the others are shown all the same
      continue;
    }
    try {
      app.roads.add(pv::routeDocument(pv::importGpxRoute(textOf(bytes), pv::roadNameOfFile(path))));
    } catch (const pv::GpxError& error) {
      app.errors.fail(path + ": " + error.what());
    }
  }
  goToFrontPage(app);
  return true;
}

bool showRoads(CaptureRun& run, App& app) {
  if (!showHome(run, app)) return false;
  if (app.roads.all().empty())
    return app.errors.fail("--capture-screen " + app.options.captureScreen + " needs --gpx FILE");
  app.ui.showPage(Page::YourRoads);
  return true;
}

bool showRoad(CaptureRun& run, App& app) {
  if (!showRoads(run, app)) return false;
  app.ui.open(Page::Road, app.roads.all().front().id);
  // Lets the page be laid out before showSheet sends keys to it.
  run.settle(1);
  return true;
}

// As a rider gets there with the keys.
bool showSheet(CaptureRun& run, App& app, int tabs, Sheet sheet) {
  if (!showRoad(run, app)) return false;
  for (int i = 0; i < tabs; ++i) app.ui.key(platform::keyTab, false, false, false);
  app.ui.key(platform::keyEnter, false, false, false);
  run.settle(1);
  return app.ui.topSheet() == sheet ||
         app.errors.fail("the " + app.options.captureScreen + " dialog did not open from the route page");
}

bool showRename(CaptureRun& run, App& app) {
  return showSheet(run, app, 1, Sheet::RenameRoad);
}
bool showDelete(CaptureRun& run, App& app) {
  return showSheet(run, app, 2, Sheet::DeleteRoad);
}

// Signed in, with groups to share it with, and a world that was built from it.
bool showSharing(CaptureRun& run, App& app) {
  if (!showRoad(run, app)) return false;
  struct Sample {
    SocialState community;
    CreationsView creations;
  };
  // Held by the callback below, as the frame keeps only pointers into it.
  const auto sample = std::make_shared<Sample>();
  signInSample(app.rider);
  sample->community.available = sample->community.signedIn = true;
  if (app.options.captureScreen == "road-world-row") {
    // Must be the road that showRoad opened, which is the first one as well. The world's id
    // likewise has to be the same in shownBuild and in the answers.
    sample->creations.shownRoad = app.roads.all().front().id;
    sample->creations.shownBuild.state = pv::social::WorldBuildState::ready;
    sample->creations.shownBuild.world = "gen-sample";
    sample->community.whoEdits.answers = {{"gen-sample", WhoEdits::Answer::yes}};
  }
  app.views.sample = [sample](UiFrame& frame) {
    frame.community = &sample->community;
    frame.worldEditing = &sample->creations;
  };
  return true;
}

bool showNotice(CaptureRun& run, App& app) {
  if (!showRoads(run, app)) return false;
  try {
    // Reads a text that can't be a GPX file, so that the notice carries the reader's real message
    // and follows it when the wording changes. The name holiday.gpx is made up.
    pv::importGpxRoute("not a gpx", "My route");
  } catch (const pv::GpxError& error) {
    app.ui.tell(std::string("holiday.gpx was not added. ") + error.what());
  }
  return true;
}

}  // namespace

// The last two share a set-up, and "road-world-row" is compared with by name in showSharing.
std::vector<ScreenCapture> roadCaptures() {
  return {{.name = "gpx-home", .setUp = showHome},
          {.name = "gpx-roads", .setUp = showRoads},
          {.name = "gpx-route", .setUp = showRoad},
          {.name = "gpx-rename", .setUp = showRename},
          {.name = "gpx-delete", .setUp = showDelete},
          {.name = "gpx-notice", .setUp = showNotice},
          {.name = "gpx-route-share", .sampleData = true, .setUp = showSharing},
          {.name = "road-world-row", .sampleData = true, .setUp = showSharing}};
}

}  // namespace pvw
