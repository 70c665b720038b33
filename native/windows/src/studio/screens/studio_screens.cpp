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
                     .keys = reloadKey,
                     .leave = leaveToHomeTab,
                     .tab = Page::Studio,
                     .tabText = "Studio",
                     .tabPlace = 3,
                     .scrolls = true,
                     .switchesUnits = true},
                    {.number = Page::Land,
                     .draw = drawLandPage,
                     .keys = escapeLeaves,
                     .leave = leaveLand,
                     .tab = Page::Studio,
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
