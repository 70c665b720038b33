#include "rider/rider_actions.h"

#include "rider/profile_form.h"
#include "rider/rider.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// The editor changes one entry after the other and sends -2 when it closes: one write for all.
void changeLook(Rider& rider, const UiAction& action) {
  constexpr std::int32_t reset = -1, closed = -2;
  const auto entry = static_cast<std::size_t>(action.index);
  rider.change(
      [&](RiderSettings& settings) {
        if (action.index == reset) settings.look = ownLook;
        if (entry < settings.look.size()) settings.look[entry] = lookEntry(entry, action.value);
      },
      action.index == closed ? Rider::Keep::now : Rider::Keep::later);
}

}  // namespace

std::vector<Click> riderClicks(Rider& rider) {
  const auto set = [&rider](Action kind, void (*change)(RiderSettings & settings, std::int32_t chosen)) {
    return Click{kind, "", [&rider, change](const UiAction& sent) {
                   rider.change([&](RiderSettings& settings) { change(settings, sent.index); });
                 }};
  };
  const auto step = [&rider](std::string_view number, void (Rider::*by)(double steps)) {
    return Click{Action::Pace, number, [&rider, by](const UiAction& sent) { (rider.*by)(sent.value); }};
  };
  return {
      {Action::UnitsSetting, "", [&rider](const UiAction& sent) { rider.chooseUnits(sent.index == 1); }},
      set(Action::CameraSetting,
          [](RiderSettings& settings, std::int32_t chosen) {
            settings.camera = chosen == 1 ? "far" : chosen == 2 ? "first" : "third";
          }),
      set(Action::DiagnosticsSetting,
          [](RiderSettings& settings, std::int32_t chosen) { settings.diagnostics = chosen == 1; }),
      set(Action::HudItem,
          [](RiderSettings& settings, std::int32_t chosen) { settings.hud ^= chosen & hudItems; }),
      set(Action::Commentary,
          [](RiderSettings& settings, std::int32_t) { settings.commentary = !settings.commentary; }),
      set(Action::PowerSmoothing,
          [](RiderSettings& settings, std::int32_t chosen) { settings.powerAverage3s = chosen == 1; }),
      set(Action::TrainerDifficulty,
          [](RiderSettings& settings, std::int32_t chosen) {
            settings.trainerDifficulty = knownTrainerDifficulty(chosen);
          }),
      {Action::RiderLook, "", [&rider](const UiAction& sent) { changeLook(rider, sent); }},
      step("ftp", &Rider::stepFtp),
      step("rider-cm", &Rider::stepHeight),
      step("rider-kg", &Rider::stepWeight),
      step("bike-kg", &Rider::stepBicycleWeight),
      {Action::Pace, "chosen", [&rider](const UiAction&) { rider.numbersChosen(); }},
  };
}

std::vector<Click> accountClicks(Rider& rider, Ui& ui) {
  const auto form = [&rider, &ui](Action kind, auto send) {
    return Click{kind, "", [&rider, &ui, send](const UiAction& sent) {
                   send(rider, sent, [&ui, request = sent.request](Outcome outcome) {
                     ui.answer(request, std::move(outcome));
                   });
                 }};
  };
  using Answered = Rider::Answered;
  return {
      form(Action::SignIn, [](Rider& who, const UiAction& sent,
                              Answered then) { who.signIn(sent.text, sent.text2, std::move(then)); }),
      form(Action::CreateAccount,
           [](Rider& who, const UiAction& sent, Answered then) {
             who.signUp(sent.text, sent.text2, sent.text3, std::move(then));
           }),
      form(Action::ResetPassword,
           [](Rider& who, const UiAction& sent, Answered then) {
             who.requestPasswordReset(sent.text, std::move(then));
           }),
      form(Action::SaveProfile,
           [](Rider& who, const UiAction& sent, Answered then) {
             who.saveProfile({sent.text, sent.text2, sent.text3, sent.index == 1}, std::move(then));
           }),
      {Action::Units, "", [&rider](const UiAction&) { rider.chooseUnits(!rider.imperial()); }},
  };
}

}  // namespace pvw
