#pragma once
#include <string>
#include <vector>

#include "ui/ui_impl.h"

// What the two pages with a 3D view of their own remember: impl.state<TileUi>(), impl.state<EditorUi>().
namespace pvw {

struct TileUi {
  std::vector<UiRect> interfaceAreas;  // filled while drawing; the rest of the window belongs to the 3D view

  // The land that is about to be made.
  std::string newName;
  std::string newLand = "temperate";  // a land preset
  int newStart = 0;                   // flat, hills, a valley

  // What the sheet asks to delete: a land, its world, or a world alone.
  struct Doomed {
    std::string land = {}, world = {};  // ids; "" when there is none
    std::string name = {};
    bool fromRoad = false;  // the world was built for a road
  } doomed;
};

struct EditorUi {
  std::vector<UiRect> interfaceAreas;
  std::string search, category;  // of the object browser; "" for all
  ScrollState browser, objects;  // its list, and that of the placed objects
};

// Whether the 3D view behind the page gets the pointer there.
bool editorOwnsPoint(const Ui& ui, float x, float y);
bool landOwnsPoint(const Ui& ui, float x, float y);
// Notes a press on it. False for the second one of a double click whose first one hit what lay there before.
bool isForView(Ui& ui);

}  // namespace pvw
