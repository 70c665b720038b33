#pragma once
#include <vector>

#include "pv/apparel/kit_design.h"

namespace pv::apparel {

// What clubs wear whose riders one meets on the road: cloth alone, helmet and bicycle are each rider's own.
const std::vector<KitDesign>& clubKits();

// The design of the club with this jersey colour; null: no club has it.
const KitDesign* clubKitOf(std::int32_t jersey);

}  // namespace pv::apparel
