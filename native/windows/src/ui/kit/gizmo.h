#pragma once
#include "platform/canvas.h"
#include "ui/ui.h"

namespace pvw {

// The handles of a selected object, in pixels of the window: a ring to move it, one to turn it, one to raise it.
struct Gizmo {
  platform::Point centre, radii;  // of the ring on the ground
  platform::Point turnHandle, liftHandle;
};
void drawGizmo(Ui::Impl& impl, const Gizmo& gizmo);

}  // namespace pvw
