#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"
#include "pv/rider/rig.h"

namespace pv {

// An array of exactly three; what is no number in it reads as 0.
std::optional<float3> rigVector(const Json& value);
// The node of a role, or -1.
std::int32_t roleNode(const Json& map, const char* role);

// Fills the map from its document and checks it against the model's nodes. Answers why it was refused, or "".
std::string readRigMap(const RiderModel& model, const Json& document, RigMap& map);

}  // namespace pv
