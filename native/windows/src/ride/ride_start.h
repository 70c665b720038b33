#pragma once
#include <string>

namespace pvw {

// The one way onto a road: a page, the command line, a link and a world just built hand this over.
struct RideStart {
  std::string road;        // a world, a course of several, or a road of the rider's own
  double startM = 0;       // along the whole of it
  bool groupRide = false;  // with simulated riders of the rider's own level
};

}  // namespace pvw
