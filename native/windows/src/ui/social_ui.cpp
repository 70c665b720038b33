#include "ui/social_ui.h"

#include <utility>

#include "social/social_state.h"
#include "ui/account_view.h"
#include "ui/ui_frame.h"

namespace pvw {

bool isSocialSheet(Sheet number) {
  return (number >= Sheet::NewGroup && number <= Sheet::ScheduleRide) || number == Sheet::Share ||
         number == Sheet::SharedItem ||
         (number >= Sheet::RaceDetail && number <= Sheet::ScheduleRace) ||
         (number >= Sheet::Report && number <= Sheet::AddTourStage);
}

void openScheduleRace(Ui& ui, std::string_view groupId) {
  ui.impl->state<SocialUi>().raceFor = groupId;
  ui.openSheet(Sheet::ScheduleRace);
}

void openRace(Ui& ui, std::string_view raceId) {
  ui.post({.kind = Action::Race, .text = "open", .text2 = std::string(raceId)});
  ui.openSheet(Sheet::RaceDetail);
}

void SocialUi::afterSignIn(Ui& ui, const UiFrame& frame) {
  if (pending == AfterSignIn::Nothing) return;
  if (ui.topSheet() == Sheet::SignIn) {
    waitedForSignIn = true;
  } else if (frame.account && frame.account->signedIn) {
    const AfterSignIn then = std::exchange(pending, AfterSignIn::Nothing);
    if (then == AfterSignIn::JoinGroup) return ui.post({.kind = Action::JoinGroup, .text = pendingText});
    then == AfterSignIn::NewGroup ? openNewGroup(ui) : openJoinByInvitation(ui);
  } else if (waitedForSignIn || ui.sheets.empty()) {
    pending = AfterSignIn::Nothing;  // the rider thought better of it
  }
}

void SocialUi::followNotices(Ui& ui, const UiFrame& frame) {
  struct Row {
    std::string_view tag;
    Sheet closes;
    Sheet opens = Sheet::None;
  };
  constexpr Row rows[] = {
      {"feedback", Sheet::GroupFeedback},
      {"scheduled", Sheet::ScheduleRide},
      {"member-removed", Sheet::LeaveGroup},
      {"race-scheduled", Sheet::ScheduleRace, Sheet::RaceDetail},
      {"race-cancelled", Sheet::RaceDetail},
      {"shared", Sheet::Share},
      {"share-removed", Sheet::SharedItem},
      {"tour-created", Sheet::NewTour, Sheet::TourDetail},
      {"tour-deleted", Sheet::TourDetail},
  };
  if (!frame.community || std::exchange(seenChanges, frame.community->changeCount) == frame.community->changeCount)
    return;
  for (const Row& row : rows) {
    if (row.tag != frame.community->changeTag || row.closes != ui.topSheet()) continue;
    ui.popSheet();
    ui.openSheet(row.opens);
  }
}

}  // namespace pvw
