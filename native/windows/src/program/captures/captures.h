#pragma once
#include <string_view>

namespace pvw {

struct App;

// The run that --capture asks for: the ride, or one screen of the program. Answers the exit code.
int runCapture(App& app);

// The world at one place of its road, without the interface.
int runFrameCapture(App& app);

// The same at a place that has cobbles, or water, and whether they are drawn.
int runCobblesCapture(App& app);
int runWaterCapture(App& app);

// The road's end and the stage that follows it, from above.
int runStageJointCapture(App& app);

// A land of the studio with its forest, without the pages around it.
int runLandCapture(App& app);

// The world editor with sample objects beside the road. False when the name is none of its screens.
bool isEditorCapture(std::string_view screen);
int runEditorCapture(App& app);

// A world's share card, taken from where the world shows best.
int runCardShot(App& app);

// Rides without a network, for a check of the program. Answers the exit code.
int runOfflineCheck(App& app);

// One screen of the table in screens.h.
int runScreenCapture(App& app);

}  // namespace pvw
