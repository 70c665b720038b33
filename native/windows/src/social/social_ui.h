#pragma once
#include <optional>
#include <string>

#include "ui/ui_impl.h"

namespace pvw {

// What the social screens remember: impl.state<SocialUi>(). Each dialog keeps its own texts in its file.
struct SocialUi {
  Page framedPage = {};  // the social page that was drawn last
  bool guidelinesShown = false;

  std::optional<std::string> raceFor;  // ScheduleRace begins anew, for this group; "" for everyone

  struct {
    Sheet dialog = {}, next = {};
    RequestNumber request = 0;
  } asked;

  void followAnswer(Ui& ui);  // once a frame: closes what has done its work
};

// For a dialog that closes once this is done, and makes room for the next one. What was done then becomes a notice.
RequestNumber askAndClose(Ui& ui, UiAction action, Sheet next = {});
bool closesDialog(const Ui& ui, RequestNumber request);

// On the way to them from several pages.
void openScheduleRace(Ui& ui, std::string_view groupId);
void openRace(Ui& ui, std::string_view raceId);
void openNewGroup(Ui& ui);
void openJoinByInvitation(Ui& ui);

void leaveToGroups(Ui& ui, Ui::Impl& impl);  // of a group, and of the events

// F5, on every page that shows what the community knows.
bool reloadKey(Ui& ui, Ui::Impl& impl, const KeyPress& press);

}  // namespace pvw
