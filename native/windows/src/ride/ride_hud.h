#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/math/vector.h"
#include "pv/ride/power_from.h"

// What the ride screen and the sheets around a ride show: numbers and ready-made texts, written anew every
// frame. Empty texts hide what they stand for.
namespace pvw {

// One rider in the race block.
struct RaceRow {
  std::string name = {};
  std::string detail = {};                    // a gap or a points total
  std::vector<std::string> jerseys = {};      // words after the name
  std::vector<std::string> yourJerseys = {};  // words after the YOU tag, on the rider's own row
  bool you = false;
};

// One of the nearest riders of a shared ride.
struct RoomRider {
  std::string name = {};
  bool simulated = false;  // on simulated power
  double gap = 0;          // metres, positive ahead
};

// What a ride's race says on the screen; made by races/race_ride.
struct HudRace {
  std::int32_t place = 0, fieldSize = 0;  // 0 without a race

  double startIn = -1;    // seconds to the rider's start; 0 is "GO", -1 no start pen
  std::string startNote;  // the line under the countdown

  bool shown = false;        // the block with the riders
  std::string title;         // the distance to go
  std::string subtitle;      // the next mark
  std::string footer;        // the virtual classification
  std::string compactTitle;  // the rider's place
  std::vector<std::string> lines;
  std::vector<RaceRow> rows;

  std::string commentaryKind, commentary;
  bool commentaryPlay = false;  // told as it happens
  float commentaryAlpha = 0;

  std::string noticeTitle, noticeText, noticeHint;  // of a checkpoint
  bool noticeGood = false;
};

// Who rides along in the ride's room; made by rooms/multiplayer.
struct HudRoom {
  std::string status = "off";
  std::uint32_t riders = 0;
  std::vector<RoomRider> nearby = {};  // the nearest first
  bool offered = false;                // the rider may ride with others here
  bool on = false;
};

// What may follow the stage; made by ride/stage_stream.
struct HudStageEnd {
  std::string nextStage = {};  // while the rider may choose
  float timeLeft = 0;          // to do so, from 1 down to 0
  std::int32_t choice = 0;     // 1 next stage, 2 loop
};

// The road, or the whole course that is ridden in stages; made by ride/hud_model, as all that follows.
struct HudRoad {
  std::string title = {};                              // of a tour's stage: the stage
  double distance = 0, length = 0;                     // metres along it, and to its end
  double progress = 0;                                 // the share of it that is ridden
  double grade = 0;                                    // a fraction: 0.05 is 5 %
  const std::vector<float>* profile = nullptr;         // metres of elevation, evenly spaced
  const std::vector<pv::float2>* mapPoints = nullptr;  // metres seen from above; at least two when there

  std::string climbName = {};  // while the rider is on one
  double climbTime = -1;       // seconds on it; -1 when on none
  bool climbFull = false;      // joined below its start: a full, timed attempt
  double toGo = 0;             // metres to the end of the climb, else of the road
  double toClimb = 0;          // metres of ascent up to there
};

struct HudPower {
  double watts = 0;  // as shown, which may be refreshed once a second only
  pv::PowerFrom from = pv::PowerFrom::simulated;
  std::string awaited = {};       // the sensor that the rider waits for or has lost; "" when it was forgotten
  bool awaitedIsTrainer = false;  // or a power meter
  std::string problem = {};       // why nobody can hear it
  double simulated = 0;           // watts, while these move the rider
};

struct RideHud {
  HudRoad road;
  HudPower power;
  double speedKmh = 0;

  // Of the whole ride, over all stages.
  double rideDistance = 0;  // metres
  double climbed = 0;       // metres
  double rideTime = 0;      // seconds
  double energy = 0;        // kilojoules

  bool hasCadence = false, hasHeartRate = false;
  double cadence = 0;    // rpm
  double heartRate = 0;  // bpm

  std::string trainerNote;  // a warning about the trainer

  std::string cameraLabel = "3rd";  // "3rd", "Far" or "1st"
  std::string light;                // of the headlight's button; "" hides it. From ride/sky_controls

  std::string readout;     // frame rate and GPU: shown while Ui::showReadout
  std::string sensorLine;  // for developers who asked for it

  std::string summitTitle, summitDetail, summitNote;  // for a while after a climb's end
  float draft = 0;                                    // share of the air's drag that is saved

  HudRace race;
  HudRoom room;

  std::string lapTitle, lapDetail;
  bool lapFinal = false;

  HudStageEnd stageEnd;
};

struct RideFigures {
  double distance = 0;      // metres
  double movingTime = 0;    // seconds
  double averagePower = 0;  // watts
  double climbing = 0;      // metres
};

// A race that this ride has brought to its end. What was ridden since is another ride.
struct FinishedRace {
  std::string result;  // "You finished 3rd of 12 in 41:22", and lines about it
  RideFigures figures;
  std::string saved;  // "Saved to your rides.", or why not
};

// The ride so far, for the pause menu and the end of the ride.
struct RideSummary {
  std::string title = {};
  double distance = 0;      // metres
  double movingTime = 0;    // seconds
  double averagePower = 0;  // watts
  double climbing = 0;      // metres
  std::optional<FinishedRace> race = {};
  bool rollOut = false;         // so far only the way out behind a race, which was saved at its finish
  bool completed = false;       // the rider is at the end of the road
  bool canSave = false;         // this ride may be saved
  double savedFrom = 0;         // metres: a trainer came only there
  bool savingEnabled = false;   // this session saves rides at all
  std::string footerNote = {};  // what saving does
  std::string finishNote = {};  // whether the ride to the last finish is saved: this is what came behind it
  std::string notLoggedReason = {};
};

// The light over the road.
struct SkyView {
  bool changeable = false;                       // during the ride
  std::string label = {};                        // "Actual time"
  std::string savedLight = {}, savedClock = {};  // of the next ride: "Light · Dusk", "Clock · my time"
};

}  // namespace pvw
