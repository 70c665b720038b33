#include "pv/base/number.h"

#include "support.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

TEST(number, becomesAnIntegerWithinItsRange) {
  EXPECT_EQ(pv::toInt64(-2.9), -2);
  EXPECT_EQ(pv::toInt64(9223372036854775807.0), std::numeric_limits<std::int64_t>::max());
  EXPECT_EQ(pv::toInt64(-infinity), std::numeric_limits<std::int64_t>::min());
  EXPECT_EQ(pv::toInt64(std::nan("")), 0);
  EXPECT_EQ(pv::toInt32(2147483646.9), 2147483646);
  EXPECT_EQ(pv::toInt32(3e9), std::numeric_limits<std::int32_t>::max());
  EXPECT_EQ(pv::toInt32(-3e9), std::numeric_limits<std::int32_t>::min());
}

TEST(number, fitsWithoutOverflow) {
  constexpr std::uint64_t most = std::numeric_limits<std::uint64_t>::max();
  EXPECT_TRUE(pv::fits(100, 20, 20, 4));
  EXPECT_FALSE(pv::fits(100, 21, 20, 4));
  EXPECT_FALSE(pv::fits(100, 101, 0, 4));
  EXPECT_FALSE(pv::fits(100, 4, most / 4 + 1, 4));
  EXPECT_FALSE(pv::fits(100, most, 1, 1));
}

TEST(number, isReadFromText) {
  const struct {
    std::string name;
    std::optional<double> whole;
    std::size_t used;  // by the number that the text begins with
  } rows[] = {
      {"0.75", 0.75, 4},        {"+5", 5.0, 2},     {"-.5e1", -5.0, 5}, {"1e999", infinity, 5},
      {"-1e999", -infinity, 6}, {"1e-999", 0.0, 6}, {"12 km", {}, 2},   {"1e", {}, 1},
      {"1,5", {}, 1},           {" 5", {}, 0},      {"", {}, 0},        {"+", {}, 0},
      {"+-5", {}, 0},           {"-", {}, 0},       {".", {}, 0},       {"inf", {}, 0},
      {"-nan", {}, 0},          {"0x10", {}, 1},
  };
  support::forEachRow(rows, [](const auto& row) {
    std::size_t used = 99;
    const double value = pv::parseNumberPrefix(row.name, used);
    EXPECT_EQ(used, row.used);
    EXPECT_EQ(pv::parseNumber(row.name), row.whole);
    EXPECT_EQ(value, row.whole.value_or(value));
  });
}

}  // namespace
