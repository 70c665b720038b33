#include "kit/kit_shelf.h"

#include <algorithm>
#include <span>
#include <utility>

#include "platform/system.h"
#include "pv/apparel/garment_manifest.h"
#include "pv/base/text.h"
#include "rider/rider.h"
#include "toolbox/rider_file.h"
#include "ui/ui.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;
using pv::apparel::KitDesigns;
using pv::apparel::StoredDesign;

constexpr std::size_t kitColours = 5;  // of the look, which repeats those of the worn design

// Made by a kit screen, so that it can go on with the design before it was kept.
bool isNewId(const KitDesigns& store, const std::string& id) {
  return id.size() == 8 && id.find(':') == std::string::npos && !findDesign(store, id);
}

void keepDesign(KitDesigns& store, KitDesign design, const std::string& id) {
  bool known = false;
  for (StoredDesign& stored : store.designs) {
    if (stored.id != id) continue;
    design.name = stored.design.name;  // the studio may not have heard yet that it is another one
    stored.design = design;
    known = true;
  }
  if (known) {
    store.worn = id;
    return;
  }
  design.name = uniqueDesignName(store, design.name.empty() ? "My kit" : design.name);
  if (isNewId(store, id)) {
    store.designs.push_back({id, std::move(design)});
    store.worn = id;
  } else {
    store.worn = addDesign(store, std::move(design), platform::randomBytes);
  }
}

void renameDesign(KitDesigns& store, const std::string& id, const std::string& text) {
  const std::string name = pv::trimText(pv::apparel::cleanMarkText(text));
  if (name.empty()) return;
  for (StoredDesign& stored : store.designs) {
    if (stored.id == id && stored.design.name != name) stored.design.name = uniqueDesignName(store, name);
  }
}

}  // namespace

bool KitShelf::readOwn() {
  if (folder_.empty()) return false;
  whose_ = rider_.lastId();
  path_ = pv::joinPath(folder_, ownRiderFile("kit-designs.json", whose_));
  std::optional<KitDesigns> kept = readRiderFileAs(path_, pv::apparel::readKitDesigns);
  if (kept) designs = std::move(*kept);
  return kept.has_value();
}

void KitShelf::open(const std::string& folder) {
  folder_ = folder;
  if (readOwn()) return;
  // Before there were designs the look alone had the kit's colours.
  designs =
      pv::apparel::myKitDesigns(std::span(rider_.settings().look).first(kitColours), platform::randomBytes);
  save();
}

void KitShelf::forgetRider() {
  if (rider_.lastId().empty() || rider_.lastId() == whose_) return;
  preview.reset();
  // Who has none yet begins with a copy: earlier versions kept those of all riders together.
  readOwn();
  save();
}

void KitShelf::save() {
  if (folder_.empty()) return;
  keepRiderFileAt(path_, writeKitDesigns(designs));
  const std::vector<std::int32_t> colours = pv::apparel::legacyColours(wornDesign(designs));
  if (std::equal(colours.begin(), colours.end(), rider_.settings().look.begin())) return;
  rider_.change(
      [&](RiderSettings& changed) { std::copy(colours.begin(), colours.end(), changed.look.begin()); });
}

void KitShelf::handle(const UiAction& action) {
  switch (static_cast<KitCommand>(action.index)) {
    case KitCommand::preview:
      if (action.text.empty()) {
        preview.reset();
      } else if (auto design = pv::apparel::parseKitDesign(action.text)) {
        preview = std::move(design);
      }
      return;
    case KitCommand::keep: {
      std::optional<KitDesign> design = pv::apparel::parseKitDesign(action.text);
      if (!design) return;
      keepDesign(designs, std::move(*design), action.text2);
      preview.reset();
      break;
    }
    case KitCommand::wear:
      if (findDesign(designs, action.text2)) designs.worn = action.text2;
      preview.reset();
      break;
    case KitCommand::remove:
      if (action.text2 == designs.worn) preview.reset();
      removeDesign(designs, action.text2);
      break;
    case KitCommand::rename:
      renameDesign(designs, action.text2, action.text);
      break;
    default:
      return;
  }
  save();
}

}  // namespace pvw
