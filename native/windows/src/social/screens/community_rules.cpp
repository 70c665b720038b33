// BlockedRiders and Guidelines: how riders treat each other.
#include <algorithm>

#include "rider/sign_in.h"
#include "social/screens/social_screens.h"
#include "ui/kit/forms.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct BlockedList {
  ScrollState scroll;
};

std::string_view listNote(const UiFrame& frame, const SocialState& state) {
  const SocialFetch& fetch = state.blocksFetch;
  if (!state.available) return "Blocking needs the network session of the app.";
  if (!state.signedIn)
    return signInText(frame, "Sign in to see the riders you blocked.", "You have not blocked anyone.");
  if (!fetch.error.empty()) return fetch.error;
  if (!fetch.loaded) return "Loading…";
  return state.blockedRiders.empty() ? "You have not blocked anyone." : "";
}

void drawRider(Ui& ui, Ui::Impl& impl, const SocialChoice& rider, bool busy, const UiRect& box) {
  const float s = impl.scale;
  impl.fillRoundRect(box, 12 * s, listRowColour);
  impl.label(rider.name, box.x + 20 * s, box.y + 14 * s, {.size = 18 * s, .maxWidth = box.w - 200 * s}, ink);
  const UiRect button{box.x + box.w - 150 * s, box.y + 6 * s, 140 * s, 40 * s};
  if (impl.button(busy ? "…" : "Unblock", button, ButtonStyle::Quiet, {.once = true}) && !busy)
    ui.post({.kind = Action::Moderation, .text = "unblock", .text2 = rider.id});
}

}  // namespace

void drawBlockedRiders(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr std::size_t shownAtOnce = 9;
  constexpr float pitch = 58;
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  const auto rows = static_cast<float>(std::clamp<std::size_t>(state.blockedRiders.size(), 1, shownAtOnce));
  const Dialog dialog = dialogFrame(impl, "Blocked riders", 640, 310 + pitch * rows, {.titleSize = 30});
  const float x = dialog.content.x, w = dialog.content.w;
  float y = dialog.panel.y + 80 * s;
  y += impl.paragraph(
           "You and a blocked rider do not see each other's posts, rides, races or shared creations, and "
           "they cannot invite you. They are not told.",
           x, y, w, 15 * s, faded(ink, 0.65f)) +
       14 * s;
  if (const std::string_view note = listNote(frame, state); !note.empty()) {
    const bool error = state.available && state.signedIn && !state.blocksFetch.error.empty();
    impl.label(note, x, y, {.size = 16 * s, .maxWidth = w}, error ? accent : faded(ink, 0.7f));
    y += 40 * s;
  }
  const UiRect& panel = dialog.panel;
  const float buttons = panel.y + panel.h - 78 * s;
  float bottom = buttons - 16 * s;
  if (!state.message.empty()) {  // why "Unblock" was refused
    const TextEntry& reason = impl.text(state.message, {.size = 16 * s, .maxWidth = w, .wrap = true});
    bottom -= reason.height + 8 * s;
    impl.drawText(reason, x, bottom + 8 * s, accent);
  }
  {
    const float side = 16 * s;
    const ScrollView list(impl, impl.state<BlockedList>().scroll,
                          pitch * s * static_cast<float>(state.blockedRiders.size()),
                          {x - side, y, w + 2 * side, bottom - y});
    UiRect row{x, list.top() + 3 * s, w, 52 * s};
    for (const SocialChoice& rider : state.blockedRiders) {
      drawRider(ui, impl, rider, state.busy, row);
      row.y += pitch * s;
    }
  }
  if (!state.guidelinesUrl.empty() &&
      impl.button("Community guidelines", {x, buttons + 2 * s, 260 * s, 48 * s}, ButtonStyle::Quiet))
    ui.post({.kind = Action::Moderation, .text = "guidelines"});
  if (impl.button("Done", {panel.x + panel.w - 196 * s, buttons, 160 * s, 52 * s}, ButtonStyle::Primary))
    ui.leaveSheet();
}

void drawGuidelines(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Community guidelines", 660, 470, {.titleSize = 30});
  const float x = dialog.content.x, w = dialog.content.w;
  float y = dialog.panel.y + 88 * s;
  const auto text = [&](std::string_view words, Colour colour) {
    y += impl.paragraph(words, x, y, w, 17 * s, colour) + 16 * s;
  };
  text(
      "Groups, events and races are for riding together. Be kind and keep it about the ride: no harassment, "
      "hate, sexual content, threats, spam, or pretending to be someone else.",
      faded(ink, 0.85f));
  text(
      "Anything someone else posts or shares has a … menu: report it and we review it within 24 hours, or "
      "block the rider. Settings → Blocked riders lists who you blocked.",
      faded(ink, 0.85f));
  impl.label("By posting you agree to the community guidelines.", x, y,
             {.size = 17 * s, .weight = 600, .maxWidth = w}, accent);
  const int clicked = footer(impl, dialog.panel, {{"Read the guidelines"}, {"I agree", ButtonStyle::Primary}},
                             {.fromBottom = 82, .height = 54});
  if (clicked == 0) ui.post({.kind = Action::Moderation, .text = "guidelines"});
  if (clicked != 1) return;
  ui.post({.kind = Action::Moderation, .text = "ack"});
  ui.leaveSheet();
}

}  // namespace pvw
