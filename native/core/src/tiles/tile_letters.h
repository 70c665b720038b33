#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace pv::tile {

// The first 18 characters of a name, with "-" for each run of what is no letter or digit.
std::string tileSlug(std::string_view name);
// Four letters and digits that nobody mixes up. The same seed gives the same ones on every machine, and in
// every program that names tiles.
std::string tileLetters(std::uint64_t seed);

}  // namespace pv::tile
