#pragma once
#include <optional>

namespace pv {

// When a Bluetooth trainer is told a new slope: often enough to feel the road, seldom enough for the radio.
// One command is under way at a time. Grades are in percent, times in seconds.
struct GradeControl {
  double minInterval = 0.5, minChange = 0.1;     // a change that is felt
  double slowInterval = 1.0, slowChange = 0.01;  // one that adds up
  double target = 0;
  bool hasTarget = false;
  double lastSent = 0;
  bool everSent = false;  // since this trainer was chosen
  double lastSendTime = -1e18;
  bool busy = false;
  bool retry = false;  // the last command failed
  bool force = false;

  enum class Urgency { paced, atOnce };
  void setTarget(double grade, Urgency urgency);
  std::optional<double> next(double now);  // what to send now; done must follow
  void done(bool sent);
  void restart();  // another trainer, or the same on a new link: it knows no slope yet
};

}  // namespace pv
