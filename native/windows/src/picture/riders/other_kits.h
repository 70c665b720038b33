#pragma once
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "picture/drawn_ride.h"
#include "picture/riders/wardrobe.h"
#include "pv/mp/rider.h"

namespace pvw {

// What the coach and the riders of a race wear. Those of a room come as the model is. Belongs to a renderer.
class OtherKits {
 public:
  // In the order of the riders; null for who wears no kit, or none yet.
  const std::vector<KitPtr>& dress(const std::vector<pv::mp::Rider>& riders, const DrawnCompany& company,
                                   Wardrobe& wardrobe);
  // Before the first picture of a race: all of its field at once, or many would change clothes on the road.
  void dressField(const DrawnCompany& company, Wardrobe& wardrobe);
  void begin() { known_.clear(); }  // the model has changed

 private:
  struct Known {
    std::optional<KitOrder> order;  // none: no kit
    KitPtr kit;
  };
  Known& knownOf(const pv::mp::Rider& rider, const DrawnCompany& company);

  std::map<std::pair<pv::mp::Rider::Kind, std::int32_t>, Known> known_;
  std::uint32_t raceNumber_ = 0;
  std::vector<KitPtr> worn_;
};

}  // namespace pvw
