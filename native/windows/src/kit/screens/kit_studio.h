#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "kit/rider_picture.h"
#include "kit/screens/colour_picker.h"
#include "pv/apparel/garment_manifest.h"
#include "pv/apparel/kit_designs.h"
#include "ui/kit/lists.h"

// The kit studio: the rider's picture at the left, and at the right one of five panels, each in a file of its
// own. It edits a copy of the worn design; every change is tried on at once and kept a moment later.
namespace pvw {

struct KitShelf;

enum class KitTab { Designs, Colours, Pattern, Lettering, Rider };

struct KitUi {
  KitTab tab = KitTab::Designs;
  int riderSection = 0;    // hair, face, skin
  int patternSection = 0;  // shape, colours, where
  int patternColour = 0;
  int line = 0;  // of the lettering
  std::string garment = "jersey", region = "jersey.body";

  std::optional<pv::apparel::GarmentManifest> garments;  // of the model that is shown

  bool open = false;  // since the last frame
  RiderCamera camera, cameraFrom, cameraTo;
  double cameraStart = 0;  // on the clock of platform/clock.h, as editedAt

  pv::apparel::KitDesign design;
  std::string designId;  // "new:…" for one that was made here and is not kept yet
  bool read = false;     // the design is the one that the rider wears, or comes from it
  bool dirty = false;    // it has changes that are not kept yet
  double editedAt = 0;
  RequestNumber asked = 0;  // until it is answered the application still shows the old design

  ColourPicker picker;
  bool looksPending = false;  // a look was changed and is not written yet
  bool skinDrag = false;
  std::string renameId, renameText;
  std::string removeId;     // the rider is asked about this one
  bool typeAtOnce = false;  // the next text field that is drawn gets the keyboard
  ScrollState designsScroll;
  std::string words;  // of the lettering, as typed
  int wordsOfMark = -1;
};

// What a panel works with, for one frame.
struct KitPanel {
  Ui& ui;
  Ui::Impl& impl;
  KitUi& kit;
  const pv::apparel::GarmentManifest& garments;
  UiRect area;
};
void drawDesignsPanel(KitPanel& panel, const pv::apparel::KitDesigns& store);
void drawRemoveDesign(Ui& ui, Ui::Impl& impl,
                      const pv::apparel::KitDesigns& store);  // in place of the studio
void drawColoursPanel(KitPanel& panel);
void drawPatternPanel(KitPanel& panel);
void drawLetteringPanel(KitPanel& panel);
void drawLooksPanel(KitPanel& panel, const std::array<std::int32_t, 10>& look);

// Takes the measures of the garments, which lie beside the rider's model. Without them each has one colour.
void measureGarments(Ui& ui, const std::string& modelFolder);

// --- what every panel does ---

// The changed design is tried on. One that ships with the program becomes the rider's own with its first
// change; a design that is no other changes nothing.
void applyKitEdit(KitPanel& panel, pv::apparel::KitDesign changed);
void keepKitDesign(Ui& ui, KitUi& kit);  // what has changed
void keepAsNewDesign(KitPanel& panel, pv::apparel::KitDesign design);
void wearKitDesign(KitPanel& panel, const pv::apparel::KitDesigns& store, const std::string& id);
void postLook(KitPanel& panel, int entry, std::int32_t value);

void moveCamera(KitUi& kit, const RiderCamera& to);
inline constexpr RiderCamera fromFront{3.14159f, 0.1f, 3.5f, 1.08f}, fromSide{1.5708f, 0.1f, 3.7f, 1.08f},
    fromBehind{0, 0.1f, 3.5f, 1.08f};
void lookAtRiderSection(KitUi& kit);

// The colours of all garments.
std::span<const std::int32_t> kitPalette();

}  // namespace pvw
