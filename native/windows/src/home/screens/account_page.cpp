#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "history/history.h"
#include "history/screens/training_log_panel.h"
#include "home/screens/account_forms.h"
#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "rider/profile_form.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"
#include "ui/header.h"
#include "ui/kit/choices.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/page_scroll.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/train_ui.h"

// "Your account": the profile that every device shares, and what the rider has ridden.
namespace pvw {
namespace {

struct AccountPage {
  ProfileForm typed;
  ProfileForm seen;  // the profile, as it was taken over last
  FormRequest request;
};

// --- the profile ---

// Answers the y below it.
float drawProfile(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float y, float width) {
  const RiderView& rider = *frame.rider;
  const float s = impl.scale;
  AccountPage& page = impl.state<AccountPage>();
  ProfileForm& form = page.typed;
  if (!rider.profileKnown) {
    const char* text = !rider.signedIn        ? "Not signed in."
                       : rider.profileLoading ? "Loading your profile…"
                                              : "Your profile can't be read now.";
    impl.label(text, x, y, {.size = 19 * s}, faded(ink, 0.7f));
    return y + 40 * s;
  }
  const ProfileForm known = profileForm(rider, frame.rider->settings, frame.imperial);
  if (std::exchange(page.seen, known) != known) {
    // The account has what was typed: the answer alone was lost.
    if (form == known && page.request.answer(impl).state == Outcome::Refused) page.request = {};
    form = known;
  }
  const Outcome& outcome = page.request.answer(impl);
  y -= 26 * s;  // the captions stand above the boxes
  FieldColumn name(impl, x, y, width, 98);
  name.field("NAME", form.name);
  FieldColumn weight(impl, x, name.bottom(), 0.48f * width);
  weight.field(form.imperial ? "WEIGHT (LB)" : "WEIGHT (KG)", form.weight);
  FieldColumn ftp(impl, x + 0.52f * width, name.bottom(), 0.48f * width);
  const bool entered = ftp.field("FTP (W)", form.ftp);
  y = ftp.bottom() + 10 * s;

  impl.sectionLabel("UNITS", x, y, faded(ink, 0.62f));
  constexpr std::array<std::string_view, 2> units = {"Imperial", "Metric"};
  const int clicked =
      choices(impl, {x, y + 14 * s, 360 * s, 0}, units, form.imperial ? 0 : 1, {.height = 44});
  if (clicked >= 0) switchUnits(form, clicked == 0);
  y += 84 * s;

  if (busyButton(impl, "Save", "Saving…", outcome.state == Outcome::Waiting ? Busy::Yes : Busy::No,
                 {x, y, 200 * s, 54 * s}, ButtonStyle::Primary, {.entered = entered}))
    page.request.ask(ui, {.kind = Action::SaveProfile,
                          .text = form.name,
                          .text2 = form.weight,
                          .text3 = form.ftp,
                          .index = form.imperial});
  y += 70 * s;
  y += outcomeLine(impl, outcome, x, y, width, 17);
  y += 20 * s;
  return y +
         impl.paragraph(
             "The FTP sets your workout targets. Weight and units are the same on the web and on the iPhone.",
             x, y, width, 15 * s, faded(ink, 0.55f));
}

// --- what was ridden ---

struct Lifetime {
  double distanceM = 0, ascentM = 0, seconds = 0, kilojoules = 0;
  int rides = 0;
};

Lifetime sumOf(const std::vector<RideRow>& rides) {
  Lifetime sum;
  for (const RideRow& ride : rides) {
    if (ride.fromTrainingLog) continue;
    sum.distanceM += ride.distanceM;
    sum.ascentM += ride.ascentM;
    sum.seconds += ride.durationS;
    sum.kilojoules += ride.durationS * ride.avgPowerW / 1000;
    ++sum.rides;
  }
  return sum;
}

// Answers the y below them.
float drawLifetime(Ui::Impl& impl, const UiFrame& frame, float x, float y, float width) {
  const float s = impl.scale;
  const Lifetime sum = sumOf(frame.history->log.rideRows);
  const auto minutes = pv::toInt64(sum.seconds / 60);
  const std::string time = std::to_string(minutes / 60) + " h " + std::to_string(minutes % 60) + " min";
  const std::array<std::pair<std::string_view, std::string>, 4> tiles = {
      {{"DISTANCE", pv::distanceText(sum.distanceM, frame.imperial, 1)},
       {"CLIMBING", pv::heightText(sum.ascentM, frame.imperial)},
       {"RIDING TIME", time},
       {"RIDES", std::to_string(sum.rides)}}};
  impl.sectionLabel("LIFETIME", x, y - 14 * s, faded(ink, 0.62f));
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    const UiRect place{x + (i % 2 ? width / 2 : 0), y + (i < 2 ? 0 : 72) * s, width / 2 - 10 * s, 60 * s};
    figure(impl, tiles[i].second, tiles[i].first, place, {.size = 24, .box = false});
  }
  y += 150 * s;
  const auto line = [&](const std::string& text) {
    impl.label(text, x, y, {.size = 15 * s, .maxWidth = width}, faded(ink, 0.55f));
    y += 26 * s;
  };
  if (sum.kilojoules >= 1)
    line("About " + pv::groupThousands(std::llround(sum.kilojoules)) + " kcal at the pedals.");
  if (frame.history->log.cloudRidesLoading)
    line("Still loading your account's rides…");
  else if (frame.history->log.cloudRidesMissing)
    line("Your account's rides can't be read now.");
  return y;
}

std::string unsyncedText(std::int32_t count) {
  if (count < 1) return "Every saved ride is in your account.";
  return pv::formatString("%d ride%s not synced yet.", count, count == 1 ? " is" : "s are");
}

// Two in a row. Answers the y below them; none when the page or a sheet has changed.
std::optional<float> drawWays(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float y, float width) {
  const float s = impl.scale, half = (width - 12 * s) / 2;
  const bool signedIn = frame.rider->signedIn;
  int count = 0;
  const auto pressed = [&](bool there, std::string_view label) {
    if (!there) return false;
    const UiRect rect{x + (count % 2 ? half + 12 * s : 0), y + static_cast<float>(count / 2) * 64 * s, half,
                      52 * s};
    ++count;
    return impl.button(label, rect, ButtonStyle::Secondary);
  };
  if (pressed(hasTab(ui, Page::TrainingLog), "Train")) return switchTab(ui, Page::TrainingLog), std::nullopt;
  if (pressed(ui.hasSheet(Sheet::Settings), "Settings")) return ui.openSheet(Sheet::Settings), std::nullopt;
  if (pressed(signedIn, "Sign out")) return ui.openSheet(Sheet::SignOut), std::nullopt;
  if (pressed(signedIn && frame.link, "Delete account"))
    return ui.openSheet(Sheet::DeleteAccount), std::nullopt;
  return y + static_cast<float>((count + 1) / 2) * 64 * s;
}

// What was ridden, and where else the account leads. None when the page or a sheet has changed.
std::optional<float> drawSummary(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float top,
                                 float width) {
  const float s = impl.scale;
  const float y = drawLifetime(impl, frame, x, top, width) + 24 * s;
  impl.sectionLabel("ON THIS PC", x, y, faded(ink, 0.62f));
  impl.label(unsyncedText(frame.history->log.unsyncedCount), x, y + 12 * s,
             {.size = 17 * s, .maxWidth = width}, faded(ink, 0.75f));
  const std::optional<float> below = drawWays(ui, impl, frame, x, y + 50 * s, width);
  if (!below) return below;
  return drawTrainingLogPanel(ui, impl, frame.history->trainingLogView, x, *below + 28 * s, width);
}

void drawAccountPage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float widestForm = 560, widestSummary = 420, narrowestSummary = 200;
  const float s = impl.scale, left = 64 * s;
  const History& history = *frame.history;
  PageScroll page(impl);
  const float top = page.top() + 124 * s;
  impl.label("Your account", left, top - 134 * s, {.size = 40 * s, .weight = 600}, ink);
  impl.label(frame.rider->email, left, top - 80 * s, {.size = 19 * s, .maxWidth = impl.width - 2 * left},
             secondaryText);
  const float formWidth = std::min(widestForm * s, 0.45f * impl.width);
  const float profileEnd = drawProfile(ui, impl, frame, left, top, formWidth);

