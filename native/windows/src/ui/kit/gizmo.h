#pragma once
#include "ui/studio_ui.h"

namespace pvw {

// The handles of the object that is selected in the world editor: a ring to move it, a first handle to turn it, a
// second one to raise it.
void drawGizmo(Ui::Impl& impl, const EditorState& editor);

}  // namespace pvw
