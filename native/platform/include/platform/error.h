#pragma once
#include <cstdint>
#include <string>

// Error codes as the rider sees them in messages. A failed system call is 0x80070000 + errno.
namespace platform {

enum ErrorCode : std::uint32_t {
  errorNone = 0,
  errorNullPointer = 0x80004003,
  errorUnspecified = 0x80004005,
  errorOutOfMemory = 0x8007000E,
  errorInvalidArgument = 0x80070057,
  errorDeviceRemoved = 0x887A0005,
  errorDeviceReset = 0x887A0007,
  errorStillDrawing = 0x887A000A,
};

std::uint32_t systemError(int number);  // the code of an errno value
std::uint32_t lastSystemError();        // of the last failed system call on this thread

std::string errorText(std::uint32_t code);  // "0x80070002 (No such file or directory)"

}  // namespace platform
