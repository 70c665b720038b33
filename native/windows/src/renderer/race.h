#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "pv/mp/rider.h"
#include "pv/races/persona.h"
#include "pv/races/wheel_follow.h"
#include "renderer/render_log.h"

namespace pv {
struct Ride;
struct RouteLine;
namespace races {
class RaceBots;
}
}  // namespace pv

namespace pvw {

// What the ride flow asks for when a race begins.
struct RaceStart {
  std::shared_ptr<const pv::RouteLine> route;  // of the race; null: the road that the ride begins on
  std::vector<pv::races::Persona> personas;  // the whole cast
  std::uint32_t seed = 0;
  std::string category;
  std::int32_t count = 12;
  bool solo = true;      // nobody else rides this race: the simulated riders see the user
  double startAtMs = 0;  // since 1970, of a race that others ride too
  bool hasStartAt = false;
  std::vector<std::string> riderIds;           // who rides, when it isn't drawn
  std::vector<double> startOffsets;            // seconds, of each in a time trial
  double playerStartOffset = 0;                // seconds that the others have ridden already
  std::map<std::string, std::string> jerseys;  // which jersey a rider wears, by id
  bool fluidMotion = true, riderSizes = true, groupRide = false, fullMotion = true;
};

// The other riders of a renderer's frame (those of the room, the pace coach, the bots of a race), and what
// they mean for the user's own: the draft, the line, the place.
class RendererRace {
 public:
  RendererRace();
  ~RendererRace();

  // From any thread; taken up by the next frame. The last call counts.
  void start(const RaceStart& race);
  void clear();

  // --- the frame, on the device's thread ---
  // Before the ride's step: the user's rider follows the wheels of the frame before.
  void update(pv::Ride& ride, const pv::RouteLine& route, double dt, RenderLog& log);
  // After it: moves the race on and gathers the riders.
  void advance(const pv::Ride& ride, double dt, double wallClockMs);

  // --- who else rides; each may be empty. Set and called on the device's thread ---
  // Appends the riders of the room as they are in this frame.
  std::function<void(const pv::Ride& ride, double dt, std::vector<pv::mp::Rider>& riders)> roomRiders;
  // False when there is no coach in this frame. The record comes with its id.
  std::function<bool(pv::mp::Rider& coach)> coachRider;
  std::function<double(double grade)> coachPower;  // watts; the grade is rise over run
  float userHeading = 0;  // of travel in this frame, radians; for those who tell others about the user

  bool autoDraft = true;  // steers by itself; the draft counts anyway
  pv::races::WheelFollow wheels;
  std::vector<pv::mp::Rider> riders;
  std::int32_t place = 0, fieldSize = 0;       // of the user, 1: first; 0 without a race
  std::unique_ptr<pv::races::RaceBots> bots;   // null without a race
  std::map<std::string, std::string> jerseys;  // which jersey one of them wears, by the persona's id
  std::uint32_t number = 0;                    // of the race, counted

 private:
  void build(RaceStart& race, const pv::RouteLine& route, RenderLog& log);

  std::mutex mutex_;
  std::shared_ptr<RaceStart> pending_;
  bool cleared_ = false;
  std::vector<pv::races::Persona> cast_;  // the bots point into it
};

}  // namespace pvw
