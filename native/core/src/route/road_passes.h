#pragma once

namespace pv {

struct RoadProfile;

enum class JoinHeights { yes, no };

// A recording is a way over roads, and two passes of one road are never recorded alike. Moves the passes
// together, as little as possible, and spreads what has drifted over the whole way. Where the road crosses
// itself, it becomes a junction, or stays a bridge.
void joinPasses(RoadProfile& road, JoinHeights heights);

// Widens sharp hairpins, whose legs would lie one above the other at the width that roads have here. Whether there were
// any.
bool openHairpins(RoadProfile& road);

}  // namespace pv
