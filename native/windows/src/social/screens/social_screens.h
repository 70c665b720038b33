#pragma once
#include "social/screens/social_page.h"

// The pages and dialogs of groups, events and moderation, each in the file of its name.
namespace pvw {

void drawGroupsPage(PageColumn& column, const SocialState& state);
void drawGroupPage(PageColumn& column, const SocialState& state);

void drawNewGroup(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawJoinByInvitation(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawLeaveGroup(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawGroupFeedback(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawGroupTools(Ui& ui, Ui::Impl& impl, UiFrame& frame);

void forgetShareTicks(Ui::Impl& impl);  // the sheet begins anew
void drawShareToGroups(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawSharedItem(Ui& ui, Ui::Impl& impl, UiFrame& frame);

void drawReport(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawBlockedRiders(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawGuidelines(Ui& ui, Ui::Impl& impl, UiFrame& frame);

// What LeaveGroup asks about.
enum class ConfirmKind { Leave, LeavePrivate, DeleteGroup, RemoveMember };
void openConfirmation(Ui& ui, ConfirmKind kind, std::string id, std::string name);
void openGroupFeedback(Ui& ui);
void openGroupTools(Ui& ui);

}  // namespace pvw
