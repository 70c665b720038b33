#pragma once
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

namespace pv {

// Finds what lies near a place on the plan, by square cells. Entries are the caller's own numbers.
class PlanGrid {
 public:
  explicit PlanGrid(double cell) : cell_(cell) {}

  void add(double x, double y, std::uint32_t entry) { cells_[keyOf(column(x), column(y))].push_back(entry); }

  // Everything within reach of the place, and some more, in an order that is always the same.
  template <typename Use>
  void forEachNear(double x, double y, double reach, Use use) const {
    for (std::int32_t i = column(x - reach); i <= column(x + reach); ++i) {
      for (std::int32_t j = column(y - reach); j <= column(y + reach); ++j) {
        const auto found = cells_.find(keyOf(i, j));
        if (found == cells_.end()) continue;
        for (const std::uint32_t entry : found->second) use(entry);
      }
    }
  }

 private:
  std::int32_t column(double place) const { return static_cast<std::int32_t>(std::floor(place / cell_)); }
  static std::uint64_t keyOf(std::int32_t x, std::int32_t y) {
    return std::uint64_t{static_cast<std::uint32_t>(x)} << 32 | static_cast<std::uint32_t>(y);
  }

  double cell_;
  std::unordered_map<std::uint64_t, std::vector<std::uint32_t>> cells_;
};

}  // namespace pv
