#include "studio/screens/studio_screens.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void drawHome(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  hubPage(ui, impl, frame, drawStudioHome);
}

}  // namespace

ScreenFamily studioScreens() {
  return {.pages = {{.number = Page::Studio, .draw = drawHome}, {.number = Page::Land, .draw = drawLandPage}},
          .sheets = {{.number = Sheet::NewWorld, .draw = drawNewWorld},
                     {.number = Sheet::NewLand, .draw = drawNewLand},
                     {.number = Sheet::DeleteLand, .draw = drawDeleteLand},
                     {.number = Sheet::BuildWorld, .draw = drawBuildWorld},
                     {.number = Sheet::Creations, .draw = drawCreations}}};
}

}  // namespace pvw
