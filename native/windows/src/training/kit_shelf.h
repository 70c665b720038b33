#pragma once
#include <optional>

#include "pv/apparel/kit_designs.h"

namespace pvw {

// What a kit screen asks for: Action::Kit with one of these as its index.
enum class KitCommand {
  preview,  // text: the design that is being drawn; "": back to the worn one
  keep,     // text: a design, text2: its id. It replaces the one with this id or is added, and is worn
  wear,     // text2: an own design or "preset:…"
  remove,   // text2
  rename    // text2, text: the new name
};

// The rider's kit designs, and the one that is being drawn.
struct KitShelf {
  pv::apparel::KitDesigns designs;
  std::optional<pv::apparel::KitDesign> preview;

  const pv::apparel::KitDesign& shown() const { return preview ? *preview : wornDesign(designs); }
};

}  // namespace pvw
