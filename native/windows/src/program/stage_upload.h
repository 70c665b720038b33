#pragma once
#include <memory>
#include <string>

namespace pvw {

struct App;
struct Options;
class Renderer;

std::string riderModel(const Options& options);  // its file; "": no rider is drawn
bool hasGates(const App& app);                   // measured runs and pictures have none

// Puts the built stage and the rider on the graphics card, for runs without a window. False: the renderer's errors say
// why.
[[nodiscard]] bool loadStageIntoRenderer(App& app);

// The stage lies on the graphics card already, with this renderer: now it gets what belongs to the ride. False: the
// errors say why.
[[nodiscard]] bool takeReadyStage(App& app, std::unique_ptr<Renderer> ready);

// Draws unseen frames until they come quickly, so that the ride does not begin with the card's first use of
// everything.
void warmUpCard(App& app);

}  // namespace pvw
