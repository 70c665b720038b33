#pragma once
#include "studio/editor_view.h"
#include "ui/ui_impl.h"

namespace pvw {

// The handles of the object that is selected in the world editor: a ring to move it, one to turn it, one to raise it.
void drawGizmo(Ui::Impl& impl, const Gizmo& gizmo);

}  // namespace pvw
