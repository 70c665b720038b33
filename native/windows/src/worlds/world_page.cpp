#include "worlds/world_page.h"

#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {

void openWorldPage(Worlds& worlds, Ui& ui, const std::string& id) {
  if (!worlds.list.find(id)) return;
  if (ui.page == Page::Ride || ui.page == Page::Loading) return;  // an answer that came late
  askForRouteAnew(worlds, id);
  ui.impl->state<StartPoint>() = {};  // one of an earlier ride would stand there in place of "Resume"
  ui.page == Page::Route ? void(ui.at(Page::Route).id = id) : ui.open(Page::Route, id);
}

}  // namespace pvw
