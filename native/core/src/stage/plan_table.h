#pragma once
#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pv/base/number.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"

// Plans say where things stand: a row for each plant, rock or stand of trees.
namespace pv {

inline constexpr std::uint16_t noName = 0xFFFF;

// The columns of one plan. Those that it cannot do without are asked for first: rows() is what all of them
// cover, 0 when one is missing. How many rows the package announces is only its word.
class PlanTable {
 public:
  PlanTable(const Pack& pack, std::string name, std::vector<std::string>& notes);

  std::vector<float> floats(std::string_view column);
  // Each code is noName or has a text, and no two texts are equal.
  DictColumn names(std::string_view column);
  std::size_t rows() const { return rows_; }

  // What a plan may go without. A column that does not cover all rows counts as none: these come out empty.
  std::vector<float> optionalFloats(std::string_view column) const;
  std::vector<std::uint8_t> optionalBytes(std::string_view column) const;
  DictColumn optionalNames(std::string_view column) const;
  RasterColumn optionalColours(std::string_view column) const;  // at least 3 values a row

 private:
  void require(std::string_view column, std::size_t size);

  const Pack& pack_;
  std::string name_;
  std::vector<std::string>& notes_;
  std::size_t rows_;
};

float3 colourAt(const RasterColumn& colours, std::size_t row, float3 fallback);

// The stretch of 200 m at a distance along the road.
inline std::int32_t bucketOf(float distance) {
  return toInt32(std::floor(distance / 200));
}

// What is drawn at once. what is the caller's own number for a card or model.
struct GroupKey {
  std::int32_t bucket = 0;
  std::uint32_t what = 0;
  bool operator==(const GroupKey&) const = default;
};
struct InstanceGroup {
  GroupKey key;
  std::vector<CardInstance> instances;
};

// keyOf(row) answers an optional GroupKey, none for a row that is not placed; instanceOf(row) its instance.
template <typename KeyOf, typename InstanceOf>
std::vector<InstanceGroup> groupInstances(std::size_t rows, KeyOf keyOf, InstanceOf instanceOf) {
  constexpr std::uint32_t none = 0xFFFFFFFF;
  std::vector<InstanceGroup> groups;
  std::vector<std::size_t> sizes;
  std::vector<std::uint32_t> groupOfRow(rows, none);
  std::unordered_map<std::uint64_t, std::uint32_t> groupOfKey;
  // Counted first, so that every list is as long as it needs to be and is written once.
  for (std::size_t row = 0; row < rows; ++row) {
    const std::optional<GroupKey> key = keyOf(row);
    if (!key) continue;
    const std::uint64_t packed = std::uint64_t{static_cast<std::uint32_t>(key->bucket)} << 32 | key->what;
    const auto [at, isNew] = groupOfKey.try_emplace(packed, static_cast<std::uint32_t>(groups.size()));
    if (isNew) groups.push_back({*key, {}}), sizes.push_back(0);
    groupOfRow[row] = at->second;
    ++sizes[at->second];
  }
  for (std::size_t i = 0; i < groups.size(); ++i) groups[i].instances.reserve(sizes[i]);
  for (std::size_t row = 0; row < rows; ++row) {
    if (groupOfRow[row] != none) groups[groupOfRow[row]].instances.push_back(instanceOf(row));
  }
  return groups;
}

}  // namespace pv
