/*
 * Keeps the rider's kit designs in a file of their own and carries out the commands of the kit
 * screens. A preview is held beside the designs and is never written; the other commands change
 * the store and then save it. Saving also copies the worn design's colours to the start of the
 * rider's look, so the two agree. Loading falls back to a set made from those colours when no
 * designs can be read.
 */
#include <algorithm>
#include <span>
#include <utility>

#include "app/rider_file.h"
#include "platform/system.h"
#include "pv/apparel/garment_manifest.h"
#include "rider/rider.h"
#include "training/hub_state.h"
#include "training/kit_shelf.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;
using pv::apparel::KitDesigns;
using pv::apparel::StoredDesign;

constexpr std::size_t kitColours = 5;  // of the look, which repeats those of the worn design

std::string fileOf(const HubState& state) {
  return pv::joinPath(state.folder, "kit-designs.json");
}

// Made by a kit screen, so that it can go on with the design before it was kept.
bool isNewId(const KitDesigns& store, const std::string& id) {
  // All three must hold: eight characters, no colon, and not yet in the store. Any other unknown
  // id is replaced by one that addDesign makes.
  return id.size() == 8 && id.find(':') == std::string::npos && !findDesign(store, id);
}

void keepDesign(KitDesigns& store, KitDesign design, const std::string& id) {
  bool known = false;
  for (StoredDesign& stored : store.designs) {
    if (stored.id != id) continue;
    // Copied and not moved, because the loop goes on and a second match would get an empty design.
    stored.design = design;
    known = true;
  }
  if (known) {
    store.worn = id;
    return;
  }
  // Only a design that is added gets a name of its own here; one that was replaced above keeps the
  // name it came with.
  design.name = uniqueDesignName(store, design.name.empty() ? "My kit" : design.name);
  if (isNewId(store, id)) {
    store.designs.push_back({id, std::move(design)});
    store.worn = id;
  } else {
    // addDesign returns the id it gave, and the new design is worn at once.
    store.worn = addDesign(store, std::move(design), platform::randomBytes);
  }
}

void renameDesign(KitDesigns& store, const std::string& id, const std::string& text) {
  const std::string name = pv::apparel::cleanMarkText(text);
  if (name.empty()) return;
  for (StoredDesign& stored : store.designs) {
    // A design that already has this name is passed over, or its own name would count as taken and
    // it would be given another.
    if (stored.id == id && stored.design.name != name) stored.design.name = uniqueDesignName(store, name);
  }
}

}  // namespace

void TrainingHub::loadKitDesigns() {
  const std::string path = fileOf(*state_);
  const RiderFile file = readRiderText(path);
  if (file.state == RiderFile::State::read) {
    if (std::optional<KitDesigns> read = pv::apparel::readKitDesigns(file.text)) {
      kits->designs = std::move(*read);
      return;
    }
    // Moved away first, because the save below writes to the same path and would replace it.
    pv::moveAside(path);
  }
  // Before there were designs the look alone had the kit's colours.
  kits->designs =
      pv::apparel::myKitDesigns(std::span(settings.look).first(kitColours), platform::randomBytes);
  saveKitDesigns();
}

void TrainingHub::saveKitDesigns() {
  // In sample mode changes stay in memory.
  if (sampleMode) return;
  writeRiderFileAt(fileOf(*state_), writeKitDesigns(kits->designs));
  const std::vector<std::int32_t> colours = pv::apparel::legacyColours(wornDesign(kits->designs));
  // Nothing is written to the settings when the colours agree already. There must not be more
  // colours than entries in the look, since both this test and the copy run over the colours.
  if (std::equal(colours.begin(), colours.end(), settings.look.begin())) return;
  rider_.change(
      [&](RiderSettings& changed) { std::copy(colours.begin(), colours.end(), changed.look.begin()); });
}

void TrainingHub::kitCommand(const UiAction& action) {
  KitDesigns& store = kits->designs;
  switch (static_cast<KitCommand>(action.index)) {
    case KitCommand::preview:
      // Empty text ends the preview; text that cannot be parsed leaves the present one standing.
      if (action.text.empty()) {
        kits->preview.reset();
      } else if (auto design = pv::apparel::parseKitDesign(action.text)) {
        kits->preview = std::move(design);
      }
      return;
    case KitCommand::keep: {
      std::optional<KitDesign> design = pv::apparel::parseKitDesign(action.text);
      // Returns before the reset, so a design that cannot be parsed changes neither store nor
      // preview.
      if (!design) return;
      keepDesign(store, std::move(*design), action.text2);
      kits->preview.reset();
      break;
    }
    case KitCommand::wear:
      // An unknown id leaves the worn design as it is, but the preview ends all the same.
      if (findDesign(store, action.text2)) store.worn = action.text2;
      kits->preview.reset();
      break;
    case KitCommand::remove:
      removeDesign(store, action.text2);
      break;
    case KitCommand::rename:
      renameDesign(store, action.text2, action.text);
      break;
    default:
      return;
  }
  saveKitDesigns();
}

}  // namespace pvw
