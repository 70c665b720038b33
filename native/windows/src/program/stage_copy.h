#pragma once
#include <functional>
#include <memory>

#include "picture/stage_joint.h"
#include "pv/base/json.h"

namespace pvw {

struct App;
class Renderer;
class Store;
struct NextStage;

// The picture's half of a stage beside the ridden one: its copy on the graphics card, and what joins the two
// there.
struct StageCopy {
  StageGpu gpu;
  std::shared_ptr<const JointGpu> joint;  // null: not joined
  StageRefresh refresh;                   // for the ridden stage's own copy, whose end the joint has lifted
};

// Gives a built stage its copy, on the thread that has built it. Empty without a graphics card.
std::function<bool(NextStage&, Store&)> stageCopier(const Renderer& renderer);

// The renderer goes on with the stage that is ridden now, and the one beside it. Main thread, whenever the
// ride has changed them. entered: the ridden one's copy, where it wasn't joined to the last.
void showStages(App& app, StageCopy* entered = nullptr);

// How many textures the copy has in common with others.
void describeCopy(const StageCopy& copy, pv::Json& report);

}  // namespace pvw
