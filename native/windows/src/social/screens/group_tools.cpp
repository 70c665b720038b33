// What the leaders of a group do: a panel at the window's right edge.
#include <algorithm>

#include "pv/base/text.h"
#include "social/screens/schedule_ride.h"
#include "social/screens/social_screens.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// Unscaled height kept free for the title and Done; the scrolling part begins below it.
constexpr float headerHeight = 96;

// Lives from frame to frame and is made new by openGroupTools. The height is kept because
// scrolling needs it before the content of a frame has been drawn.
struct GroupTools {
  std::string announcement;
  ScrollState scroll;
  float contentHeight = 0;  // as it was drawn last
  FormRequest post;
};

// The pen of the panel, made anew for each frame. The sections take it by reference and leave `y`,
// in pixels, where the next one begins.
struct Column {
  Ui& ui;
  Ui::Impl& impl;
  const SocialState& state;
  float x, y, width;

  // `below` is the whole step from the top of the heading to what follows it, in unscaled units.
  void section(std::string_view title, float below) {
    impl.sectionLabel(title, x, y + 12 * impl.scale, faded(ink, 0.62f));
    y += below * impl.scale;
  }
  // Moves `y` past the text by itself, so callers add nothing but the gap they want after it.
  float text(std::string_view words, float size, Colour colour) {
    const float height = impl.paragraph(words, x, y, width, size * impl.scale, colour);
    y += height;
    return height;
  }
};

void drawAnnouncement(Column& column, GroupTools& tools) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  column.section("ANNOUNCEMENT", 28);
  const bool entered =
      impl.textField("", &tools.announcement, {column.x, column.y, column.width, 54 * s}, {.limit = 2000});
  // Trimmed for the test and for sending, while the field keeps what was typed. A single letter
  // between spaces does not turn Post on.
  const std::string text = pv::trimText(tools.announcement);
  const bool clicked = busyButton(impl, "Post", "Posting…", column.state.busy ? Busy::Yes : Busy::No,
                                  {column.x, column.y + 64 * s, 150 * s, 48 * s}, ButtonStyle::Secondary,
                                  {.enabled = text.size() > 1, .entered = entered});
  // The button begins at 64 and is 48 high, which leaves 24 before the next section.
  column.y += 136 * s;
  // The words stay in the field for now. drawGroupTools clears them when the request reports that
  // it is done, so they are not lost before that.
  if (clicked) tools.post.ask(column.ui, {.kind = Action::GroupPost, .text = text});
}

void drawRide(Column& column) {
  const float s = column.impl.scale;
  column.section("SCHEDULE A RIDE", 28);
  const bool clicked = column.impl.button("Schedule a ride", {column.x, column.y, column.width, 52 * s},
                                          ButtonStyle::Row, {.detail = "Title · world · time"});
  column.y += 72 * s;
  if (clicked) openScheduleRide(column.ui, RideAudience::OpenGroup);
}

// Shows one of two things: the button that asks for a link or, once the state holds one, the link
// itself. While the state is busy, a disabled button takes the same place, so a second link cannot
// be asked for and the sections below do not jump.
void drawInvitation(Column& column) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  column.section("INVITE RIDERS", 28);
  const std::string& link = column.state.inviteLink;
  if (link.empty()) {
    const UiRect row{column.x, column.y, column.width, 52 * s};
    const bool clicked = column.state.busy
                             ? impl.button("Creating…", row, ButtonStyle::Row, {.enabled = false})
                             : impl.button("Create an invitation link", row, ButtonStyle::Row,
                                           {.detail = "25 riders · 7 days"});
    column.y += 72 * s;
    if (clicked) column.ui.post(Action::Invitation);
    return;
  }
  // Measured first, since the box is drawn under the text and a long link wraps over several
  // lines. The box adds 24 to the text's height and the column 34, so 10 stay free below it.
  const TextEntry& text = impl.text(link, {.size = 15 * s, .maxWidth = column.width - 32 * s, .wrap = true});
  const UiRect box{column.x, column.y, column.width, text.height + 24 * s};
  impl.fillRoundRect(box, 10 * s, fieldColour);
  impl.skipFocus(box);  // of the button that made it, or the next Enter would make a member an administrator
  impl.drawText(text, column.x + 16 * s, column.y + 12 * s, ink);
  column.y += text.height + 34 * s;
  column.text("Copied to the clipboard. It works for 25 riders and 7 days, and is shown only this once.", 14,
              faded(ink, 0.6f));
  column.y += 20 * s;
}

// Takes no room at all without feedback, not even for the heading.
void drawFeedback(Column& column) {
  const std::vector<pv::social::GroupPost>& posts = column.state.open.feedback;
  if (posts.empty()) return;
  const float s = column.impl.scale;
  column.section("FEEDBACK FROM MEMBERS", 30);
  for (const pv::social::GroupPost& post : posts) {
    column.text(post.text, 16, ink);
    column.y += 2 * s;
    column.text(joinDots({post.author, post.time}, "  ·  "), 13, faded(ink, 0.5f));
    column.y += 14 * s;
  }
  column.y += 12 * s;
}

