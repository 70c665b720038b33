#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/ble.h"
#include "pv/base/json.h"

namespace platform::ble {

// A figure that changes with time: straight lines between points, the last value stays.
class Curve {
 public:
  Curve(const pv::Json& value, double fallback);
  double at(double seconds) const;

 private:
  std::vector<std::pair<double, double>> points_;
};

struct ScriptedEvent {
  double from = 0, until = 0;  // seconds
  std::string what;
};
std::vector<ScriptedEvent> scriptedEvents(const pv::Json& list);
bool happens(const std::vector<ScriptedEvent>& events, std::string_view what, double seconds);

// The crank, the legs and the heart behind a scripted sensor, and the bytes that its services send about
// them. Time is moved by its owner.
class ScriptedSensor {
 public:
  explicit ScriptedSensor(const pv::Json& script);

  struct Offered {
    Service service;
    std::vector<Characteristic> characteristics;
  };
  std::vector<Offered> offered;

  // What is due after these seconds have passed: characteristic and bytes.
  using Values = std::vector<std::pair<Uuid, Bytes>>;
  Values move(double seconds);
  double seconds() const { return seconds_; }

 private:
  bool has(std::string_view service) const;
  void offer(const Uuid& service, std::vector<Characteristic> characteristics);
  Bytes crank() const;
  Bytes fecMessage();

  std::vector<std::string> services_;
  Curve watts_, rpm_, bpm_;
  double seconds_ = 0;
  int quarters_ = 0;  // of a second, that were sent
  double turns_ = 0, lastTurn_ = 0;
  double wattsSummed_ = 0;
  int pages_ = 0;
};

// The slope that a trainer is told by these bytes, as text; empty when they tell none.
std::string slopeText(const Bytes& command);

// What a fitness machine's control point answers.
Bytes controlAnswer(const Bytes& command, bool refuses);

}  // namespace platform::ble
