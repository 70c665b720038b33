#pragma once
#include <string>

#include "pv/route/route_line.h"

// A made road to race on: "flat", "hills" or "summit" (a long climb to the finish). Other names throw
// std::runtime_error.
pv::RouteLine madeRaceCourse(const std::string& profile, double km);
