#include "social/social_ui.h"

#include <utility>

#include "platform/keys.h"
#include "social/social_state.h"
#include "ui/navigation.h"
#include "ui/ui_numbers.h"

namespace pvw {

void openScheduleRace(Ui& ui, std::string_view groupId) {
  ui.impl->state<SocialUi>().raceFor = groupId;
  ui.openSheet(Sheet::ScheduleRace);
}

void openRace(Ui& ui, std::string_view raceId) {
  ui.post({.kind = Action::Race, .text = "open", .text2 = std::string(raceId)});
  ui.openSheet(Sheet::RaceDetail);
}

void SocialUi::followAnswer(Ui& ui) {
  if (ui.topSheet() != asked.dialog) asked = {};  // the rider has gone on
  const Outcome& outcome = ui.answerTo(asked.request);
  if (outcome.state == Outcome::None || outcome.state == Outcome::Waiting) return;
  const Outcome::State state = outcome.state;
  const std::string text = outcome.text;
  const Sheet next = std::exchange(asked, {}).next;
  if (state != Outcome::Done) return;
  ui.popSheet();
  ui.openSheet(next);
  if (!text.empty() && !topSheetOf(ui).ofCommunity) ui.tell(text, Ui::Told::OverSheetsToo);
}

bool closesDialog(const Ui& ui, RequestNumber request) {
  const SocialUi& state = ui.impl->state<SocialUi>();
  return request != 0 && state.asked.request == request && state.asked.dialog == ui.topSheet();
}

RequestNumber askAndClose(Ui& ui, UiAction action, Sheet next) {
  const RequestNumber request = ui.ask(std::move(action));
  ui.impl->state<SocialUi>().asked = {ui.topSheet(), next, request};
  return request;
}

void leaveToGroups(Ui& ui, Ui::Impl&) {
  go(ui, Page::Groups, Way::Tab);
  ui.post(Action::SocialBack);
}

bool reloadKey(Ui& ui, Ui::Impl&, const KeyPress& press) {
  if (press.key != platform::keyF5) return false;
  if (!press.repeat) ui.post(Action::SocialBack);
  return true;
}

}  // namespace pvw
