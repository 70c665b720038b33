#include "social/screens/social_screens.h"

#include <algorithm>

#include "rider/sign_in.h"
#include "social/screens/schedule_ride.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void step(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  SocialUi& social = impl.state<SocialUi>();
  const bool framed =
      ui.page == Page::Groups || ui.page == Page::Group || ui.page == Page::Events || ui.page == Page::Studio;
  if (!framed) social.framedPage = ui.page;  // the next one begins at its top
  if (std::ranges::find(ui.sheets, Sheet::Share) == ui.sheets.end()) forgetShareTicks(impl);
  social.followAnswer(ui);
  goOnAfterSignIn(ui, frame);
}

template <DrawSocialContent content>
void page(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  hubPage(ui, impl, frame, content);
}

void leaveGroupTools(Ui& ui, Ui::Impl&) {
  ui.popSheet();
  ui.post(Action::OpenGroup);
}

}  // namespace

ScreenFamily socialScreens() {
  return {.pages = {{.number = Page::Groups,
                     .draw = page<drawGroupsPage>,
                     .keys = reloadKey,
                     .leave = leaveToHomeTab,
                     .tab = Page::Groups,
                     .tabText = "Groups",
                     .tabPlace = 4,
                     .scrolls = true,
                     .switchesUnits = true},
                    {.number = Page::Group,
                     .draw = page<drawGroupPage>,
                     .keys = reloadKey,
                     .leave = leaveToGroups,
                     .tab = Page::Groups,
                     .way = Way::Tab,
                     .scrolls = true,
                     .switchesUnits = true}},
          .sheets = {{.number = Sheet::NewGroup, .draw = drawNewGroup},
                     {.number = Sheet::JoinByInvitation, .draw = drawJoinByInvitation},
                     {.number = Sheet::GroupTools, .draw = drawGroupTools, .leave = leaveGroupTools},
                     {.number = Sheet::LeaveGroup, .draw = drawLeaveGroup},
                     {.number = Sheet::GroupFeedback, .draw = drawGroupFeedback},
                     {.number = Sheet::ScheduleRide, .draw = drawScheduleRide},
                     {.number = Sheet::Share, .draw = drawShareToGroups},
                     {.number = Sheet::SharedItem, .draw = drawSharedItem},
                     {.number = Sheet::Report, .draw = drawReport},
                     {.number = Sheet::BlockedRiders, .draw = drawBlockedRiders},
                     {.number = Sheet::Guidelines, .draw = drawGuidelines}},
          .steps = {step},
          .ofCommunity = true};
}

}  // namespace pvw
