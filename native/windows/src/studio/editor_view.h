#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "ui/kit/gizmo.h"

namespace pvw {

// An asset as the object browser offers it.
struct PaletteEntry {
  std::string id, label, kind, category;
  bool card = false;
  bool heavy = false;  // to be used sparingly
  std::int32_t triangles = 0;
  std::int32_t thumbnail = -1;  // a picture of the interface
};

// The world editor as the pages read it, every frame.
struct EditorView {
  // --- for the studio's pages: what could be opened ---

  // The world to practise on comes from the network first.
  enum class Sample { nothing, downloading, ready, failed };
  bool sampleKnown = false;  // the world list has it
  Sample sampleState = Sample::nothing;
  int samplePercent = -1;  // -1: not known
  std::string sampleError;
  std::vector<std::string>
      drafts;  // worlds with changes on this PC, the newest first; "practice:…" is a private copy
  std::vector<int> draftObjects;  // placed in each

  // --- the open world ---

  bool active = false;  // there is one, perhaps still on its way
  bool ready = false;   // it can be edited
  std::string error;    // why it could not be opened
  std::string world, banner;
  bool practice = false;
  bool canUndo = false, canRedo = false, saving = false;
  bool closePrompt = false;  // with changes that are not saved: the interface asks
  std::string statusLine;

  std::int64_t triangles = 0;  // of all placed objects
  std::string weightWarning;
  double routeDistance = 0, routeLength = 0;  // of the camera along the road, metres
  bool bikeView = false;

  struct Object {
    std::string id, label;
  };
  std::vector<Object> objects;  // by label
  std::vector<PaletteEntry> palette;
  bool assetsReady = false;

  std::string chosenAsset, chosenLabel;  // being placed; "" when none is
  bool chosenReady = false;              // its model is here

  std::string selected, selectedLabel;                          // "" when nothing is
  double selectedYaw = 0, selectedScale = 1, selectedLift = 0;  // degrees, a factor, metres
  bool selectedIsCard = false, selectedIsHeavy = false;
  bool gizmoVisible = false;
  Gizmo gizmo;
};

}  // namespace pvw
