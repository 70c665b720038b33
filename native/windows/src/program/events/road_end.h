#pragma once

namespace pv {
struct Crossing;
}

namespace pvw {

struct App;
enum class BehindTheLine;

// What the end of the road leads to now.
BehindTheLine behindTheLine(const App& app);

// The rider has come over the line at the end of the road: everybody who has to do with it hears of it from
// here, in one order, and the rider comes onto what lies behind.
void crossTheLine(App& app, const pv::Crossing& crossing);

}  // namespace pvw
