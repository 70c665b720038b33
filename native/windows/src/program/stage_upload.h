#pragma once
#include <string>

namespace pvw {

struct App;
struct Options;

std::string riderModel(const Options& options);  // its file; "": no rider is drawn

// Puts the built stage and the rider on the graphics card; the loading page says what is done. False: the
// renderer's errors say why.
[[nodiscard]] bool loadStageIntoRenderer(App& app);

// Draws unseen frames until they come quickly, so that the ride does not begin with the card's first use of
// everything.
void warmUpGpu(App& app);

}  // namespace pvw
