#include "platform/system.h"

#include <array>
#include <cstdlib>

#include "support.h"

namespace {

TEST(system, localeDecidesLanguageAndMeasures) {
  const struct {
    const char* lang;
    const char* measurement;
    const char* name;
    bool us;
  } rows[] = {
      {"en_US.UTF-8", "", "en-US", true}, {"en_GB.UTF-8", "", "en-GB", false},
      {"de_DE@euro", "", "de-DE", false}, {"en_US", "de_DE", "en-US", false},
      {"C.UTF-8", "", "en-US", false},    {"", "", "en-US", false},
  };
  for (const char* name : {"LC_ALL", "LC_MESSAGES"}) unsetenv(name);
  for (const auto& row : rows) {
    SCOPED_TRACE(row.lang);
    setenv("LANG", row.lang, 1);
    setenv("LC_MEASUREMENT", row.measurement, 1);
    EXPECT_EQ(platform::localeName(), row.name);
    EXPECT_EQ(platform::usesUsMeasures(), row.us);
  }
  unsetenv("LANG");
  unsetenv("LC_MEASUREMENT");
}

TEST(system, memoryIsWithinTheMachine) {
  EXPECT_GT(platform::availablePhysicalMemoryMB(), 0);
  EXPECT_LE(platform::availablePhysicalMemoryMB(), platform::totalPhysicalMemoryMB());
}

TEST(system, randomBytesFillEveryByte) {
  std::array<unsigned char, 1000> seen{};  // longer than one answer of the kernel has to be
  for (int round = 0; round < 8; ++round) {
    std::array<unsigned char, 1000> bytes{};
    platform::randomBytes(bytes.data(), bytes.size());
    for (std::size_t i = 0; i < bytes.size(); ++i) seen[i] |= bytes[i];
  }
  for (const unsigned char byte : seen) EXPECT_NE(byte, 0);
}

}  // namespace
