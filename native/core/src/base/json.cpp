/*
 * Implements a JSON value that keeps booleans and numbers in the handle itself, while strings,
 * arrays and objects live in counted nodes that copies share. Nothing is copied on write, so push
 * and set show in every handle of the same node. Reading does not throw over a wrong shape: a
 * missing key, an index past the end or a value of another type gives a null Json, an empty list
 * or nullopt.
 */
#include "pv/base/json.h"

#include <cmath>

#include "json_node.h"
#include "pv/base/number.h"

namespace pv {

// A small object is searched from the front. From 24 members on the index must exist, which holds
// only while members are added through set.
Json::ObjectNode::Member* Json::ObjectNode::find(std::string_view key) {
  if (members.size() < indexedFrom) {
    for (Member& member : members) {
      if (member.first == key) return &member;
    }
    return nullptr;
  }
  const auto found = index_->find(key);
  return found == index_->end() ? nullptr : &members[found->second];
}

void Json::ObjectNode::set(std::string key, Json value) {
  if (Member* member = find(key)) {
    member->second = std::move(value);
    return;
  }
  members.emplace_back(std::move(key), std::move(value));
  if (members.size() < indexedFrom) return;
  if (!index_) index_ = std::make_unique<Index>();
  // The 24th member finds the index empty, so the loop enters all 24; later calls enter just the
  // newest. Keys are unique, so index and members stay equally long.
  for (std::size_t i = index_->size(); i < members.size(); ++i) index_->emplace(members[i].first, i);
}

void Json::retainNode() const {
  // Relaxed is enough: the handle being copied keeps the count above zero meanwhile.
  value_.node->handles.fetch_add(1, std::memory_order_relaxed);
}

void Json::releaseNode() {
  // The only handle needs no locked instruction.
  auto& handles = value_.node->handles;
  // Acquire makes what other threads did through their handles visible before the deletion.
  if (handles.load(std::memory_order_acquire) != 1 && handles.fetch_sub(1, std::memory_order_acq_rel) != 1)
    return;
  // Node has no virtual destructor, so the type must choose the class to delete.
  if (type_ == String) delete static_cast<StringNode*>(value_.node);
  if (type_ == Array) delete static_cast<ArrayNode*>(value_.node);
  if (type_ == Object) delete static_cast<ObjectNode*>(value_.node);
}

Json::Json(std::string value) : Json(String, new StringNode(std::move(value))) {}
Json Json::array() {
  return Json(Array, new ArrayNode);
}
Json Json::object() {
  return Json(Object, new ObjectNode);
}

Json Json::get(std::string_view key) const {
  if (type_ != Object) return {};
  const auto* member = static_cast<ObjectNode*>(value_.node)->find(key);
  return member ? member->second : Json();
}

Json Json::at(std::size_t index) const {
  return index < size() ? items()[index] : Json();
}

// An object counts as 0 here, since items() is empty for all but arrays.
std::size_t Json::size() const {
  return items().size();
}

std::vector<std::string> Json::keys() const {
  std::vector<std::string> names;
  names.reserve(members().size());
  for (const auto& member : members()) names.push_back(member.first);
  return names;
}

const std::vector<Json>& Json::items() const {
  static const std::vector<Json> none;
  return type_ == Array ? static_cast<const ArrayNode*>(value_.node)->items : none;
}

const std::vector<std::pair<std::string, Json>>& Json::members() const {
  static const std::vector<std::pair<std::string, Json>> none;
  return type_ == Object ? static_cast<const ObjectNode*>(value_.node)->members : none;
}

std::optional<bool> Json::asBool() const {
  if (type_ == Bool) return value_.boolean;
  if (type_ == Number && (value_.number == 0 || value_.number == 1)) return value_.number == 1;
  return std::nullopt;
}

std::optional<double> Json::asNumber() const {
  if (type_ == Number) return value_.number;
  if (type_ == Bool) return value_.boolean ? 1 : 0;
  return std::nullopt;
}

std::optional<std::int64_t> Json::asInt() const {
  const auto number = asNumber();
  if (!number) return std::nullopt;
  return toInt64(*number);
}

std::optional<std::string> Json::asString() const {
  if (type_ != String) return std::nullopt;
  return static_cast<const StringNode*>(value_.node)->text;
}

float Json::numberOr(float fallback) const {
  const auto number = asNumber();
  return number ? static_cast<float>(*number) : fallback;
}

Json& Json::push(Json value) {
  if (type_ != Array) *this = array();
  static_cast<ArrayNode*>(value_.node)->items.push_back(std::move(value));
  return *this;
}

// A value of another type is dropped for a new object; other handles of the old node keep it.
Json& Json::set(std::string_view key, Json value) {
  if (type_ != Object) *this = object();
  static_cast<ObjectNode*>(value_.node)->set(std::string(key), std::move(value));
  return *this;
}

std::string jsonStringOr(const Json& value, std::string_view fallback) {
  return value.asString().value_or(std::string(fallback));
}

float3 jsonColor(const Json& value, float3 fallback) {
  // Three or more items are taken as linear already, a single number as packed 0xRRGGBB.
  if (value.size() >= 3) {
    for (const Json& item : value.items()) {
      if (!item.asNumber()) return fallback;
    }
    return {value.at(0).numberOr(0), value.at(1).numberOr(0), value.at(2).numberOr(0)};
  }
  const auto number = value.asInt();
  if (!number) return fallback;
  // Each byte goes from sRGB to linear: 0xFF8000 gives 1, about 0.216 and 0.
  const auto linear = [&](int shift) {
    const float s = static_cast<float>(*number >> shift & 255) / 255.0f;
    return s <= 0.04045f ? s / 12.92f : std::pow((s + 0.055f) / 1.055f, 2.4f);
  };
  return {linear(16), linear(8), linear(0)};
}

}  // namespace pv
