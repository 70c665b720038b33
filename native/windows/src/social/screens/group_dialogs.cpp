// Into a group and out of it: NewGroup, JoinByInvitation, LeaveGroup and GroupFeedback.
#include "pv/base/text.h"
#include "social/screens/social_screens.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr int longestField = 600;  // bytes

// What the group dialogs keep from one frame to the next. The state is one object shared by all of
// them, so the open functions below clear or set the fields of their own dialog before its sheet
// opens, and the draw functions read and change them on later frames.
struct GroupForms {
  std::string name, about, invitation, feedback;
  bool open = false;

  // Set together by openConfirmation and read by drawLeaveGroup. The kind chooses the question and
  // the action, and the id says whom or what it is about.
  ConfirmKind confirmKind = ConfirmKind::Leave;
  std::string confirmId, confirmName;
};

// A text field's box in a dialog. `below` counts unscaled units from the top of the panel, while
// the left edge and the width come from the content area. At scale 1.5, a `below` of 122 puts the
// field 183 pixels under the panel's top and makes it 81 high.
UiRect fieldBox(const Dialog& dialog, float scale, float below) {
  return {dialog.content.x, dialog.panel.y + below * scale, dialog.content.w, 54 * scale};
}

}  // namespace

// Empties the draft first, so that the words of an earlier visit do not come back, and starts with
// a group that is not open to everyone.
void openNewGroup(Ui& ui) {
  GroupForms& forms = ui.impl->state<GroupForms>();
  forms.name.clear();
  forms.about.clear();
  forms.open = false;
  ui.openSheet(Sheet::NewGroup);
}

void openJoinByInvitation(Ui& ui) {
  ui.impl->state<GroupForms>().invitation.clear();
  ui.openSheet(Sheet::JoinByInvitation);
}

void openGroupFeedback(Ui& ui) {
  ui.impl->state<GroupForms>().feedback.clear();
  ui.openSheet(Sheet::GroupFeedback);
}

// One sheet serves four questions. What `id` names depends on the kind: the member for
// RemoveMember, the group for the others. The strings are moved into the state because the sheet
// needs them after this call has returned.
void openConfirmation(Ui& ui, ConfirmKind kind, std::string id, std::string name) {
  GroupForms& forms = ui.impl->state<GroupForms>();
  forms.confirmKind = kind;
  forms.confirmId = std::move(id);
  forms.confirmName = std::move(name);
  ui.openSheet(Sheet::LeaveGroup);
}

void drawNewGroup(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  GroupForms& forms = impl.state<GroupForms>();
  const Dialog dialog = dialogFrame(impl, "New group", 620, 560, {.titleSize = 32});
  // The field takes two limits, one in bytes and one in characters. A UTF-8 character has at most
  // four bytes, so the byte limit is four times the other and does not cut a name short that is
  // within its characters.
  impl.textField("NAME", &forms.name, fieldBox(dialog, s, 122),
                 {.limit = 4 * pv::social::longestGivenName, .characters = pv::social::longestGivenName});
  impl.textField("WHAT IS IT FOR?", &forms.about, fieldBox(dialog, s, 220), {.limit = longestField});
  const UiRect row{dialog.content.x, dialog.panel.y + 290 * s, dialog.content.w, 52 * s};
  // The click is handled after the row has been drawn. The paragraph below already tells of the
  // new choice in this frame, while "On" or "Off" in the row follows with the next one.
  if (impl.button("Open to everyone", row, ButtonStyle::Row, {.detail = forms.open ? "On" : "Off"}))
    forms.open = !forms.open;
  impl.paragraph(forms.open
                     ? "Anyone on Pelvantir can find and join this group."
                     : "Off: only riders with your invitation link can see or join it. Friends, a club, your "
                       "athletes: the same thing serves all of them.",
                 row.x, row.y + 62 * s, row.w, 15 * s, faded(ink, 0.6f));
  // Trimmed before it is measured, so spaces do not count: "  ab " leaves two bytes and Create
  // stays off, "abc" turns it on. The trimmed name is also what is sent.
  const std::string name = pv::trimText(forms.name);
  const DialogButton create{"Create", "Creating…", ButtonStyle::Primary, {.enabled = name.size() > 2}};
  // The index of the action carries the choice: 1 for a group open to everyone, 0 for one by
  // invitation.
  if (socialFooter(ui, impl, dialog.panel, communityOf(frame), create))
    ui.post(
        {.kind = Action::CreateGroup, .text = name, .text2 = pv::trimText(forms.about), .index = forms.open});
}

