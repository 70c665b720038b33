#pragma once
#include "platform/canvas.h"

// Everything that the canvas can draw, on 760 × 560 units of the given scale.
inline constexpr float canvasSceneWidth = 760, canvasSceneHeight = 560;

// Pictures that the scene needs; made once for each canvas.
struct CanvasScenePictures {
  int checks = -1;
};
CanvasScenePictures makeCanvasScenePictures(platform::Canvas& canvas);

void drawCanvasScene(platform::Canvas& canvas, const CanvasScenePictures& pictures, platform::Point corner,
                     float scale);
