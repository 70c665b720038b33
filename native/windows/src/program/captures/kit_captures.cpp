/*
 * Fills the kit store with two sample designs and opens the kit studio on a given tab and section,
 * once per picture. The studio's own state is there to be changed only after the sheet was opened
 * and a frame settled, so showStudio settles, sets the tab, section and camera, and settles again.
 * The rider's preview is finished last, when the design and the view are decided.
 */
#include "kit/kit_shelf.h"
#include "kit/screens/kit_studio.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_training.h"
#include "program/captures/screens.h"
#include "program/dress_rider.h"
#include "pv/apparel/kit_edits.h"
#include "ui/ui_numbers.h"

// The kit studio with a rider who has two designs of their own.
namespace pvw {
namespace {

// Starts from the design worn so far and replaces its name, colours, pattern and marks, so
// whatever else a design holds comes from the worn one.
pv::apparel::KitDesign sampleDesign(const KitShelf& kits) {
  pv::apparel::KitDesign design = wornDesign(kits.designs);
  design.name = "Sunday best";
  design.colours = {
      {"jersey.body", 0x1F5FD0}, {"bibs.body", 0x15171A}, {"helmet", 0xF2F2F2}, {"shoes", 0xF2F2F2}};
  design.pattern =
      pv::apparel::KitPattern{.kind = "band", .on = {"jersey.body"}, .colours = {0xF2B01E, 0xF2F2F2}};
  design.marks = {{.slot = "chest", .text = "Ada", .colour = 0xF2F2F2},
                  {.slot = "back", .text = "Pelvantir"}};
  return design;
}

// The tab and section are template arguments, so that each picture gets a function of its own with
// the plain signature that setUp takes.
template <KitTab tab, int section = 0>
bool showStudio(CaptureRun& run, App& app) {
  showTrainingSamples(app);
  pv::apparel::KitDesigns& store = app.services.kits.designs;
  // sampleDesign reads the store before this assignment replaces its designs. The second design
  // needs at least three presets to exist.
  store.designs = {{"sample01", sampleDesign(app.services.kits)},
                   {"sample02", pv::apparel::kitPresets()[2].design}};
  store.designs[1].design.name = "My " + pv::apparel::lowerFirst(store.designs[1].design.name);
  // Must be the id of one of the designs above. It makes the blue "Sunday best" the worn one.
  store.worn = "sample01";
  app.ui.openSheet(Sheet::KitStudio);
  run.settle(1);  // opens it, so that the camera can be put where it comes to rest
  KitUi& kit = app.ui.impl->state<KitUi>();
  kit.tab = tab;
  // One number serves both tabs, as only the section of the tab in view matters for the picture.
  kit.riderSection = kit.patternSection = section;
  if (tab == KitTab::Rider) lookAtRiderSection(kit);
  // Puts the camera at the end of its movement, with nothing left between from and to, so the
  // picture doesn't catch it on the way.
  kit.camera = kit.cameraFrom = kit.cameraTo;
  run.settle(1);
  finishRiderPreview(app);
  return true;
}

}  // namespace

std::vector<ScreenCapture> kitCaptures() {
  return {{.name = "kit-designs", .sampleData = true, .setUp = showStudio<KitTab::Designs>},
          {.name = "kit-colours", .sampleData = true, .setUp = showStudio<KitTab::Colours>},
          {.name = "kit-pattern", .sampleData = true, .setUp = showStudio<KitTab::Pattern>},
          {.name = "kit-pattern-colours", .sampleData = true, .setUp = showStudio<KitTab::Pattern, 1>},
          {.name = "kit-pattern-where", .sampleData = true, .setUp = showStudio<KitTab::Pattern, 2>},
          {.name = "kit-lettering", .sampleData = true, .setUp = showStudio<KitTab::Lettering>},
          {.name = "kit-hair", .sampleData = true, .setUp = showStudio<KitTab::Rider>},
          {.name = "kit-face", .sampleData = true, .setUp = showStudio<KitTab::Rider, 1>},
          {.name = "kit-skin", .sampleData = true, .setUp = showStudio<KitTab::Rider, 2>}};
}

}  // namespace pvw
