#include "pv/base/random.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

TEST(random, theGeneratorsNumbers) {
  pv::RngState zero = 0, one = 1;
  for (const std::uint32_t expected : {0x4434B462u, 0x00159C37u, 0x39285B08u})
    EXPECT_EQ(pv::next32(zero), expected);
  for (const std::uint32_t expected : {0xA087EAF3u, 0x00B349C9u, 0x8706C4EBu})
    EXPECT_EQ(pv::next32(one), expected);
}

TEST(random, hashes) {
  EXPECT_EQ(pv::fnv1a32(""), 0x811C9DC5u);
  EXPECT_EQ(pv::fnv1a32("commentary"), 0x5F2A161Cu);
  EXPECT_EQ(pv::hashMix(1, 0), 0x514E28B7u);
  EXPECT_EQ(pv::hashMix(0, 1), 0x11FD02EBu);
}

TEST(random, seedsFromNumbers) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  const struct {
    double number;
    std::uint32_t seed;
  } cases[] = {{std::nan(""), 0}, {infinity, 0}, {-infinity, 0},    {-1, 4294967295u},
               {12.9, 12},        {-0.5, 0},     {4294967296.5, 0}, {4294967297.0, 1}};
  for (const auto& [number, seed] : cases) EXPECT_EQ(pv::seedFromNumber(number), seed) << number;
}

}  // namespace
