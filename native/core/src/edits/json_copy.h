#pragma once
#include "pv/base/json.h"

namespace pv::edits {

// Handles of a document share their content; a copy changes alone.
inline Json deepCopy(const Json& value) {
  if (value.type() == Json::Array) {
    Json copy = Json::array();
    for (const Json& item : value.items()) copy.push(deepCopy(item));
    return copy;
  }
  if (value.type() == Json::Object) {
    Json copy = Json::object();
    for (const auto& [name, member] : value.members()) copy.set(name, deepCopy(member));
    return copy;
  }
  return value;
}

}  // namespace pv::edits
