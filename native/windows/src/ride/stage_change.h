#pragma once
#include <string>

namespace pvw {

struct App;

// The ridden stage and the one beside it: joined, exchanged at the end of the road, and let go of once the
// rider is away. Every frame, before the ride's step. True when the rider came onto another road.
bool stepStageChange(App& app);

// The last ride ended at the line, and the next one hasn't moved yet.
bool hasJustFinished(const App& app);
// Why a journey's road ends here, for the rider; "" when nothing is missing.
std::string whyRoadEnds(App& app);

// Joins the next stage when it is ready, so that it is seen beyond the end of this one from now on.
void attachNextStage(App& app);

}  // namespace pvw
