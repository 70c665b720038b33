#include "studio/screens/studio_screens.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void drawHome(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  hubPage(ui, impl, frame, drawStudioHome);
}

void leaveLand(Ui& ui, Ui::Impl&) {
  ui.post({.kind = Action::Studio, .text = "close"});
}

}  // namespace

ScreenFamily studioScreens() {
  return {.pages = {{.number = Page::Studio,
                     .draw = drawHome,
                     .leave = leaveToRideTab,
                     .tab = Tab::Studio,
                     .scrolls = true,
                     .switchesUnits = true,
                     .reloads = true},
                    {.number = Page::Land,
                     .draw = drawLandPage,
                     .keys = escapeLeaves,
                     .leave = leaveLand,
                     .tab = Tab::Studio,
                     .way = Way::View,
                     .ownKeys = true,
                     .noticesAbove = true}},
          .sheets = {{.number = Sheet::NewWorld, .draw = drawNewWorld},
                     {.number = Sheet::NewLand, .draw = drawNewLand, .leave = leaveAllSheets},
                     {.number = Sheet::DeleteLand, .draw = drawDeleteLand, .leave = leaveAllSheets},
                     {.number = Sheet::BuildWorld, .draw = drawBuildWorld},
                     {.number = Sheet::Creations, .draw = drawCreations}}};
}

}  // namespace pvw
