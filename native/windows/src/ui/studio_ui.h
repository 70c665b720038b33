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
  std::string search, category;  // of the object browser; "" for all
  ScrollState browser, objects;  // its list, and that of the placed objects
};

// The rider as the kit studio shows him.
struct RiderPreview {
  KitPreviewRequest request;  // shown is set anew in each frame that draws the rider
  bool resetWanted = false;   // once the kit studio is closed
  bool dragging = false;
  int selection = -1;
  std::string pendingName;
  bool photoWanted = false;
  bool nameChanged = false;
  std::string name;
};

}  // namespace pvw
