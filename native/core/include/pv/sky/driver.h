#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "pv/sky/settings.h"
#include "pv/sky/state.h"

namespace pv::sky {

// Puts the sky of a real place and time in the place of a world's own light. Each frame: giveBack, so that
// the world's values stand in the block; the frame's own changes; step. The program owns it; main thread
// only.
class Driver {
 public:
  using WallClock = double (*)();  // whole milliseconds since 1970
  explicit Driver(WallClock wallClock) : wallClock_(wallClock) {}

  // Another light, clock or time begins anew; another place, pace or headlight lets the sky run on.
  void applySettings(const Settings& settings);
  // Another ride: the sky begins with the hour of now. The monotonic clock may have stood since the last one.
  void beginRide();
  // A change during a ride: the sky runs there, where both hours are known. clockSeconds is monotonic.
  void setLight(const std::string& name, double clockSeconds);

  struct Frame {
    std::optional<double> roadLatitude, roadLongitude;  // without them the world keeps its own light
    float imageSunAzimuth = 0, imageSunHeight = 0;      // in a photographed sky, radians
    float3 riderPosition, heading;                      // relative to the origin
    double clockSeconds = 0;                            // monotonic
    float pointScale = 1;                               // height of the picture / 900
  };
  void step(FrameUniforms& f, const Frame& frame);
  void giveBack(FrameUniforms& f);

  // The block that step writes from now on. Another one than before gets its own values back first; null
  // before a renderer goes away.
  void bind(FrameUniforms* target);
  // For a neighbour stage that is drawn with its own look under this sky.
  void copySkyTo(const FrameUniforms& from, FrameUniforms& to) const;

  double now() const;
  double skyTime(double clockSeconds, const Place& place);
  int visibleStarCount() const;

  const Settings& settings() const { return settings_; }
  const SkyState& state() const { return state_; }
  bool active() const { return active_; }  // in charge of the light
  bool headlightOn() const { return headlightOn_; }

  // --- set by whoever loads the pictures of the sky ---
  std::vector<float> magnitudes;  // of the star catalogue, the brightest first
  bool starsAvailable = false, milkyWayAvailable = false;
  float magnitudeCap = 6;  // the faintest ever drawn

 private:
  void dropAnchor();
  void lightHead(NightUniforms& n, const Frame& frame, double worldSun) const;

  Settings settings_;
  WallClock wallClock_;
  std::array<float4, 15> world_ = {};  // what step found
  bool applied_ = false;
  FrameUniforms* target_ = nullptr;
  SkyState state_;
  NightUniforms night_ = {};
  bool active_ = false, headlightOn_ = false;
  std::optional<Place> place_;  // of the last step
  double lastUpdate_ = -1;      // of the astronomy; -1: due

  struct Anchor {
    double sky = 0, clock = 0;  // this instant was shown at this second
  };
  std::optional<Anchor> anchor_;
  std::optional<TimeLapse> lapse_;
  double lapseStart_ = 0;  // second of the monotonic clock
};

}  // namespace pv::sky
