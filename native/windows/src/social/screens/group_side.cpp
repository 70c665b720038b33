/*
 * Draws the side column of a group's page: announcements on top, then the members, or a note for
 * visitors who are not shown them. Each part works out its full height first, fills one box of
 * that height, writes its lines over it and then moves the column below, so the parts stack in the
 * order of the calls. Lines about other riders can carry a button that opens a report. Nothing is
 * kept between frames; what is shown comes from the state handed in.
 */
#include "social/screens/group_side.h"

#include <iterator>

#include "social/screens/report.h"
#include "ui/header.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

using pv::social::GroupMember;
using pv::social::GroupPost;

// In units before scaling. Both the height of a box and the steps of its lines are built from
// these, so they stay in agreement.
constexpr float inset = 24, titleHeight = 56, memberHeight = 46;

// The "…" at the right of a line about another rider.
bool moreButton(PageColumn& column, float y) {
  // `y` is already in pixels, unlike the sizes here. The button ends half an inset, 12 units,
  // before the column's right edge.
  const float s = column.impl.scale;
  return column.impl.button("…", {column.x + column.width - (inset / 2 + 48) * s, y, 48 * s, 34 * s},
                            ButtonStyle::Quiet);
}

// Used for measuring and for drawing alike. If the two differed, the text would wrap in another
// way and the box would no longer fit it.
TextStyle postStyle(const PageColumn& column) {
  const float s = column.impl.scale;
  return {.size = 16 * s, .maxWidth = column.width - 2 * inset * s, .wrap = true};
}

void drawAnnouncements(PageColumn& column, const std::vector<GroupPost>& posts) {
  if (posts.empty()) return;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, x = column.x + inset * s;
  float height = titleHeight * s;
  // The 44 for each post is what the loop below adds to its text: 2 and then 42. Texts 20 and 40
  // high at scale 1 make a box of 56 + 64 + 84 = 204.
  for (const GroupPost& post : posts) height += impl.text(post.text, postStyle(column)).height + 44 * s;
  impl.fillRoundRect({column.x, column.y, column.width, height}, 16 * s, faded(listRowColour, 0.8f));
  impl.sectionLabel("ANNOUNCEMENTS", x, column.y + 34 * s, faded(ink, 0.62f));
  float y = column.y + titleHeight * s;
  for (const GroupPost& post : posts) {
    const TextEntry& text = impl.text(post.text, postStyle(column));
    impl.drawText(text, x, y, ink);
    y += text.height + 2 * s;
    impl.label(joinDots({post.author, post.time}, "  ·  "), x, y + 2 * s,
               {.size = 13 * s, .maxWidth = column.width - (2 * inset + 60) * s}, faded(ink, 0.5f));
    // Not for the reader's own posts, nor for one without an id that a report could name. `y` is
    // past the text here, so the button stands beside the author's line.
    if (!post.mine && !post.id.empty() && moreButton(column, y - 6 * s))
      openReport(column.ui, {"post", post.id, "Announcement by " + post.author, post.author});
    y += 42 * s;
  }
  column.y += height + 18 * s;
}

// "(you)" goes before the role, so an owner who reads the own group is not marked as owner.
std::string_view roleNote(const GroupMember& member) {
  if (member.you) return "  (you)";
  return member.role == "owner" ? "  (owner)" : member.role == "admin" ? "  (administrator)" : "";
}

// Each name has its own.
Colour colourOf(std::string_view name) {
  constexpr Colour colours[] = {{0.62f, 0.78f, 0.95f, 1}, {0.68f, 0.86f, 0.66f, 1}, {0.95f, 0.82f, 0.52f, 1},
                                {0.83f, 0.72f, 0.95f, 1}, {0.95f, 0.68f, 0.70f, 1}, {0.58f, 0.86f, 0.84f, 1}};
  unsigned sum = 0;
  // The same name gives the same colour in each frame. The sum is unsigned, so a long name may
  // wrap around, and the cast makes bytes above 127 count alike whether char is signed or not.
  // "Al" gives 31 * 65 + 108 = 2123, and 2123 % 6 = 5 picks the last colour.
  for (const char letter : name) sum = 31 * sum + static_cast<unsigned char>(letter);
  return colours[sum % std::size(colours)];
}

void drawMembers(PageColumn& column, const pv::social::GroupView& open) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, x = column.x + inset * s;
  // Counts the members that are listed, while the heading tells the group's own number; the box
  // has to fit the lines.
  const float height = (titleHeight + memberHeight * static_cast<float>(open.members.size()) + 10) * s;
  impl.fillRoundRect({column.x, column.y, column.width, height}, 16 * s, faded(listRowColour, 0.8f));
  impl.sectionLabel(std::to_string(open.group.members) + (open.group.members == 1 ? " RIDER" : " RIDERS"), x,
                    column.y + 34 * s, faded(ink, 0.62f));
  float y = column.y + titleHeight * s;
  for (const GroupMember& member : open.members) {
    riderMark(impl, member.name, x + 16 * s, y + 17 * s, 16 * s, member.you ? accent : colourOf(member.name));
    impl.label(
        member.name + std::string(roleNote(member)), x + 46 * s, y + 6 * s,
        {.size = 16 * s, .weight = member.you ? 600 : 400, .maxWidth = column.width - (2 * inset + 106) * s},
        ink);
    if (!member.you && !member.id.empty() && moreButton(column, y))
      openReport(column.ui, {"user", member.id, "Rider: " + member.name, member.name});
    y += memberHeight * s;
  }
  column.y += height + 18 * s;
}

}  // namespace

// The box at the end is for visitors. Somebody inside whose member list is empty gets nothing in
// its place, because the note would be wrong for them.
void drawGroupSide(PageColumn& column, const SocialState& state) {
  drawAnnouncements(column, state.open.announcements);
  if (!state.open.members.empty()) return drawMembers(column, state.open);
  if (!state.open.group.role.empty() || state.open.group.admin) return;
  const float s = column.impl.scale;
  column.impl.fillRoundRect({column.x, column.y, column.width, 80 * s}, 16 * s, faded(listRowColour, 0.8f));
  column.impl.paragraph("Who rides here and what they share is shown to members.", column.x + inset * s,
                        column.y + 18 * s, column.width - 2 * inset * s, 16 * s, faded(ink, 0.65f));
  column.y += 98 * s;
}

}  // namespace pvw
