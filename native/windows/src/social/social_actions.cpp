// What the social screens ask for that belongs to no area.
#include "platform/web_page.h"
#include "social/social_area.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

constexpr int eventsPage = 4;  // behind the four tabs of the top bar

void showTab(SocialHub& hub, const UiAction& action) {
  hub.log("screen", pv::Json::object().set("tab", action.index));
  if (action.index == 2) hub.refresh({SocialList::Groups, SocialList::Creations});
  if (action.index == 3) hub.refresh({SocialList::Groups, SocialList::Events, SocialList::Races});
  if (action.index == eventsPage) hub.refresh({SocialList::Events, SocialList::Races});
}

void reload(SocialHub& hub, const Ui& ui) {
  switch (ui.page) {
    case Page::Events:
      return hub.refresh({SocialList::Events, SocialList::Races});
    case Page::Group:
      return hub.refresh({SocialList::Group, SocialList::Events, SocialList::Races});
    case Page::Studio:
      return hub.refresh({SocialList::Groups, SocialList::Creations});
    default:
      return hub.refresh({SocialList::Groups, SocialList::Events, SocialList::Races, SocialList::Tours});
  }
}

void openWorld(SocialHub& hub, const UiAction& action) {
  openWorldPage(hub.worlds, hub.ui, action.text);
}
void rideWorld(SocialHub& hub, const UiAction& action) {
  hub.tapped("Group ride");
  hub.ui.post({.kind = Action::Ride, .id = action.text, .text = "group"});
}
void openStudio(SocialHub& hub, const UiAction&) {
  platform::openWebPage(hub.state.studioUrl);
  hub.tapped("Open in Studio");
}

}  // namespace

std::vector<Click> SocialHub::clicks() {
  std::vector<Click> all;
  const auto add = [&](Action kind, std::string_view word, auto act) {
    all.push_back({kind, word, [this, act](const UiAction& action) {
                     request_ = action.request;
                     act(*this, action);
                   }});
  };
  for (const SocialArea& area : allSocialAreas())
    for (const SocialClick& click : area.clicks) add(click.kind, click.word, click.act);
  add(Action::TabShown, "", showTab);
  add(Action::SocialBack, "", [](SocialHub& hub, const UiAction&) { reload(hub, hub.ui); });
  add(Action::OpenWorldById, "", openWorld);
  add(Action::RideWorldById, "", rideWorld);
  add(Action::WebStudio, "", openStudio);
  return all;
}

}  // namespace pvw
