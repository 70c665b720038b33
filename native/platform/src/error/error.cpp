#include "platform/error.h"

#include <cerrno>
#include <cstring>
#include <string_view>

#include "http/http_code.h"
#include "pv/base/text.h"

namespace platform {
namespace {

struct Row {
  std::uint32_t code;
  std::string_view text;
};

// Looked at first: some of these numbers would also name a system error.
constexpr Row fixedCodes[] = {
    {errorNone, "Success"},
    {errorNullPointer, "Null pointer"},
    {errorUnspecified, "Unspecified failure"},
    {errorOutOfMemory, "Out of memory"},
    {errorInvalidArgument, "Invalid argument"},
    {errorDeviceRemoved, "The graphics device was removed"},
    {errorDeviceReset, "The graphics device was reset"},
    {errorStillDrawing, "The graphics device is still drawing"},
};

constexpr std::uint32_t systemRange = 0x80070000;

std::string_view wording(std::uint32_t code) {
  for (const Row& row : fixedCodes)
    if (row.code == code) return row.text;
  if ((code & 0xFFFF0000) == httpErrors) return httpErrorWording(code);
  if ((code & 0xFFFF0000) != systemRange) return "";
  const char* text = strerrordesc_np(static_cast<int>(code & 0xFFFF));
  return text ? text : "";
}

}  // namespace

std::uint32_t systemError(int number) {
  return number == 0 ? errorNone : systemRange + (static_cast<std::uint32_t>(number) & 0xFFFF);
}

std::uint32_t lastSystemError() {
  return systemError(errno);
}

std::string errorText(std::uint32_t code) {
  std::string text = pv::formatString("0x%08X", code);
  if (const std::string_view words = wording(code); !words.empty())
    text.append(" (").append(words).append(")");
  return text;
}

}  // namespace platform
