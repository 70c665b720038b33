#include "pv/base/format.h"

#include <cmath>

#include "support.h"

namespace {

using namespace pv;

TEST(format, readsTheSameEverywhere) {
  const struct {
    const char* name;
    std::string text;
  } rows[] = {
      {"0:59", clockText(59.9)},
      {"1:00", clockTextRounded(59.9)},
      {"59:59", clockText(3599.99)},
      {"1:00:00", clockText(3600)},
      {"12:03:09", clockText(43389)},
      {"0:00", clockText(-5)},
      {"0:00", clockText(NAN)},
      {"12.3 km", distanceText(12345, false, 1)},
      {"1.00 mi", distanceText(1609.344, true, 2)},
      {"0 km", distanceText(INFINITY, false, 0)},
      {"1,234 m", heightText(1234.4, false)},
      {"-5 m", heightText(-5, false)},
      {"-12,345,678 m", heightText(-12345678, false)},
      {"3,281 ft", heightText(1000, true)},
      {"0 m", heightText(1e12, false)},
      {"3281 ft", heightTextPlain(1000, true)},
      {"0.0", signedText(0.04, Decimals::One)},
      {"−1.3", signedText(-1.26, Decimals::One)},
      {"+2", signedText(2, Decimals::None)},
      {"0", signedText(-0.3, Decimals::None)},
      {"999", groupThousands(999)},
      {"250 W", formatNumber("%.0f W", 250.4)},
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(row.text, row.name); });
}

}  // namespace
