#pragma once
#include <cmath>
#include <cstddef>
#include <optional>

namespace pv {

// Devices write 0 until they know their height. Real coasts have zeros too, but never beside a cliff. Calls
// drop(i) for each zero that is none. heightAt: what was recorded, in the order of the way.
template <typename HeightAt, typename Drop>
void forEachUnknownHeight(std::size_t count, HeightAt heightAt, Drop drop) {
  constexpr double cliffM = 50;
  const auto endsInCliff = [&](std::size_t beside) {
    return beside < count && std::abs(std::optional<double>(heightAt(beside)).value_or(0)) > cliffM;
  };
  for (std::size_t i = 0; i < count; ++i) {
    std::size_t after = i;
    while (after < count && heightAt(after) == std::optional<double>(0)) ++after;
    const bool unknown = after > i && (endsInCliff(after) || endsInCliff(i - 1));
    for (; i < after; ++i)
      if (unknown) drop(i);
  }
}

}  // namespace pv