  const float x = std::max(left + formWidth + 80 * s, 0.56f * impl.width);
  const float room = std::min(impl.width - left - x, widestSummary * s);
  const bool beside = room > narrowestSummary * s;
  const std::optional<float> summaryEnd =
      beside ? drawSummary(ui, impl, frame, x, top, room)
             : drawSummary(ui, impl, frame, left, profileEnd + 60 * s, impl.width - 2 * left);
  if (!summaryEnd) return;
  page.finish(std::max(profileEnd, *summaryEnd) + 30 * s);
  impl.scrollJump = false;
  topBar(ui, impl, frame);
  accountChip(ui, impl, frame);
  if (history.sampleMode) sampleMark(impl, left, impl.height - 20 * s);
}

}  // namespace

void openAccountPage(Ui& ui) {
  ui.post(Action::ClearAccountMessage);
  go(ui, Page::Account, Way::Tab);
}

ScreenFamily accountPage() {
  return {.pages = {{.number = Page::Account,
                     .draw = drawAccountPage,
                     .shownWhen = trainingLoaded,
                     .otherwise = Otherwise::Leave,
                     .leave = leaveTraining,
                     .tab = Page::TrainingLog,
                     .hasFirst = true,
                     .holdsWork = true}}};
}

}  // namespace pvw
