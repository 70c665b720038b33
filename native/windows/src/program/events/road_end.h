#pragma once

namespace pv {
struct Crossing;
}

namespace pvw {

struct App;

enum class BehindTheLine {
  wayBack,   // the rider turns round, in the same ride
  sameRide,  // which goes on in the next stage
  notYet,    // the same, but nobody can ride on yet
  nextRoad,  // behind a finish; it may still be on its way
  sameRoad,  // behind a finish
  nothing    // the rider stops
};
BehindTheLine behindTheLine(const App& app);

// The rider has come over the line at the end of the road: everybody who has to do with it hears of it from
// here, in one order, and the rider comes onto what lies behind.
void crossTheLine(App& app, const pv::Crossing& crossing);

}  // namespace pvw
