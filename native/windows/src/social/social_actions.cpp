// What the social screens ask for that belongs to no area.
#include "social/open_group.h"
#include "social/social_area.h"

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
      return hub.refresh({SocialList::Group});
    case Page::Studio:
      return hub.refresh({SocialList::Groups, SocialList::Creations});
    default:
      return hub.refresh({SocialList::Groups, SocialList::Events, SocialList::Races, SocialList::Tours});
  }
}

}  // namespace

bool SocialHub::handleAction(Ui& ui, const UiAction& action) {
  ui_ = &ui;
  request_ = action.request;
  for (const SocialArea& area : allSocialAreas())
    if (area.act && area.act(*this, ui, action)) return true;
  switch (action.kind) {
    case Action::TabShown:
      showTab(*this, action);
      return true;
    case Action::SocialBack:
      reload(*this, ui);
      return true;
    case Action::OpenWorldById:
      if (host.openWorld) host.openWorld(action.text);
      return true;
    case Action::RideWorldById:
      if (host.rideWorld) host.rideWorld(action.text);
      return true;
    case Action::WebStudio:
      if (host.openUrl) host.openUrl(state.studioUrl);
      tapped("Open in Studio");
      return true;
    default:
      return false;
  }
}

}  // namespace pvw
