#pragma once
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

// Seeded random numbers: the same seed gives the same numbers on every machine. The order of draws is part of
// what a race is, so a draw is only made where its result counts.
namespace pv {

// The whole generator. A copy repeats the same numbers; each user keeps its own.
using RngState = std::uint32_t;

inline std::uint32_t next32(RngState& state) {
  state += 0x6D2B79F5u;
  std::uint32_t t = state;
  t = (t ^ (t >> 15)) * (t | 1u);
  t ^= t + (t ^ (t >> 7)) * (t | 61u);
  return t ^ (t >> 14);
}

// From 0 to below 1.
inline double nextUnit(RngState& state) {
  return next32(state) * 2.3283064365386963e-10;
}

// Only b is multiplied: hashMix(a, b) is not hashMix(b, a).
constexpr std::uint32_t hashMix(std::uint32_t a, std::uint32_t b) {
  std::uint32_t h = a ^ (b * 0x9E3779B1u);
  h = (h ^ (h >> 16)) * 0x85EBCA6Bu;
  h = (h ^ (h >> 13)) * 0xC2B2AE35u;
  return h ^ (h >> 16);
}

constexpr std::uint32_t fnv1a32(std::string_view text) {
  std::uint32_t h = 0x811C9DC5u;
  for (const char c : text) h = (h ^ static_cast<unsigned char>(c)) * 16777619u;
  return h;
}

constexpr std::uint64_t fnv1a64(std::string_view text) {
  std::uint64_t h = 0xCBF29CE484222325u;
  for (const char c : text) h = (h ^ static_cast<unsigned char>(c)) * 0x100000001B3u;
  return h;
}

// A number of a document as a seed: without its fraction, modulo 2^32. 0 when it is not finite.
inline std::uint32_t seedFromNumber(double x) {
  constexpr double range = 4294967296.0;
  if (!std::isfinite(x)) return 0;
  return static_cast<std::uint32_t>(std::fmod(std::fmod(std::trunc(x), range) + range, range));
}

// A stream of its own for everybody who shares a seed and has a name.
constexpr std::uint32_t subSeed(std::uint32_t seed, std::string_view name) {
  return hashMix(seed, fnv1a32(name));
}

template <typename T>
void shuffle(std::vector<T>& list, RngState& state) {
  for (std::size_t i = list.size(); i-- > 1;) {
    const auto j = static_cast<std::size_t>(nextUnit(state) * static_cast<double>(i + 1));
    if (j != i) std::swap(list[i], list[j]);
  }
}

}  // namespace pv
