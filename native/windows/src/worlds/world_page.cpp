#include "worlds/world_page.h"

#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {

void openWorldPage(Worlds& worlds, Ui& ui, std::int32_t index) {
  if (index < 0 || static_cast<std::size_t>(index) >= worlds.list.worlds.size()) return;
  const pv::WorldEntry& world = worlds.list.worlds[static_cast<std::size_t>(index)];
  if (ui.page == Page::Ride || ui.page == Page::Loading) return;  // an answer that came late
  askForRouteAnew(worlds, world.id);
  ui.impl->state<StartPoint>() = {};  // one of an earlier ride would stand there in place of "Resume"
  ui.page == Page::Route ? void(ui.at(Page::Route).id = world.id) : ui.open(Page::Route, world.id);
}

}  // namespace pvw
