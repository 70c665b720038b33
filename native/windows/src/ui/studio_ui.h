#pragma once
#include <string>
#include <vector>

#include "ui/ui_impl.h"

// What the two pages with a 3D view of their own remember: impl.state<TileUi>(), impl.state<EditorUi>().
namespace pvw {

struct TileUi {
  std::vector<UiRect> interfaceAreas;  // filled while drawing; the rest of the window belongs to the 3D view
  std::string biome = "temperate";
};

struct EditorUi {
  std::vector<UiRect> interfaceAreas;
};

// What the world editor tells the interface.
struct EditorState {
  bool closeRequested = false;  // with changes that are not saved: the interface asks

  // The handles of the selected object (kit/gizmo.h), in pixels of the window.
  Point gizmoCentre, gizmoRadii, gizmoHandleA, gizmoHandleB;
};

}  // namespace pvw
