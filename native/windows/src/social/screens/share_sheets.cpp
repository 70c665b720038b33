// Sharing a road, workout or plan with groups, and looking at what others share there.
#include <algorithm>
#include <set>

#include "rider/share_to_groups.h"
#include "rider/sign_in.h"
#include "social/screens/social_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct ShareTicks {
  std::set<std::string> changed;  // groups whose tick is not as the service has it
  ScrollState scroll;
};

constexpr std::size_t mostRows = 7;
constexpr float rowPitch = 64;  // units of scale

bool ticked(const ShareTicks& ticks, const ShareDraft::Group& group) {
  return group.shared != ticks.changed.contains(group.id);
}

void drawGroups(Ui::Impl& impl, ShareTicks& ticks, const ShareDraft& draft, const UiRect& view) {
  const float s = impl.scale;
  const float ring = 4 * s;  // of the focus, which lies around the row
  const ScrollView list(impl, ticks.scroll, static_cast<float>(draft.groups.size()) * rowPitch * s,
                        grown(view, ring));
  float y = list.top() + ring;
  for (const ShareDraft::Group& group : draft.groups) {
    const char* state = ticked(ticks, group) ? "●  Shared" : "○  Not shared";
    const bool clicked =
        impl.button(group.name, {view.x, y, view.w, 54 * s}, ButtonStyle::Row, {.detail = state});
    y += rowPitch * s;
    if (clicked && !draft.busy && ticks.changed.erase(group.id) == 0) ticks.changed.insert(group.id);
  }
}

std::string chosenGroups(const ShareTicks& ticks, const ShareDraft& draft) {
  std::string ids;
  for (const ShareDraft::Group& group : draft.groups)
    if (ticked(ticks, group)) ids += (ids.empty() ? "" : ",") + group.id;
  return ids;
}

// What another rider's workout asks for: a bar for each step, as wide as it is long.
void drawProfile(Ui::Impl& impl, const pv::WorkoutSteps& steps, const UiRect& box) {
  const float s = impl.scale;
  impl.fillRoundRect(box, 10 * s, faded(listRowColour, 0.8f));
  double total = 0, top = 1.3;
  for (const pv::WorkoutStep& step : steps) {
    total += step.seconds;
    top = std::max(top, 1.05 * std::max(step.startPower, step.endPower));
  }
  const float width = box.w - 12 * s, height = box.h - 10 * s;
  float x = box.x + 6 * s;
  for (const pv::WorkoutStep& step : steps) {
    const double level = step.free ? 0.5 : (step.startPower + step.endPower) / 2;
    const float w = total > 0 ? width * static_cast<float>(step.seconds / total) : 0;
    const float h = height * static_cast<float>(std::min(level / top, 1.0));
    impl.fillRoundRect({x, box.y + box.h - 5 * s - h, std::max(w - 1, 1.0f), h}, 0,
                       step.free ? faded(ink, 0.3f) : faded(level >= 0.9 ? accent : secondaryText, 0.8f));
    x += w;
  }
}

void drawLines(Ui::Impl& impl, const std::vector<std::string>& lines, float x, float y, float width,
               float bottom) {
  const float s = impl.scale, pitch = 28 * s;
  for (std::size_t i = 0; i < lines.size(); ++i, y += pitch) {
    if (y + 2 * pitch > bottom && i + 1 < lines.size())
      return moreLine(impl, static_cast<std::int64_t>(lines.size() - i), x, y, 15);
    impl.label(lines[i], x, y, {.size = 16 * s, .maxWidth = width}, ink);
  }
}

std::string keepLabel(const OpenedShare& opened) {
  if (opened.busy) return "Working…";
  if (opened.item.kind == "route") return opened.kept ? "Open in Your roads" : "Add to my roads";
  return opened.item.kind == "program" ? "Keep in my plans" : "Keep in my workouts";
}

void drawButtons(Ui& ui, Ui::Impl& impl, const OpenedShare& opened, const Dialog& dialog) {
  const float s = impl.scale, x = dialog.content.x, y = dialog.panel.y + dialog.panel.h - 86 * s;
  const auto actionFor = [&](const char* command) {
    return UiAction{.kind = Action::Share, .text = command, .text2 = opened.id, .text3 = opened.groupId};
  };
  if (opened.kept && opened.item.kind != "route") {
    const char* where = opened.item.kind == "program" ? "In your plans" : "In your workouts";
    impl.drawMiddle(impl.text(where, {.size = 17 * s}), x, y + 27 * s, faded(ink, 0.75f));
  } else if (impl.button(keepLabel(opened), {x, y, 260 * s, 54 * s}, ButtonStyle::Primary)) {
    if (!opened.busy) ui.post(actionFor("shared-keep"));
  }
  // Before the way out of the group: once the thing is kept, a second Enter is for this one.
  if (closeButton(impl, dialog.panel, "Close", 140, 54, 86)) return;
  if (opened.mayRemove &&
      impl.button("Remove from this group", {x + 272 * s, y, 260 * s, 54 * s}, ButtonStyle::Secondary) &&
      !opened.busy)
    askAndClose(ui, actionFor("shared-remove"));
}

}  // namespace

