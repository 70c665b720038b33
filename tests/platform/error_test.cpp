#include "platform/error.h"

#include <cerrno>

#include "support.h"

namespace {

TEST(error, codesHaveTexts) {
  const struct {
    std::uint32_t code;
    const char* text;
  } rows[] = {
      {platform::errorNone, "0x00000000 (Success)"},
      {platform::systemError(ENOENT), "0x80070002 (No such file or directory)"},
      {platform::errorOutOfMemory, "0x8007000E (Out of memory)"},  // as an errno it would be a bad address
      {platform::errorDeviceRemoved, "0x887A0005 (The graphics device was removed)"},
      {0x8007FFFF, "0x8007FFFF"},
      {0x12345678, "0x12345678"},
  };
  for (const auto& row : rows) EXPECT_EQ(platform::errorText(row.code), row.text);
}

}  // namespace
