#pragma once

namespace pv {
struct Crossing;
}

namespace pvw {

struct App;

// The rider has come over the line at the end of the road: everybody who has to do with it hears of it from
// here, in one order, and the rider comes onto what lies behind.
void crossTheLine(App& app, const pv::Crossing& crossing);

}  // namespace pvw