void forgetShareTicks(Ui::Impl& impl) {
  impl.state<ShareTicks>() = {};
}

void drawShareToGroups(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const SocialState& state = communityOf(frame);
  const ShareDraft& draft = state.share;
  ShareTicks& ticks = impl.state<ShareTicks>();
  const float s = impl.scale;
  const bool choice = state.signedIn && draft.loaded && !draft.groups.empty();
  const float rows = choice ? static_cast<float>(std::min(draft.groups.size(), mostRows)) * rowPitch : 0;
  const Dialog dialog = dialogFrame(impl, "Share “" + draft.title + "”", 660, 330 + rows);
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, width = dialog.content.w, top = panel.y + 84 * s;
  if (state.sampleData) sampleMark(impl, panel.x + panel.w - 250 * s, panel.y + 14 * s);

  if (!state.signedIn) {
    impl.paragraph("Sign in to share. Nothing leaves this PC until you share it.", x, top, width, 18 * s,
                   faded(ink, 0.8f));
    const int clicked = footer(impl, panel, {{"Sign in", ButtonStyle::Primary}, {"Cancel"}});
    if (clicked >= 0) ui.popSheet();
    if (clicked == 0)
      requireSignIn(ui, frame, [kind = draft.kind, id = draft.id, title = draft.title](Ui& back) {
        openShareToGroups(back, kind, id, title);
      });
    return;
  }
  if (choice) {
    drawGroups(impl, ticks, draft, {x, top, width, rows * s});
    impl.paragraph("Members of the groups you tick can open and keep “" + draft.title +
                       "”. Untick all of them to make it private again.",
                   x, top + (rows + 4) * s, width, 15 * s, faded(ink, 0.6f));
  } else if (draft.loaded) {
    impl.label("You are not in a group yet.", x, top, {.size = 18 * s}, faded(ink, 0.8f));
    if (impl.button("Create a group", {x, top + 44 * s, 240 * s, 50 * s}, ButtonStyle::Secondary)) {
      ui.popSheet();
      return openNewGroup(ui);
    }
  } else if (draft.message.empty()) {
    impl.label("Loading your groups…", x, top, {.size = 18 * s}, faded(ink, 0.6f));
  }
  const float buttons = panel.y + panel.h - 86 * s;
  impl.paragraph(draft.message, x, buttons - 48 * s, width, 15 * s, accent);
  const float right = panel.x + panel.w - 36 * s, place = choice ? 372 * s : 180 * s;
  if (impl.button("Cancel", {right - place, buttons, 180 * s, 54 * s}, ButtonStyle::Secondary))
    return ui.popSheet();
  if (choice &&
      impl.button(draft.busy ? "Saving…" : "Save", {right - 180 * s, buttons, 180 * s, 54 * s},
                  ButtonStyle::Primary) &&
      !draft.busy)
    askAndClose(ui, {.kind = Action::Share, .text = "share-save", .text2 = chosenGroups(ticks, draft)});
}

void drawSharedItem(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const SocialState& state = communityOf(frame);
  const OpenedShare& opened = state.opened;
  const pv::social::SharedItem& item = opened.item;
  const float s = impl.scale;
  const bool road = item.kind == "route";
  const Dialog dialog = dialogFrame(impl, item.title, 820, road ? 360 : 640, {.titleSize = 30});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, width = dialog.content.w, bottom = panel.y + panel.h;
  if (state.sampleData) sampleMark(impl, panel.x + panel.w - 250 * s, panel.y + 14 * s);

  float y = panel.y + 78 * s;
  if (!opened.loaded) {
    const bool failed = !opened.message.empty();
    impl.paragraph(failed ? opened.message : "Loading…", x, y, width, 18 * s,
                   failed ? accent : faded(ink, 0.6f));
    closeButton(impl, panel, "Close", 160, 54, 86);
    return;
  }
  const std::string kind = road ? "road" : item.kind == "program" ? "plan" : "workout";
  impl.label("A " + kind + " from " + item.by, x, y, {.size = 18 * s, .maxWidth = width}, secondaryText);
  y += 30 * s;
  if (!item.summary.empty()) {
    impl.label(item.summary, x, y, {.size = 17 * s, .maxWidth = width}, faded(ink, 0.8f));
    y += 36 * s;
  }
  if (!item.steps.empty()) {
    drawProfile(impl, item.steps, {x, y, width, 90 * s});
    y += 106 * s;
  }
  drawLines(impl, item.lines, x, y, width, bottom - 150 * s);
  if (road)
    impl.label("It is kept on this PC like a route you imported, and rides the same.", x, bottom - 150 * s,
               {.size = 15 * s, .maxWidth = width}, faded(ink, 0.6f));
  impl.label(opened.message, x, bottom - 124 * s, {.size = 15 * s, .maxWidth = width}, accent);
  drawButtons(ui, impl, opened, dialog);
}

}  // namespace pvw
