#include "ui/navigation.h"

#include <cstdio>
#include <utility>

#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

enum class Set { Keep, Off, On };
enum class Card { Keep, None, Selected };  // the selected card of the home page
enum class Scroll { Keep, Jump, EaseToTop, JumpToTop, JumpToSaved };

struct Start {
  Card card;
  Set keyboardNav;
  Set focusVisible;
  Scroll scroll;
};

constexpr Start startOf(Way way) {
  switch (way) {
    case Way::Open:
      return {Card::Selected, Set::On, Set::On, Scroll::Jump};
    case Way::Journey:
      return {Card::None, Set::On, Set::On, Scroll::JumpToTop};
    case Way::Tab:
      return {Card::Keep, Set::Off, Set::On, Scroll::Keep};
    case Way::Road:
      return {Card::Keep, Set::Keep, Set::On, Scroll::Keep};
    case Way::View:
      return {Card::Keep, Set::Keep, Set::Keep, Scroll::Keep};
    case Way::HomeTop:
      return {Card::None, Set::On, Set::On, Scroll::EaseToTop};
    case Way::HomeCard:
      return {Card::Selected, Set::Off, Set::On, Scroll::Keep};
    case Way::JourneyBack:
      return {Card::Keep, Set::Keep, Set::On, Scroll::JumpToSaved};
  }
  return {};
}

// To a page with something that it is about.
constexpr Way wayTo(Page page) {
  switch (page) {
    case Page::Road:
      return Way::Road;
    case Page::Journey:
      return Way::Journey;
    case Page::Group:
      return Way::Tab;
    case Page::Land:
    case Page::Editor:
      return Way::View;
    default:
      return Way::Open;
  }
}

void apply(bool& value, Set set) {
  if (set != Set::Keep) value = set == Set::On;
}

// The first sheet over a ride stops it and lies over the pause menu.
void pauseFor(Ui& ui, Sheet number) {
  if (ui.page != Page::Ride || !ui.sheets.empty() || number == Sheet::PowerLost) return;
  ui.post(Action::Pause);
  const bool alone = number == Sheet::Pause || number == Sheet::RideComplete || number == Sheet::EndRide;
  if (!alone && ui.hasSheet(Sheet::Pause)) ui.sheets.push_back(Sheet::Pause);
}

}  // namespace

void go(Ui& ui, Page page, Way way) {
  Ui::Impl& impl = *ui.impl;
  if (page == Page::HomeAgain) page = Page::Home;
  ui.at(ui.page).focus = impl.focusId;
  if (page != ui.page) ui.at(page).from = ui.page;
  ui.page = page;
  ui.sheets.clear();
  if (page != Page::Ride) ui.hudHidden = false;
  impl.resetFocus();
  impl.sliderDrag = false;

  const Start start = startOf(way);
  apply(impl.keyboardNav, start.keyboardNav);
  apply(impl.focusVisible, start.focusVisible);
  if (start.card != Card::Keep)
    ui.at(Page::Home).id = start.card == Card::Selected && page == Page::Home ? ui.about(Page::Route) : "";
  if (start.scroll == Scroll::Jump || start.scroll == Scroll::JumpToTop ||
      start.scroll == Scroll::JumpToSaved)
    impl.scrollJump = true;
  if (start.scroll == Scroll::JumpToTop) impl.scroll = 0;
  if (start.scroll == Scroll::JumpToTop || start.scroll == Scroll::EaseToTop) impl.scrollTarget = 0;
  if (start.scroll == Scroll::JumpToSaved) impl.scroll = impl.scrollTarget = ui.at(page).scroll;
}

bool canShareToGroups(const Ui& ui, const UiFrame& frame) {
  return frame.worldEditing && frame.account.offered && ui.hasSheet(Sheet::Share);
}

void openShareToGroups(Ui& ui, const std::string& kind, const std::string& id, const std::string& title) {
  ui.post({.kind = Action::Share, .text = "share-open", .text2 = id, .text3 = kind + "\n" + title});
  ui.openSheet(Sheet::Share);
}

bool isSocialSheet(Sheet number) {
  return (number >= Sheet::NewGroup && number <= Sheet::ScheduleRide) || number == Sheet::Share ||
         number == Sheet::SharedItem || (number >= Sheet::RaceDetail && number <= Sheet::ScheduleRace) ||
         (number >= Sheet::Report && number <= Sheet::AddTourStage);
}

void leaveSheets(Ui& ui, UiFrame& frame) {
  for (const Sheet number : ui.sheets) {
    const SheetRecord* sheet = ui.impl->registry.find(number);
    if (sheet && sheet->keep && (!sheet->unsaved || sheet->unsaved(*ui.impl))) sheet->keep(ui, *ui.impl);
  }
  ui.sheets.clear();
  for (const DrawScreen step : ui.impl->registry.steps) step(ui, *ui.impl, frame);
}

