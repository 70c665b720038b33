/*
 * Turns a uniform block lit for the world's own sun into one lit for another hour, and puts it
 * back afterwards. Each step saves the slots it will write, reads the world's look from them,
 * finds the sky time and writes the new light in proportion to that look. Sky time comes from a
 * running lapse or from an anchor, which pairs a moment of the sky with a moment of the ride
 * clock. Unless the slots are filled anew, giveBack has to run between two steps on a block, or
 * the second would take driven light for the world's.
 */
#include "pv/sky/driver.h"

#include <algorithm>
#include <cmath>

namespace pv::sky {

namespace {

constexpr float pi = 3.1415927f;
constexpr double updateSeconds = 0.25;

// Everything of the block that a step writes, but for the night.
std::array<float4*, 15> slotsOf(FrameUniforms& f) {
  // step and giveBack walk this list by index. A slot that writeLight starts to change must be
  // added here too, or its driven value would stay in the block after giveBack.
  return {&f.sunDir,    &f.sunColor, &f.hemiSky, &f.hemiGround, &f.fog,   &f.atmColor, &f.atmSun, &f.grade,
          &f.skyZenith, &f.sky,      &f.e.tone,  &f.e.zen,      &f.e.hor, &f.e.glow,   &f.e.sun};
}

double3 rgb(const float4& c, double scale = 1) {
  return {c.x * scale, c.y * scale, c.z * scale};
}
void setRgb(float4& slot, const double3& c, double scale = 1) {
  slot.x = static_cast<float>(c.x * scale);
  slot.y = static_cast<float>(c.y * scale);
  slot.z = static_cast<float>(c.z * scale);
}
float clampedAsin(float v) {
  return std::asin(std::clamp(v, -1.0f, 1.0f));
}

// When this holds, zenith, horizon, glow and exposure are read from and written to e. Otherwise
// skyZenith, fog, atmSun and grade.x carry them.
bool hasEnvironment(const FrameUniforms& f) {
  return f.e.tone.x > 0.5f;
}

// Colours of light are stored divided by pi. They are multiplied back here, and writeLight divides
// again.
LookRecord lookOf(const FrameUniforms& f) {
  const bool environment = hasEnvironment(f);
  return {.sunAltitude = clampedAsin(f.sunDir.y) / degree,
          .sun = rgb(f.sunColor, pi),
          .sky = rgb(f.hemiSky, pi),
          .ground = rgb(f.hemiGround, pi),
          .zenith = rgb(environment ? f.e.zen : f.skyZenith),
          .horizon = rgb(environment ? f.e.hor : f.fog),
          .glow = rgb(environment ? f.e.glow : f.atmSun),
          .fog = rgb(f.fog),
          .exposure = environment ? f.e.tone.w : f.grade.x};
}

// The map of the skyline was made for the world's own sun. The further the light is from there, the less the
// mountains may shade the rider: a steep sun clears them all.
float skylineSlope(const float4& light, const float4& worldSun) {
  // Two bearings can differ by more than half a turn: 170 and -170 degrees are 340 apart, which
  // folds to 20.
  float apart = std::abs(std::atan2(light.x, -light.z) - std::atan2(worldSun.x, -worldSun.z));
  if (apart > pi) apart = 2 * pi - apart;
  // Up to 15 degrees apart the light's own slope counts alone. From 35 on it is a flat 10, the
  // slope of a sun about 84 degrees up.
  const auto away = static_cast<float>(smoothstep(15, 35, apart / degree));
  return std::tan(std::max(clampedAsin(light.y), 0.008f)) * (1 - away) + 10 * away;
}

void writeLight(FrameUniforms& f, const LookRecord& look, const SkyLight& light, double sunAzimuth,
                float imageSunAzimuth) {
  // Copies, because both slots are overwritten below while the light's share, the air colour and
  // the skyline slope still need the world's values.
  const float4 worldSun = f.sunDir, worldFog = f.fog;
  f.sunDir = {};
  setRgb(f.sunDir, light.direction);
  setRgb(f.sunColor, light.light, 1 / pi);
  // What is painted with its light, such as far woods, follows by this share.
  const double own = luminance(look.sun) * worldSun.y + luminance(look.sky);
  // Sun on level ground plus sky, measured the same way as the world's own, so an unchanged light
  // gives a share of 1.
  const double present = luminance(light.light) * light.direction.y + luminance(light.sky);
  f.sunColor.w = static_cast<float>(present / std::max(1e-4, own));
  setRgb(f.hemiSky, light.sky, 1 / pi);
  setRgb(f.hemiGround, light.ground, 1 / pi);
  // Keeps the air colour in step with the fog, channel by channel: air 0.4 with fog going from 0.5
  // to 0.1 becomes 0.08.
  const auto follow = [](float air, double fog, float world) {
    return static_cast<float>(air * fog / std::max(1e-4f, world));
  };
  f.atmColor.x = follow(f.atmColor.x, light.fog.x, worldFog.x);
  f.atmColor.y = follow(f.atmColor.y, light.fog.y, worldFog.y);
  f.atmColor.z = follow(f.atmColor.z, light.fog.z, worldFog.z);
  setRgb(f.fog, light.fog);
  if (hasEnvironment(f)) {
    setRgb(f.e.zen, light.zenith);
    setRgb(f.e.hor, light.horizon);
    setRgb(f.e.glow, light.glow);
    setRgb(f.e.sun, rgb(f.e.sun), light.sunRatio);
    f.e.tone.w = static_cast<float>(light.exposure);
    // Reads the direction written above, so it has to come after it.
    f.e.tone.y = skylineSlope(f.sunDir, worldSun);
    return;
  }
  setRgb(f.skyZenith, light.zenith);
  setRgb(f.atmSun, light.glow);
  f.atmSun.w *= static_cast<float>(light.day);
  f.grade.x = static_cast<float>(light.exposure);
  if (f.sky.z > 0.5f && f.sky.w < 0.5f) {
    f.sky.y *= static_cast<float>(luminance(light.horizon) / std::max(1e-4, luminance(look.horizon)));
    const double azimuth = sunAzimuth * degree;
    // Turns the picture until its sun stands at the azimuth of the computed one. The arctangent
    // uses the same bearing as skylineSlope: azimuth 180 gives 0, azimuth 90 a quarter turn.
    f.sky.x = imageSunAzimuth - static_cast<float>(std::atan2(std::sin(azimuth), -std::cos(azimuth)));
  }
}

}  // namespace

// With both gone, the next skyTime starts afresh from the clock, the set hour or the preset.
void Driver::dropAnchor() {
  anchor_.reset();
  lapse_.reset();
}

void Driver::applySettings(const Settings& settings) {
  if (settings.light != settings_.light || settings.clock != settings_.clock ||
      settings.instant != settings_.instant || settings.hour != settings_.hour) {
    dropAnchor();
    // Lies more than updateSeconds before any clock from zero up, so the next step computes the
    // state anew.
    lastUpdate_ = -1;
  }
  settings_ = settings;
}

void Driver::beginRide() {
  dropAnchor();
  lastUpdate_ = -1;
}

// Glides to another light when both old and new are places in time and a step has already told
// where the rider is. Otherwise the anchor is dropped and the new light is there at once. Naming
// the same light again during a lapse starts a new lapse from the point reached.
void Driver::setLight(const std::string& name, double clockSeconds) {
  if (name == settings_.light && !lapse_) return;
  const bool known = isLightName(name) && name != "world" && settings_.light != "world";
  if (place_ && known) {
    // Has to run before settings_.light changes, since skyTime still needs the old light's rate
    // and preset.
    const double from = skyTime(clockSeconds, *place_);
    const double actual = clockInstant(settings_.clock, now(), settings_.utcOffsetMinutes, *place_);
    const double to = targetTime(name, from, actual, *place_);
    lapse_ = timeLapse(from, to, *place_, name == "actual" ? settings_.rate : 0);
    lapseStart_ = clockSeconds;
  } else if (name != settings_.light) {
    dropAnchor();
  }
  settings_.light = name;
  lastUpdate_ = -1;
}

double Driver::now() const {
  return settings_.instant ? *settings_.instant : std::trunc(wallClock_());
}

// Gives the instant of the sky in milliseconds for a ride clock in seconds. It also changes state:
// it ends a finished lapse and sets a missing anchor.
double Driver::skyTime(double clockSeconds, const Place& place) {
  if (lapse_) {
    const double elapsed = clockSeconds - lapseStart_;
    if (elapsed < lapse_->duration) return timeLapseAt(*lapse_, elapsed);
    // Anchored at the lapse's own end, not at this call. If it ended at 10 s and the call comes at
    // 10.2 s, a rate of 1 already adds 200 ms.
    anchor_ = {lapse_->end, lapseStart_ + lapse_->duration};
    lapse_.reset();
  }
  if (!anchor_) {
    const double base = now();
    double sky = settings_.hour ? hourOfRoadDay(base, *settings_.hour, place)
                                : clockInstant(settings_.clock, base, settings_.utcOffsetMinutes, place);
    if (settings_.light != "actual") sky = presetTime(settings_.light, sky, place);
    anchor_ = {sky, clockSeconds};
  }
  // Presets stand still; time runs on only under the actual light.
  const double rate = settings_.light == "actual" ? settings_.rate : 0;
  return anchor_->sky + (clockSeconds - anchor_->clock) * 1000 * rate;
}

void Driver::step(FrameUniforms& f, const Frame& frame) {
  if (settings_.light == "world" || !frame.roadLatitude || !frame.roadLongitude) {
    active_ = headlightOn_ = false;
    return;
  }
  place_ = {settings_.latitude.value_or(*frame.roadLatitude),
            settings_.longitude.value_or(*frame.roadLongitude)};
  const std::array<float4*, 15> slots = slotsOf(f);
  // Has to come before anything is written, as giveBack restores exactly these values.
  for (std::size_t i = 0; i < slots.size(); i++) world_[i] = *slots[i];
  applied_ = true;

  const LookRecord look = lookOf(f);
  // The astronomy runs about four times a second, but in each frame of a lapse. The test precedes
  // skyTime, which may end the lapse, so its last frame is computed too.
  if (frame.clockSeconds - lastUpdate_ > updateSeconds || !active_ || lapse_) {
    lastUpdate_ = frame.clockSeconds;
    state_ = computeState(skyTime(frame.clockSeconds, *place_), *place_, look);
    night_ = nightBlock(state_, starsAvailable || milkyWayAvailable);
    active_ = true;
  }
  // Taken before writeLight replaces sunColor, because the lamp is measured against the world's
  // sun.
  const double worldSun = luminance(rgb(f.sunColor));
  // Blended anew each frame from this frame's look, even when sun and moon come from an earlier
  // update.
  writeLight(f, look, skyLight(look, state_.sun, state_.moon), state_.sun.azimuth, frame.imageSunAzimuth);

  f.n = night_;
  f.n.on.z = static_cast<float>(smoothstep(2, 14, state_.sun.altitude));
  f.n.on.w = frame.imageSunHeight;
  // Wrapped so that a float still resolves about 2 ms after a long ride.
  f.n.aurora.w = static_cast<float>(std::fmod(frame.clockSeconds, 20000));
  f.n.stars.w = std::max(1.15f * frame.pointScale, 1.3f);
  headlightOn_ = settings_.headlightMode == HeadlightMode::on ||
                 (settings_.headlightMode == HeadlightMode::automatic && state_.night);
  if (headlightOn_) lightHead(f.n, frame, worldSun);
}

// The lamp sits 1.05 m up and meets the road at 0.55 of its range.
void Driver::lightHead(NightUniforms& n, const Frame& frame, double worldSun) const {
  const HeadlightTier& tier = headlightTier(settings_.headlightTier);
  const auto range = static_cast<float>(tier.rangeM);
  // A rider without a clear heading gets the x axis, since a zero vector can't be normalized.
  const float3 ahead = length(frame.heading) > 0.1f ? normalize(frame.heading) : float3{1, 0, 0};
  // With a range of 62 m the beam meets the road 34.1 m ahead, a pitch of about 1.8 degrees.
  const float pitch = std::atan(1.05f / (range * 0.55f));
  const float3 lamp = frame.riderPosition + ahead * 0.55f + float3{0, 1.05f, 0};
  const float3 beam = normalize(ahead * std::cos(pitch) - float3{0, std::sin(pitch), 0});
  n.head = {lamp.x, lamp.y, lamp.z, static_cast<float>(tier.intensity * 0.16 * worldSun)};
  n.headDir = {beam.x, beam.y, beam.z, range};
  n.headP = {static_cast<float>(std::cos(tier.outerDeg * degree)),
             static_cast<float>(std::cos(tier.innerDeg * degree)),
             static_cast<float>(std::cos(tier.spillDeg * degree)), static_cast<float>(tier.spillShare)};
}

// The night block is emptied, not restored. A second call does nothing, so the saved values can't
// overwrite a block filled since.
void Driver::giveBack(FrameUniforms& f) {
  if (!applied_) return;
  const std::array<float4*, 15> slots = slotsOf(f);
  for (std::size_t i = 0; i < slots.size(); i++) *slots[i] = world_[i];
  f.n = {};
  applied_ = false;
}

// The old target gets its values back first, as there is room for one saved set. That block must
// therefore still exist when another is bound.
void Driver::bind(FrameUniforms* target) {
  if (target == target_) return;
  if (target_) giveBack(*target_);
  applied_ = active_ = headlightOn_ = false;
  lastUpdate_ = -1;
  target_ = target;
}

void Driver::copySkyTo(const FrameUniforms& from, FrameUniforms& to) const {
  if (!applied_) return;
  to.e.zen = from.e.zen;
  // Only the colour is copied; the receiver keeps its own w.
  setRgb(to.e.hor, rgb(from.e.hor));
  to.e.glow = from.e.glow;
  to.e.sun = from.e.sun;
  to.e.tone.y = from.e.tone.y;
  to.e.tone.w = from.e.tone.w;
  to.sunColor.w = from.sunColor.w;
  to.n = from.n;
}

int Driver::visibleStarCount() const {
  if (!active_ || !applied_ || night_.stars.y <= 0) return 0;
  // The binary search needs magnitudes sorted from bright to faint. A limit of 5 in stars.x counts
  // stars up to 5.6, unless the cap is lower.
  const float limit = std::min(night_.stars.x + 0.6f, magnitudeCap);
  return static_cast<int>(std::ranges::upper_bound(magnitudes, limit) - magnitudes.begin());
}

}  // namespace pv::sky