void drawJoinByInvitation(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr std::size_t shortest = 16;
  const float s = impl.scale;
  std::string& text = impl.state<GroupForms>().invitation;
  const Dialog dialog = dialogFrame(impl, "Join by invitation", 620, 420, {.titleSize = 32});
  const UiRect box = fieldBox(dialog, s, 122);
  const bool entered = impl.textField("PASTE THE INVITATION LINK", &text, box, {.limit = longestField});
  // Pasting replaces what the field holds, but a clipboard without text leaves it alone. The text
  // is cut to the field's own limit, since it does not come through the field. As this runs before
  // the link is looked for, Join judges the pasted text in the same frame.
  if (impl.button("Paste from clipboard", {box.x, box.y + 68 * s, 260 * s, 48 * s}, ButtonStyle::Secondary))
    if (const std::string pasted = pv::trimText(impl.readClipboardFlat()); !pasted.empty())
      text = pv::truncateBytes(pasted, longestField);
  impl.label("Ctrl + V pastes", box.x + 280 * s, box.y + 82 * s, {.size = 15 * s}, faded(ink, 0.5f));
  // A link is taken from its "http" up to the next space, so a whole message can be pasted. In
  // "Come: http… now" it starts at 6. When no space follows, find answers npos, and substr stops
  // at the end of the text by itself. Without "http" the trimmed text is taken as it is, so a bare
  // code can be entered too.
  const std::size_t link = text.find("http");  // in a whole message
  const std::string token =
      link == text.npos ? pv::trimText(text) : text.substr(link, text.find(' ', link) - link);
  const ButtonOptions ready{.enabled = token.size() >= shortest, .entered = entered};
  if (socialFooter(ui, impl, dialog.panel, communityOf(frame),
                   {"Join", "Joining…", ButtonStyle::Primary, ready}))
    ui.post({.kind = Action::AcceptInvitation, .text = token});
}

void drawLeaveGroup(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  struct Row {
    const char *before, *after, *body, *button;
    Action action;
  };
  // Indexed by the number of the ConfirmKind, so the rows must stand in the order of its
  // enumerators, and a new kind needs a row here. The first two send the same action and differ in
  // what they say about coming back.
  constexpr Row rows[] = {
      {"Leave ", "?", "You can join again whenever you like.", "Leave group", Action::LeaveGroup},
      {"Leave ", "?",
       "You will need a new invitation to come back. What you shared here is withdrawn from it.",
       "Leave group", Action::LeaveGroup},
      {"Delete ", " for everyone?",
       "Its announcements, rides and invitations go with it. Roads and workouts members shared stay with "
       "their authors.",
       "Delete group", Action::DeleteGroup},
      {"Remove ", "?",
       "They leave the group. They can come back only with a new invitation (or by joining again if it is "
       "open).",
       "Remove from group", Action::RemoveMember},
  };
  const float s = impl.scale;
  const GroupForms& forms = impl.state<GroupForms>();
  const SocialState& state = communityOf(frame);
  const Row& row = rows[static_cast<std::size_t>(forms.confirmKind)];
  // The name stands between the two parts of the row: "Delete " + "Hill Riders" + " for
  // everyone?".
  const Dialog dialog = dialogFrame(impl, row.before + forms.confirmName + row.after, 600, 320);
  impl.paragraph(row.body, dialog.content.x, dialog.panel.y + 88 * s, dialog.content.w, 17 * s,
                 faded(ink, 0.8f));
  if (socialFooter(ui, impl, dialog.panel, state, {row.button, "Working…", ButtonStyle::Secondary}))
    askAndClose(ui, {.kind = row.action, .text = forms.confirmId});
}

void drawGroupFeedback(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  std::string& text = impl.state<GroupForms>().feedback;
  const Dialog dialog = dialogFrame(impl, "Feedback to the administrators", 620, 380);
  const bool entered =
      impl.textField("WHAT SHOULD BE BETTER?", &text, fieldBox(dialog, s, 122), {.limit = longestField});
  // Measured without the spaces around it; fewer than two bytes keep Send off. The field itself
  // keeps what was typed.
  const std::string trimmed = pv::trimText(text);
  const ButtonOptions ready{.enabled = trimmed.size() > 1, .entered = entered};
  if (!socialFooter(ui, impl, dialog.panel, communityOf(frame),
                    {"Send", "Sending…", ButtonStyle::Primary, ready}))
    return;
  askAndClose(ui, {.kind = Action::GroupFeedback, .text = trimmed});
}

}  // namespace pvw
