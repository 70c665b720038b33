#include "program/captures/sample_ride.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>
#include <string>

#include "pv/base/text.h"

namespace pvw {
namespace {

constexpr double roadLength = 14000;  // metres

// Two climbs with a descent between them.
float elevationAt(float share) {
  const auto hill = [&](float from, float to, float height) {
    const float t = std::clamp((share - from) / (to - from), 0.0f, 1.0f);
    return height * t * t * (3 - 2 * t);
  };
  return 240 + hill(0.08f, 0.42f, 310) - hill(0.45f, 0.6f, 190) + hill(0.62f, 0.97f, 420);
}

pv::float2 placeAt(float share) {
  const float angle = 2.4f * std::numbers::pi_v<float> * share;
  return {4200 * share + 520 * std::sin(2.3f * angle), -2600 * share + 900 * std::cos(angle)};
}

// The first three are the rider's.
pv::Json sensorsNearby(int count) {
  pv::Json devices = pv::Json::array();
  const auto add = [&](const char* name, std::initializer_list<const char*> services) {
    pv::Json offered = pv::Json::array();
    for (const char* service : services) offered.push(service);
    const std::string id = pv::formatString("C0DE%08d", static_cast<int>(devices.size()) + 1);
    devices.push(pv::Json::object().set("id", id).set("name", name).set("services", offered));
  };
  add("KICKR 4295", {"ftms", "power", "cadence"});
  add("KICKR 7649", {"ftms", "power"});
  add("Polar H10 8A1C2B3D", {"heart"});
  while (static_cast<int>(devices.size()) < count) add("Assioma DUO", {"power", "cadence"});
  return pv::Json::object().set("devices", devices);
}

}  // namespace

SampleRide::SampleRide(int sensorCount) : sensors(sensorsNearby(sensorCount)) {
  constexpr int samples = 240;
  for (int i = 0; i <= samples; ++i) {
    const float share = static_cast<float>(i) / samples;
    elevations.push_back(elevationAt(share));
    road.push_back(placeAt(share));
  }
  hud.road.title = "Col de la Croix-Haute — Forêt d'Été";
  hud.road.climbName = "Montée des Mélèzes";
  hud.power.watts = hud.power.simulated = 237;
  hud.speedKmh = 18.4;
  hud.road.distance = 4620;
  hud.road.length = roadLength;
  hud.road.progress = hud.road.distance / roadLength;
  hud.road.grade = 0.074;
  hud.road.toGo = 1260;
  hud.road.toClimb = 96;
  hud.road.climbTime = 754;
  hud.road.climbFull = true;
  hud.rideDistance = 4620;
  hud.climbed = 218;
  hud.rideTime = 1063;
  hud.energy = 241;
  hud.hasCadence = hud.hasHeartRate = true;
  hud.cadence = 86;
  hud.heartRate = 148;
  hud.power.from = pv::PowerFrom::trainer;
  hud.light = "Light med";
  hud.road.profile = &elevations;
  hud.road.mapPoints = &road;
  hud.readout = "60 fps  ·  GPU 6.2 ms  ·  1920x1080\n1.8M tris  ·  412 draws";

  summary = {.title = "Col de la Croix-Haute — Forêt d'Été",
             .distance = 12340,
             .movingTime = 2412,
             .averagePower = 205,
             .climbing = 412,
             .canSave = true,
             .savedFrom = 340,
             .savingEnabled = true,
             .footerNote = "Save keeps it on this PC. Sign in to send it to your account."};
  loading = {.name = hud.road.title,
             .subtitle = "Drôme, France",
             .status = "Building the forest…",
             .progress = 0.62,
             .length = roadLength,
             .ascent = 730,
             .outline = &road};
  sensors.findAndUse(3);
  sensors.pass(20);  // the search is over
  live = {.hasKey = true, .fullHd = true};
  sky = {.changeable = true,
         .label = "Actual time",
         .savedLight = "Light · Actual time",
         .savedClock = "Clock · my time"};
}

void SampleRide::happen() {
  hud.lapTitle = "2 LAPS TO GO";
  hud.lapDetail = "LAP 2/4";
  hud.race.place = 3;
  hud.race.fieldSize = 24;
  hud.draft = 0.27f;
  hud.race.shown = true;
  hud.race.title = "8.1 km to go";
  hud.race.subtitle = "Sprint in 1.2 km  ·  10, 6, 4, 2 points";
  hud.race.lines = {"Breakaway of 2, 0:48 ahead"};
  hud.race.rows = {{.name = "Žofie Nováková", .detail = "−0:48", .jerseys = {"gc", "points"}},
                   {.name = "山田 太郎", .detail = "−0:48", .jerseys = {"kom"}},
                   {.name = "Élodie", .detail = "0:00", .yourJerseys = {"team"}, .you = true},
                   {.name = "Aristides Papadimitriou-Konstantinopoulos", .detail = "+0:02"}};
  hud.race.footer = "Virtual yellow: Žofie Nováková by 0:31";
  hud.race.compactTitle = "3rd of 24  ·  8.1 km to go";
  hud.race.commentaryKind = "ATTACK";
  hud.race.commentary =
      "Two riders have gone clear on the steep ramps under the larches, and behind them nobody wants to be "
      "the first to chase.";
  hud.race.commentaryPlay = true;
  hud.race.commentaryAlpha = 1;
  hud.summitTitle = hud.road.climbName + " · summit";
  hud.summitDetail = "21:14  ·  4.8 km  ·  310 m";
  hud.summitNote = "Timed from the polka-dot line to the banner.";
  hud.stageEnd.nextStage = "Vallée de l'Ouvèze";
  hud.stageEnd.timeLeft = 0.7f;
  hud.room.status = "riding";
  hud.room.riders = 5;
  hud.room.offered = hud.room.on = true;
  hud.room.nearby = {
      {"Žofie", false, 340}, {"Μαρία", true, 12}, {"Jørgen", false, -85}, {"太郎", false, -1500}};
  live.state = LiveView::State::Live;
  live.liveFor = 912;
  live.kbps = 6120;
}

void SampleRide::rideTimeTrial() {
  hud.race.shown = true;
  hud.race.title = "8.1 km to go";
  hud.race.lines = {"Check 2: 2nd of 9  ·  +0:12 on Žofie Nováková",
                    "Check 3 at 11.4 km  ·  nobody through yet"};
  hud.race.compactTitle = hud.race.lines.front();
  hud.race.noticeTitle = "CHECK 2 OF 3  ·  14:07";
  hud.race.noticeText = "2nd of 9  ·  +0:12 on Žofie Nováková";
  hud.race.noticeHint = hud.race.lines.back();
}

void SampleRide::finishRace() {
  summary.race = {"You finished 3rd of 16 in 41:22", {24100, 2482, 241, 380}, "Saved to your rides."};
  summary.distance = 640;
  summary.movingTime = 95;
  summary.rollOut = true;
}

void SampleRide::losePower() {
  hud.power.from = pv::PowerFrom::lost;
  hud.power.awaited = "KICKR 4295";
  hud.power.watts = 0;
}

void SampleRide::awaitPower() {
  hud.power.from = pv::PowerFrom::awaited;
  hud.power.awaited = "KICKR 4295";
  hud.power.awaitedIsTrainer = true;
  hud.power.watts = hud.speedKmh = 0;
}

void SampleRide::show(UiFrame& frame) const {
  frame.ride = &hud;
  frame.rideSummary = &summary;
  frame.loading = &loading;
  frame.sensors = &sensors.sensors.view();
  frame.live = &live;
  frame.sky = &sky;
  frame.rideScreen = &blocks;
}

}  // namespace pvw
