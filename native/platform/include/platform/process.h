#pragma once
#include <optional>
#include <string>
#include <vector>

namespace platform {

// As UTF-8, without the program's own name.
std::vector<std::string> arguments();
std::string joinedArguments();  // with blanks between them

std::optional<std::string> environment(const std::string& name);  // none when unset or empty
int processId();

// Every line of the standard output appears at once, also in a pipe. Call it before anything is written.
void flushOutputByLine();

// What was freed goes back to the system. For after large work, and not for a thread that draws: it takes some
// milliseconds.
void giveBackFreedMemory();

// Flushes the standard streams and ends the process without destructors.
[[noreturn]] void exitNow(int code);

}  // namespace platform
