/*
 * Draws the controls and answers in the same call whether they were used. interact() numbers
 * focusable widgets in the order of the calls and clicked() numbers whatever can be pressed, so a
 * page must keep its order from frame to frame for focusId and held to mean the same widget. The
 * widgets then draw themselves from the Interaction they get back. takesPress(), isFor() and
 * forgetPress() share what is known of the last press, so that a quick second press doesn't land
 * on something the first one brought up.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/ui_impl.h"

namespace pvw {
namespace {

struct Body {
  UiRect rect;
  float radius = 0;
};

// Buttons shrink a little under the finger.
Body pillBody(const UiRect& rect, bool pressed) {
  UiRect body = rect;
  // Half of the 3.5 % goes at either end: 200 by 50 becomes 193 by 48.25, moved in by 3.5 and
  // 0.875. Only the drawing shrinks; interact() goes on testing the full rect, so the edge doesn't
  // slip away from the pointer.
  if (pressed)
    body = {rect.x + 0.0175f * rect.w, rect.y + 0.0175f * rect.h, 0.965f * rect.w, 0.965f * rect.h};
  return {body, body.h / 2};
}

void drawGlow(Ui::Impl& impl, const Body& body, bool pressed) {
  const float s = impl.scale;
  // The widest and faintest layer comes first, and the others add up on it towards the body.
  // Unpressed at scale 1 the spreads are 11, 7.3 and 3.7, with alphas of about 0.037, 0.055 and
  // 0.11.
  for (int layer = 3; layer >= 1; --layer) {
    const float spread = (pressed ? 4 : 11) * s * static_cast<float>(layer) / 3;
    const UiRect& b = body.rect;
    const UiRect rect{b.x - spread / 2, b.y + (pressed ? 2 : 6) * s - 0.3f * spread, b.w + spread,
                      b.h + 0.6f * spread};
    impl.fillRoundRect(rect, spread / 2 + body.radius,
                       faded(accent, (pressed ? 0.07f : 0.11f) / static_cast<float>(layer)));
  }
}

void drawPrimary(Ui::Impl& impl, const Body& body, const Interaction& state) {
  const UiRect& b = body.rect;
  drawGlow(impl, body, state.pressed);
  impl.canvas->fill(b, body.radius, {impl.accentGradient, {0, b.y}, {0, b.y + b.h}});
  if (state.pressed) {
    impl.fillRoundRect(b, body.radius, faded(black, 0.06f));
  } else if (state.highlighted) {
    impl.fillRoundRect(b, body.radius, faded(white, 0.08f));
  }
  const float rim = std::max(impl.scale, 1.0f);
  // The path runs half a rim inside the body and its radius shrinks by as much, so the corners
  // stay concentric. The sheen's gradient ends halfway down.
  impl.canvas->stroke(grown(b, -rim / 2), body.radius - rim / 2, rim,
                      {impl.accentSheen, {0, b.y}, {0, b.y + b.h / 2}});
}

void drawSecondary(Ui::Impl& impl, const Body& body, const Interaction& state) {
  const float alpha = state.pressed ? 0.20f : state.highlighted ? 0.17f : 0.13f;
  impl.fillRoundRect(body.rect, body.radius, faded(accent, alpha));
  impl.strokeInside(body.rect, body.radius, faded(accent, 0.16f), std::max(impl.scale, 1.0f));
}

void drawPlate(Ui::Impl& impl, const UiRect& rect, ButtonStyle style, const Interaction& state) {
  const float s = impl.scale;
  const bool quiet = style == ButtonStyle::Quiet;
  const float radius = quiet ? rect.h / 2 : 12 * s;
  Colour fill = quiet ? faded(panelColour, 0.72f) : cardColour;
  if (state.highlighted) fill = quiet ? faded(cardColour, 0.95f) : cardHighlighted;
  // Comes after the highlight because it fades whichever fill was chosen there.
  if (state.pressed) fill = faded(fill, 0.85f);
  impl.fillRoundRect(rect, radius, fill);
  if (state.focused) {
    impl.strokeInside(grown(rect, 3 * s), radius + 3 * s, accent, 2.5f * s);
  } else {
    impl.strokeInside(rect, radius, faded(ink, 0.10f), std::max(s, 1.0f));
  }
}

void centred(Ui::Impl& impl, std::string_view label, const UiRect& rect, const TextStyle& style,
             Colour colour) {
  impl.drawMiddle(impl.text(label, style), rect.x + rect.w / 2, rect.y + rect.h / 2, colour, Align::Centre);
}

}  // namespace

// Works out hover, focus and click for one widget. While the UI isn't interactive it returns an
// empty state and uses up no number.
Interaction Ui::Impl::interact(const UiRect& rect, bool focusable, bool enabled, Keyboard press) {
  Interaction state;
  if (!interactive) return state;
  const bool hasId = focusable;
  const std::int32_t id = hasId ? nextId++ : -1;
  state.hovered = enabled && hovers(rect);
  const bool typing = editTarget != nullptr;
  const bool pressed = pointerPressed && contains(rect, pressX, pressY) && press == Keyboard::taken;
  // Without a field being edited, hovering takes the focus, but only when the pointer moved: one
  // that merely rests there must not undo what the arrow keys did. A waiting Enter also holds the
  // focus where it is. While a field is edited only a press takes the focus, and not even that for
  // Keyboard::left.
  if (state.hovered && hasId && (typing ? pressed : pointerMoved && !activate)) {
    focusId = id;
    focusVisible = false;
    editTarget = editDrawn = nullptr;  // at once: the same click may change what the field is for
  }
  state.focused = hasId && id == focusId;
  if (state.focused) focusedArea = rect;
  // clicked() stands first so that a disabled widget uses up its number too; otherwise all later
  // widgets would change theirs when it is enabled.
  state.clicked = clicked(rect) && enabled;
  // A disabled widget swallows the Enter as well, so it doesn't wait for another one.
  if (state.focused && activate) {
    state.clicked = enabled;
    activate = false;
  }
  // While a field has the keyboard, the highlight follows the pointer instead of the focus.
  state.highlighted = enabled && (hasId && !typing ? state.focused : state.hovered);
  state.pressed = state.hovered && pointerDown;
  return state;
}

// Stands in for a focusable widget that isn't drawn: it uses up the same two numbers as interact()
// would, so those after it keep theirs, and focusedArea still follows the focus.
void Ui::Impl::skipFocus(const UiRect& rect) {
  if (!interactive) return;
  ++nextClickable;
  if (nextId++ == focusId) focusedArea = rect;
}

bool Ui::Impl::hovers(const UiRect& rect) const {
  return interactive && pointerInside && contains(rect, pointerX, pointerY) &&
         (!hitArea || contains(*hitArea, pointerX, pointerY));
}

// A click needs the press and the release on the same widget. The number goes into held in the
// frame of the press and before the search, so a press and release within one frame count too.
bool Ui::Impl::clicked(const UiRect& rect) {
  if (!interactive) return false;
  const int number = nextClickable++;
  const auto covers = [&](float x, float y) {
    return contains(rect, x, y) && (!hitArea || contains(*hitArea, x, y));
  };
  if (!covers(pressX, pressY)) return false;
  if (pointerPressed) held.push_back(number);
  return pointerReleased && covers(pointerX, pointerY) && std::ranges::find(held, number) != held.end();
}

bool Ui::Impl::button(std::string_view label, const UiRect& rect, ButtonStyle style,
                      const ButtonOptions& options) {
  const float s = scale;
  // What counts is whether entered holds a value, not which: a button that belongs to a field
  // leaves it the keyboard in either case.
  Interaction state =
      interact(rect, options.focusable, options.enabled, options.entered ? Keyboard::left : Keyboard::taken);
  // isFor() is asked only after a click, since asking also records the label. A button that cycles
  // skips it, so quick presses in a row all count.
  state.clicked = state.clicked && (options.cycles || isFor(label));
  if (state.clicked && options.once) forgetPress();
  // Enter in the field comes after the label test and forgetPress(), so neither applies to it.
  if (options.entered.value_or(false)) {
    typingEnded = nullptr;  // the field keeps the keyboard: the answer may be a refusal
    state.clicked |= options.enabled;
  }
  const float faint = options.enabled ? 1 : 0.4f;

  if (style == ButtonStyle::Primary || style == ButtonStyle::Secondary) {
    const bool primary = style == ButtonStyle::Primary && options.enabled;
    const Body body = pillBody(rect, state.pressed);
    primary ? drawPrimary(*this, body, state) : drawSecondary(*this, body, state);
    // The pills show the ring only while focusVisible is set, which moveFocus() does and the
    // pointer clears. drawPlate() shows its ring whenever it has the focus.
    if (state.focused && focusVisible)
      strokeInside(grown(rect, 4 * s), rect.h / 2 + 4 * s, primary ? ink : accent, 2.5f * s);
    const float size = style == ButtonStyle::Secondary ? 19 : state.pressed ? 20.3f : 21;
    centred(*this, label, body.rect, {.size = size * s, .weight = 600, .maxWidth = body.rect.w - 24 * s},
            faded(primary ? inkOnAccent : accent, faint));
    return state.clicked;
  }

  drawPlate(*this, rect, style, state);
  if (style != ButtonStyle::Row) {
    const float size = style == ButtonStyle::Quiet ? 17 : 19;
    centred(*this, label, rect, {.size = size * s, .weight = 600, .maxWidth = rect.w - 16 * s},
            faded(ink, faint));
    return state.clicked;
  }
  const float inset = 20 * s;
  // The detail gets what the label leaves; a long label gives way to it, up to half of the row.
  const float both = rect.w - 3 * inset,
              detailRoom = std::max(both - text(label, {.size = 19 * s}).width, 0.5f * rect.w);
  // This pointer is used after the next call of text(), so entries must stay where they are when
  // others are added.
  const TextEntry* detail =
      options.detail.empty() ? nullptr : &text(options.detail, {.size = 19 * s, .maxWidth = detailRoom});
  const TextEntry& left =
      text(label, {.size = 19 * s, .maxWidth = detail ? both - detail->width : rect.w - 2 * inset});
  drawMiddle(left, rect.x + inset, rect.y + rect.h / 2, faded(ink, faint));
  if (detail)
    drawMiddle(*detail, rect.x + rect.w - inset, rect.y + rect.h / 2, faded(secondaryText, 0.95f * faint),
               Align::Right);
  return state.clicked;
}

bool Ui::Impl::listRow(const UiRect& rect, float radius) {
  const float s = scale;
  const Interaction state = interact(rect, true);
  fillRoundRect(rect, radius, state.focused || state.hovered ? cardColour : listRowColour);
  if (state.focused) strokeInside(grown(rect, 3 * s), radius + 3 * s, accent, 2.5f * s);
  return state.clicked && isFor("");
}

UiRect Ui::Impl::sheet(float wantedWidth, float wantedHeight) {
  const float s = scale;
  fillRoundRect({0, 0, width, height}, 0, faded(black, 0.45f));
  // Leaves at least 12 units of scale free on either side: in a window of 1000 at scale 1, a
  // wanted 1200 becomes 976 at x = 12.
  UiRect panel{0, 0, std::min(wantedWidth, width - 24 * s), std::min(wantedHeight, height - 24 * s)};
  panel.x = std::floor((width - panel.w) / 2);
  panel.y = std::floor((height - panel.h) / 2);
  fillRoundRect(panel, 22 * s, faded(panelColour, 0.96f));
  strokeInside(panel, 22 * s, faded(ink, 0.10f), std::max(s, 1.0f));
  return panel;
}

SliderResult Ui::Impl::slider(int id, double* value, double min, double max, const UiRect& track) {
  const float s = scale;
  const UiRect reach{track.x - 10 * s, track.y - 14 * s, track.w + 20 * s, track.h + 28 * s};
  // isFor() comes last because it records the press; it may only be asked once the press is known
  // to be on this slider.
  const bool taken = interactive && pointerPressed && sliderHeld < 0 && contains(reach, pressX, pressY) &&
                     (!hitArea || contains(*hitArea, pressX, pressY)) && isFor(std::to_string(id));
  if (taken) sliderHeld = id;

  SliderResult result = SliderResult::None;
  if (sliderHeld == id) {
    sliderHeldDrawn = true;
    // A short click may be over already, and the next press is for something else.
    if (taken || (!pointerPressed && (pointerDown || pointerReleased))) {
      // The press itself already moves the knob. With a track from 100, 200 wide, a pointer at 150
      // gives 0.25, and so 25 in a range of 0 to 100.
      const double along = std::clamp((pointerX - track.x) / std::max(track.w, 1.0f), 0.0f, 1.0f);
      const double wanted = min + along * (max - min);
      if (wanted != *value) result = SliderResult::Changed;
      *value = wanted;
    } else {
      // The frame of the release still sets the value; Released follows one frame later, or at
      // once when a new press begins.
      sliderHeld = -1;
      result = SliderResult::Released;
    }
  }

  // The small divisor guards an empty range, and the clamp keeps the knob on the track when the
  // value lies outside it.
  const double share = std::clamp((*value - min) / std::max(max - min, 1e-9), 0.0, 1.0);
  const float filled = static_cast<float>(share) * track.w;
  fillRoundRect(track, track.h / 2, faded(ink, 0.16f));
  fillRoundRect({track.x, track.y, filled, track.h}, track.h / 2, accent);
  circle(track.x + filled, track.y + track.h / 2, 9 * s, ink);
  return result;
}

void Ui::Impl::spinner(float x, float y, float radius, Colour colour) {
  for (int dot = 0; dot < 8; ++dot) {
    const float angle = static_cast<float>(dot) * std::numbers::pi_v<float> / 4;
    // The bright spot goes round 1.3 times per unit of time. At time 0 dot 0 has alpha 1, dot 7
    // about 0.91 and dot 1 about 0.34, so the tail fades behind it. The added 1 keeps the phase
    // from going negative.
    const float phase = static_cast<float>(std::fmod(1.3 * time + 1 - dot / 8.0, 1.0));
    circle(x + radius * std::cos(angle), y + radius * std::sin(angle), 0.22f * radius,
           faded(colour, 0.25f + 0.75f * (1 - phase)));
  }
}

void Ui::Impl::moveFocus(int delta) {
  if (lastIdCount <= 0 || activate) return;  // Enter came first: it is for the widget that had the focus
  // The remainder keeps the sign of delta, hence the added count: with 5 widgets, one step back
  // from 0 gives (5 - 1) % 5 = 4.
  focusId = (lastIdCount + (focusId + delta) % lastIdCount) % lastIdCount;
  focusVisible = keyboardNav = true;
  sincePress = 1;  // the next Enter is no second one
}

// Decides whether a press is heard at all. One that is soon and near counts as doubled and keeps
// the old hit for isFor() to compare; any other starts afresh. After forgetPress() a doubled one
// is refused.
bool Ui::Impl::takesPress() {
  constexpr double longestS = 0.4;  // who sees what came, and means that, takes longer
  constexpr float furthest = 8;  // units of scale
  doubled =
      sincePress < longestS && std::hypot(pointerX - lastPressX, pointerY - lastPressY) < furthest * scale;
  if (doubled && hitGone) return false;  // counted from the first one: who goes on pressing is heard
  sincePress = 0;
  lastPressX = pointerX;
  lastPressY = pointerY;
  if (doubled) return true;
  hitGone = false;
  hit.reset();
  return true;
}

// The first press takes whatever label asks. A doubled one passes only for the label already
// recorded, or for the first to ask if nothing was hit.
bool Ui::Impl::isFor(std::string_view label) {
  if (!doubled || !hit) hit = label;
  return *hit == label;
}

void Ui::Impl::forgetPress() {
  hitGone = true;
  // Moves the press point off the window, so widgets drawn later don't take the same press.
  pressX = pressY = -1;
}

void Ui::Impl::resetFocus() {
  // With a count of 0 moveFocus() does nothing until the widgets have been counted again.
  focusId = lastIdCount = 0;
  activate = false;
  forgetPress();
  asked = {};
}

}  // namespace pvw
