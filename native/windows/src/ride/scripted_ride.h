#pragma once
#include <string>

#include "history/history.h"
#include "pv/base/json.h"
#include "pv/ride/ride.h"
#include "pv/rides/store.h"
#include "pv/route/route_line.h"
#include "ride/company.h"
#include "ride/ride_session.h"
#include "rider/rider.h"
#include "sensors/scripted_sensors.h"

namespace pvw {

// A whole ride without window and waiting, for tests and the console: the same session as in the program,
// with a clock and a radio that are moved by hand.
class ScriptedRide {
 public:
  struct Setup {
    pv::RouteLine line;
    pv::Json document;  // the road's; null when it has none
    std::string id, title;
    pv::Json radio;            // the script of its sensors
    std::string folder;        // for the saved rides
    double startedAt = 1.8e9;  // seconds since 1970
    double massKg = 84;
  };
  explicit ScriptedRide(Setup setup);

  void pairSensors();  // all that are near, as the rider does before the first metre
  void begin();
  void pass(double seconds);

  RideMoment now() const {
    return {near_.seconds(), setup_.startedAt + near_.seconds() + clockSetByS + sleptS, sleptS};
  }
  double clockSetByS = 0;  // somebody set the PC's clock
  double sleptS = 0;       // it was closed in a pause

  pv::Ride ride;
  Company company;
  pv::RideStore rides;
  Rider rider;
  History history{rider};
  RideSession session;

 private:
  Setup setup_;
  ScriptedSensors near_;
};

}  // namespace pvw
