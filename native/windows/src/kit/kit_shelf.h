#pragma once
#include <optional>
#include <string>

#include "pv/apparel/kit_designs.h"

namespace pvw {

class Rider;
struct UiAction;

// What a kit screen asks for: Action::Kit with one of these as its index.
enum class KitCommand {
  preview,  // text: the design that is being drawn; "": back to the worn one
  keep,     // text: a design, text2: its id. It replaces the one with this id or is added, and is worn
  wear,     // text2: an own design or "preset:…"
  remove,   // text2
  rename    // text2, text: the new name
};

// The rider's kit designs (kit-designs.json), and the one that is being drawn: what he wears. Main thread.
class KitShelf {
 public:
  explicit KitShelf(Rider& rider) : rider_(rider) {}

  void open(const std::string& folder);  // makes a first design when there is none; "" keeps nothing
  void forgetRider();                    // somebody else has signed in, or nobody is any more
  void handle(const UiAction& action);   // Action::Kit
  const pv::apparel::KitDesign& shown() const { return preview ? *preview : wornDesign(designs); }

  pv::apparel::KitDesigns designs;
  std::optional<pv::apparel::KitDesign> preview;

 private:
  bool readOwn();
  void save();

  Rider& rider_;
  std::string folder_;
  std::string whose_, path_;  // each rider of this PC has his own
};

}  // namespace pvw
