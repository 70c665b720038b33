#include "home/screens/account_forms.h"
#include "links/link_view.h"
#include "pv/base/text.h"
#include "pv/links/ride_link.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// What a link to a climb leads to while nobody is signed in, ride codes, and the end of an account.
namespace pvw {
namespace {

constexpr FooterLook buttons = {.fromBottom = 84, .height = 54};

bool hasLinks(const UiFrame& frame) {
  return frame.link != nullptr;
}

constexpr std::int32_t notNow = 2;  // the last of the choices

void leaveWelcome(Ui& ui, std::int32_t choice) {
  ui.popSheet();
  ui.post(Action::Welcome, choice);
}

void drawWelcome(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const LinkView& link = *frame.link;
  const float s = impl.scale;
  const UiRect panel = impl.sheet(620 * s, 520 * s);
  const float x = panel.x + 40 * s, w = panel.w - 80 * s;
  impl.label("YOUR RIDE", x, panel.y + 34 * s, {.size = 15 * s, .weight = 600}, accent);
  impl.label(link.title.empty() ? "Loading the climb…" : link.title, x, panel.y + 60 * s,
             {.size = 38 * s, .weight = 600, .maxWidth = w}, ink);
  float y = panel.y + 124 * s;
  if (!link.details.empty()) {
    impl.label(link.details, x, y, {.size = 18 * s, .weight = 600, .maxWidth = w}, faded(ink, 0.75f));
    y += 36 * s;
  }
  impl.paragraph(
      "Ride it in 3D on your smart trainer, or on simulated power. Create a free account to keep your rides, "
      "or look around first: the climb stays waiting for you.",
      x, y, w, 17 * s, faded(ink, 0.82f));

  constexpr std::string_view labels[] = {"Create an account", "I have an account",
                                         "Not now, show me the climb"};
  constexpr ButtonStyle styles[] = {ButtonStyle::Primary, ButtonStyle::Secondary, ButtonStyle::Quiet};
  for (int i = 0; i < 3; ++i) {
    const UiRect rect{x, panel.y + panel.h - (208 - 64 * static_cast<float>(i)) * s, w,
                      (i < 2 ? 54 : 44) * s};
    if (impl.button(labels[i], rect, styles[i])) return leaveWelcome(ui, i);
  }
}

// Whole links are looked up too, but only a code is shown in the field.
void pasteCode(Ui& ui, Ui::Impl& impl, AccountForms& forms) {
  constexpr std::size_t enough = 2000;  // characters
  const std::string text = pv::truncateCodePoints(impl.readClipboardFlat(), enough);
  if (const auto found = pv::links::parsePastedRideInput(text); found && !found->code.empty())
    forms.rideCode = found->code.substr(0, 3) + " " + found->code.substr(3);
  forms.request.ask(ui, {.kind = Action::PasteRideCode, .text = text});
}

void drawRideCode(Ui& ui, Ui::Impl& impl, UiFrame&) {
  AccountForms& forms = impl.state<AccountForms>();
  const float s = impl.scale;
  const Outcome& outcome = forms.request.answer(impl);
  const bool busy = outcome.state == Outcome::Waiting;
  const Dialog dialog = dialogFrame(impl, "Have a ride code?", 600, 470, {.titleSize = 32});
  const UiRect& area = dialog.content;
  const float intro = impl.paragraph(
      "The climb's page on the website shows a six-character ride code after you click Ride in Pelvantir. It "
      "keeps the climb waiting for 7 days.",
      area.x, area.y, area.w, 16 * s, faded(ink, 0.65f));
  const float top = area.y + intro + 20 * s;
  FieldColumn fields(impl, area.x, top, area.w - 140 * s);
  const bool entered = fields.field("RIDE CODE (OR A LINK)", forms.rideCode, {.limit = 1000});
  const bool paste = impl.button("Paste", {area.x + area.w - 128 * s, top + 26 * s, 128 * s, 52 * s},
                                 ButtonStyle::Secondary, {.enabled = !busy});
  outcomeLine(impl, outcome, area.x, fields.bottom(), area.w);
  const int clicked = footer(impl, dialog.panel,
                             {{busy ? "Looking it up…" : "Continue", ButtonStyle::Primary,
                               !busy && !forms.rideCode.empty(), entered},
                              {"Cancel"}},
                             buttons);
  if (paste) pasteCode(ui, impl, forms);
  if (clicked == 0) forms.request.ask(ui, {.kind = Action::RideCode, .text = forms.rideCode});
  if (clicked == 1) ui.popSheet();
}

void drawDeleteAccount(Ui& ui, Ui::Impl& impl, UiFrame&) {
  AccountForms& forms = impl.state<AccountForms>();
  const Outcome& outcome = forms.request.answer(impl);
  if (outcome.state == Outcome::Done) return ui.goHome();
  const bool busy = outcome.state == Outcome::Waiting;
  const Dialog dialog = dialogFrame(impl, "Delete your account?", 640, 500, {.titleSize = 32});
  const UiRect& area = dialog.content;
  const float intro = impl.paragraph(
      "Everything in it goes, on every device: your profile, rides and their files, groups you own (handed "
      "to another member, or deleted), posts, shared roads and workouts, race entries. It cannot be undone. "
      "Downloaded worlds, your GPX roads and kit designs stay on this PC.",
      area.x, area.y, area.w, 16 * impl.scale, faded(ink, 0.8f));
  FieldColumn fields(impl, area.x, area.y + intro + 20 * impl.scale, area.w);
  const bool entered = fields.field("PASSWORD", forms.deletionPassword, {.masked = true});
  outcomeLine(impl, outcome, area.x, fields.bottom(), area.w);
  const int clicked = footer(impl, dialog.panel,
                             {{busy ? "Deleting…" : "Delete account", ButtonStyle::Secondary,
                               !busy && !forms.deletionPassword.empty(), entered},
                              {"Cancel", ButtonStyle::Primary}},
                             buttons);
  if (clicked == 0) forms.request.ask(ui, {.kind = Action::DeleteAccount, .text = forms.deletionPassword});
  if (clicked == 1) ui.popSheet();
}

}  // namespace

ScreenFamily linkSheets() {
  const auto sheet = [](Sheet number, DrawScreen draw) {
    return SheetRecord{.number = number, .draw = draw, .shownWhen = hasLinks, .otherwise = Otherwise::Leave};
  };
  SheetRecord welcome = sheet(Sheet::Welcome, drawWelcome);
  welcome.leave = [](Ui& ui, Ui::Impl&) { leaveWelcome(ui, notNow); };
  return {.sheets = {welcome, sheet(Sheet::RideCode, drawRideCode),
                     sheet(Sheet::DeleteAccount, drawDeleteAccount)}};
}

}  // namespace pvw
