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

}  // namespace pvw
