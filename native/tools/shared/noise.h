#pragma once
#include <cstdint>

// Chance and noise for everything that is generated: the same numbers on every machine.
namespace tools {

// A stream of random numbers that a seed fixes.
class Random {
 public:
  explicit Random(std::uint64_t seed) : state_(seed * 0x9e3779b97f4a7c15ull + 0x632be59bd9b4e019ull) {}

  std::uint32_t next();
  float unit();  // from 0 up to, but not including, 1
  float between(float low, float high) { return low + (high - low) * unit(); }
  int below(int count) { return static_cast<int>(unit() * static_cast<float>(count)); }
  bool chance(float share) { return unit() < share; }

 private:
  std::uint64_t state_;
};

// Scrambled bits of a lattice point.
std::uint32_t hashCell(std::int32_t x, std::int32_t z, std::uint32_t seed);
float hashUnit(std::int32_t x, std::int32_t z, std::uint32_t seed);  // the same as a number from 0 to 1

// Smooth noise from 0 to 1 with one value a whole number. With a period above 0 it repeats after so many
// cells.
float valueNoise(double x, double z, std::uint32_t seed, int period = 0);

// Octaves of valueNoise, each half as high; from 0 to 1. With a period each is exactly twice as fine, so that
// the sum repeats too; without one 2.03 times, which hides the lattice.
float fbm(double x, double z, int octaves, std::uint32_t seed, int period = 0);

// The same of (1 − |2n − 1|)²: sharp crests between round valleys.
float ridges(double x, double z, int octaves, std::uint32_t seed, int period = 0);

}  // namespace tools
