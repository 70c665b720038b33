#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_rider.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "social/sample_social.h"
#include "social/sample_tours.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

// Tours in a made-up community.
namespace pvw {
namespace {

template <Sheet sheet>
bool show(CaptureRun& run, App& app) {
  goToFrontPage(app);
  signInSample(app.rider);
  SocialHub& hub = app.socialScreens;
  fillSampleSocial(hub, app.options.captureScreen);
  fillSampleTours(hub, app.options.captureScreen);
  app.views.sample = [&app](UiFrame&) { app.socialScreens.pump(); };
  run.settle(2);
  app.ui.openSheet(sheet);
  run.settle(2);
  if (sheet != Sheet::None) return true;
  app.ui.impl->scrollTarget = 1e6f;  // they are the last on the page, which takes back what is too much
  run.settle(1);
  app.ui.impl->scrollJump = true;
  run.settle(2);
  return true;
}

}  // namespace

std::vector<ScreenCapture> tourCaptures() {
  return {{.name = "home-tours", .sampleData = true, .setUp = show<Sheet::None>},
          {.name = "tour", .sampleData = true, .setUp = show<Sheet::TourDetail>},
          {.name = "tour-new", .sampleData = true, .setUp = show<Sheet::TourDetail>},
          {.name = "tour-stage", .sampleData = true, .setUp = show<Sheet::TourDetail>},
          {.name = "tour-riders", .sampleData = true, .setUp = show<Sheet::TourDetail>},
          {.name = "create-tour", .sampleData = true, .setUp = show<Sheet::NewTour>},
          {.name = "add-tour-stage", .sampleData = true, .setUp = show<Sheet::AddTourStage>}};
}

}  // namespace pvw
