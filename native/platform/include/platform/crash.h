#pragma once
#include <string>

// What is left behind when the program dies of a fault: a small JSON record, and a dump beside it with
// registers, stack and modules. Nothing here keeps the program alive: it still ends by its signal.
namespace platform {

// Once, early, on the main thread. Makes the folder; crashes go to FOLDER/crash-YYYYMMDD-HHMMSS-PROCESS.json.
void installCrashHandler(const std::string& folder, const std::string& version, const std::string& session);
void setCrashSession(const std::string& session);  // stands in the records from now on

// Gives the calling thread what the handler needs to tell of a stack that overflowed. Other faults are
// recorded on every thread.
void prepareThreadForCrash();

[[noreturn]] void crashOnPurpose();  // writes to address 0

}  // namespace platform