bool Ui::hasPage(Page number) const {
  return impl->registry.find(number) != nullptr;
}
bool Ui::hasSheet(Sheet number) const {
  return impl->registry.find(number) != nullptr;
}

void Ui::showPage(Page number) {
  go(*this, number, Way::Open);
}
void Ui::goHome(Page number) {
  go(*this, number, Way::Open);
  impl->trainScroll = {.jump = true};
}
const std::string& Ui::about(Page number) const {
  static const std::string nothing;
  const auto place = places_.find(number);
  return place == places_.end() ? nothing : place->second.id;
}

void Ui::open(Page number, std::string_view id) {
  at(number).id = id;
  go(*this, number, wayTo(number));
  if (number == Page::Road) post({.kind = Action::RoadOpened, .id = std::string(id)});
}

void Ui::leavePage() {
  switch (page) {
    case Page::Home:
    case Page::HomeAgain:
    case Page::Ride:
      return;
    case Page::Route:
      if (at(Page::Route).from == Page::Journey) return go(*this, Page::Journey, Way::JourneyBack);
      return go(*this, Page::Home, about(Page::Route).empty() ? Way::HomeTop : Way::HomeCard);
    case Page::Loading:
      return post(Action::Back);
    case Page::Road:
      if (at(Page::Road).from != Page::YourRoads) return go(*this, Page::Home, Way::HomeTop);
      go(*this, Page::YourRoads, Way::Road);
      impl->focusId = at(Page::YourRoads).focus;
      return;
    case Page::Group:
    case Page::Events:
      go(*this, Page::Groups, Way::Tab);
      return post(Action::SocialBack);
    case Page::Groups:
    case Page::Studio:
      go(*this, Page::Home, Way::HomeTop);
      return post(Action::TabShown, 0);
    case Page::TrainingLog:
    case Page::Train:
    case Page::Account:
      return goHome();
    case Page::Land:
      return post({.kind = Action::Studio, .text = "close"});
    case Page::Editor:
      return post({.kind = Action::Editor, .text = "close"});
    case Page::YourRoads:
    case Page::Journey:
      return go(*this, Page::Home, Way::HomeTop);
  }
}

void Ui::openSheet(Sheet number) {
  if (number == Sheet::None || topSheet() == number) return;
  if (!hasSheet(number)) {
    std::fprintf(stderr, "sheet %d is not there\n", static_cast<int>(number));
    return;
  }
  pauseFor(*this, number);
  stackSheet(number);
  hudHidden = false;
}

void Ui::stackSheet(Sheet number) {
  sheets.push_back(number);
  impl->resetFocus();
  impl->focusVisible = true;
}

void Ui::popSheet() {
  if (!sheets.empty()) sheets.pop_back();
  impl->resetFocus();
}

void Ui::closeSheets() {
  const bool resumes = !sheets.empty() && page == Page::Ride;
  sheets.clear();
  impl->resetFocus();
  if (resumes) post(Action::Resume);
}

void Ui::leaveSheet() {
  const Sheet top = topSheet();
  const SheetRecord* record = impl->registry.find(top);
  if (record && record->leave) return record->leave(*this, *impl);
  switch (top) {
    case Sheet::Pause:
    case Sheet::NewLand:
    case Sheet::WorldEditor:
    case Sheet::DeleteLand:
      return closeSheets();
    case Sheet::RideComplete:
      closeSheets();
      return post(Action::KeepRiding);
    case Sheet::EndRide:
      return sheets.size() == 1 ? closeSheets() : popSheet();
    case Sheet::GroupTools:
      popSheet();
      return post(Action::OpenGroup);
    case Sheet::AddObject:
      popSheet();
      return post({.kind = Action::Editor, .text = "browser"});
    case Sheet::SaveChanges:
      popSheet();
      return post({.kind = Action::Editor, .text = "close-cancel"});
    default:
      return popSheet();
  }
}

bool Ui::mayInterrupt() const {
  const bool works = page == Page::Land || page == Page::Editor || page == Page::Account;
  return sheets.empty() && !works && page != Page::Ride && page != Page::Loading;
}

std::string_view Ui::signInText(const UiFrame& frame, std::string_view invitation,
                                std::string_view otherwise) {
  return frame.account.offered ? invitation : otherwise;
}

void Ui::requireSignIn(const UiFrame& frame, AfterSignIn then) {
  if (frame.account.signedIn) return then(*this);
  if (!frame.account.offered)
    return tell("This build of Pelvantir has no accounts: groups, races and rides with friends need one.");
  impl->afterSignIn = {std::move(then)};
  post(Action::SignInWanted);
  openSheet(Sheet::SignIn);
}

}  // namespace pvw
