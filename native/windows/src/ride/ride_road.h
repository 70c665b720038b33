#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "pv/route/route_map.h"
#include "worlds/ridden_stage.h"
#include "worlds/route_profile.h"

namespace pv {
struct RouteLine;
}

namespace pvw {

// What a ride needs to know of its road beside the line. Holds nothing of the stage, which may go first.
struct RideRoad {
  std::string id, title;
  JourneyStage journey;  // that this road is
  double lengthM = 0;
  std::vector<float> elevations;     // evenly spaced from start to end
  std::vector<pv::float2> planView;  // seen from above
  RouteProfile profile;              // climbs and track; empty without a document
  pv::RouteMap map;                  // where on earth; empty without one

  // Between metres of the built line and those of the road's document, which are a little off.
  double onDocument(double lineM) const { return lineM / scale(); }
  double onLine(double documentM) const { return documentM * scale(); }

  double ascentAt(double share) const;             // metres climbed from the start to there
  const std::vector<pv::float2>* outline() const;  // null with fewer than two points

  // The same road for somebody who has turned round. Its climbs are named for the way there alone.
  RideRoad turned() const;

 private:
  double scale() const {
    return profile.totalDistance > 0 && lengthM > 0 ? lengthM / profile.totalDistance : 1;
  }
  void sumAscent();
  friend RideRoad makeRideRoad(const std::string&, const std::string&, const pv::Json&, const pv::RouteLine&);
  std::vector<double> ascent_;  // one for each elevation
};

// The document is the road's route document, null when it has none.
RideRoad makeRideRoad(const std::string& id, const std::string& title, const pv::Json& document,
                      const pv::RouteLine& line);

}  // namespace pvw
