#include "studio/studio_ui.h"
#include "ui/ui_numbers.h"

#include <algorithm>

namespace pvw {
namespace {

bool ownedByView(const Ui& ui, Page page, const std::vector<UiRect>& areas, float x, float y) {
  return ui.page == page && ui.sheets.empty() &&
         std::none_of(areas.begin(), areas.end(), [&](const UiRect& area) { return contains(area, x, y); });
}

}  // namespace

bool editorOwnsPoint(const Ui& ui, float x, float y) {
  return ownedByView(ui, Page::Editor, ui.impl->state<EditorUi>().interfaceAreas, x, y);
}
bool landOwnsPoint(const Ui& ui, float x, float y) {
  return ownedByView(ui, Page::Land, ui.impl->state<TileUi>().interfaceAreas, x, y);
}
bool isForView(Ui& ui) {
  return ui.impl->takesPress() && ui.impl->isFor("");
}

}  // namespace pvw