void drawMember(Column& column, const pv::social::GroupMember& member) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect row{column.x, column.y, column.width, 56 * s};
  column.y += 62 * s;
  // Two different riders are meant: `owner` tells whether the reader owns the group, `admin`
  // whether the member in this row is an administrator.
  const bool owner = column.state.open.group.owner, admin = member.role == "admin";
  const bool open = !member.you && member.role != "owner";
  // The owner may remove anybody but the own self and an owner. Another administrator may remove
  // plain members only, so administrators cannot remove each other.
  const bool removable = open && (owner || member.role == "member");
  // Room that the name has to leave free: 114 for Remove, or 262 when the role button stands
  // before it, which begins 148 further left. These must change together with the boxes below.
  const float buttons = removable ? owner ? 262 * s : 114 * s : 0;

  impl.fillRoundRect(row, 12 * s, listRowColour);
  impl.label(member.name + (member.you ? "  (you)" : ""), row.x + 16 * s, row.y + 8 * s,
             {.size = 17 * s, .weight = 600, .maxWidth = row.w - 32 * s - buttons}, ink);
  impl.label(member.role == "owner" ? "Owner"
             : admin                ? "Administrator"
                                    : "Member",
             row.x + 16 * s, row.y + 32 * s, {.size = 13 * s}, faded(ink, 0.55f));
  if (!removable) return;
  const UiRect remove{row.x + row.w - 114 * s, row.y + 8 * s, 104 * s, 40 * s};
  const UiRect role{remove.x - 148 * s, remove.y, 140 * s, 40 * s};
  // The button is evaluated first, so it is drawn while the state is busy too; just the click is
  // dropped then. Remove does the same. The new role is the opposite of the present one.
  if (owner && impl.button(admin ? "Make member" : "Make admin", role, ButtonStyle::Quiet) &&
      !column.state.busy)
    ui.post({.kind = Action::GroupRole, .text = member.id, .text2 = admin ? "member" : "admin"});
  // Sends nothing yet. The confirmation sheet asks first and posts the removal with this member's
  // id.
  if (impl.button("Remove", remove, ButtonStyle::Quiet) && !column.state.busy)
    openConfirmation(ui, ConfirmKind::RemoveMember, member.id, member.name);
}

void drawMembers(Column& column) {
  const pv::social::GroupView& open = column.state.open;
  column.section("MEMBERS  ·  " + std::to_string(open.group.members), 30);
  for (const pv::social::GroupMember& member : open.members) drawMember(column, member);
}

void drawEnd(Column& column) {
  const float s = column.impl.scale;
  const pv::social::GroupSummary& group = column.state.open.group;
  // Shown to the owner alone, and not for an official group. The button asks for confirmation
  // before anything is deleted.
  if (group.owner && !group.official) {
    column.y += 16 * s;
    if (column.impl.button("Delete this group", {column.x, column.y, column.width, 54 * s},
                           ButtonStyle::Secondary))
      openConfirmation(column.ui, ConfirmKind::DeleteGroup, group.id, group.name);
    column.y += 70 * s;
  }
  column.text(
      "Owner only: deleting the group and changing roles. Administrators: everything else. Adding a world to "
      "the group and editing the name are not built on any client yet.",
      13, faded(ink, 0.45f));
}

}  // namespace

// Replaces the whole state, so the panel opens at the top, with an empty announcement and without
// a request left from the last time.
void openGroupTools(Ui& ui) {
  ui.impl->state<GroupTools>() = {};
  ui.openSheet(Sheet::GroupTools);
}

void drawGroupTools(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  GroupTools& tools = impl.state<GroupTools>();
  // Comes before the field is drawn, so a posted announcement is gone from it in this same frame.
  if (tools.post.takeDone(impl)) tools.announcement.clear();

  impl.fillRoundRect({0, 0, impl.width, impl.height}, 0, faded(black, 0.35f));
  // In a narrow window the panel leaves 24 units of the page visible: at scale 1 it is 520 wide in
  // a window of 1280, but 476 in one of 500.
  const float width = std::min(520 * s, impl.width - 24 * s);
  const UiRect panel{impl.width - width, 0, width, impl.height};
  impl.fillRoundRect(panel, 0, panelColour);
  impl.fillRoundRect({panel.x, 0, 1, panel.h}, 0, faded(ink, 0.1f));
  {
    // The braces end the ScrollView before the title and Done are drawn, which keep their fixed
    // places above the list.
    const UiRect view{panel.x, headerHeight * s, panel.w, panel.h - headerHeight * s};
    // Works with the height measured in the frame before, as this frame's is known only after the
    // sections have been drawn.
    const ScrollView list(impl, tools.scroll, tools.contentHeight, view, {.notch = 150, .wholePage = true});
    // Starts at the list's top, which follows the scrolling, so the sections need to know nothing
    // of it.
    Column column{ui, impl, state, panel.x + 32 * s, list.top() + 8 * s, panel.w - 64 * s};
    if (!state.message.empty()) {
      column.text(state.message, 16, accent);
      column.y += 14 * s;
    }
    drawAnnouncement(column, tools);
    drawRide(column);
    drawInvitation(column);
    drawFeedback(column);
    drawMembers(column);
    drawEnd(column);
    // Taken as a difference from the list's top, so the height does not depend on how far it is
    // scrolled. The 70 are room below the last line.
    tools.contentHeight = column.y - list.top() + 70 * s;
  }
  impl.label("Manage", panel.x + 32 * s, 30 * s, {.size = 30 * s, .weight = 600}, ink);
  if (impl.button("Done", {panel.x + panel.w - 152 * s, 26 * s, 120 * s, 46 * s}, ButtonStyle::Primary))
    ui.leaveSheet();
}

}  // namespace pvw
