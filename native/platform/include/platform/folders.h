#pragma once
#include <string>

// Where files live. UTF-8, without a trailing "/". PELVANTIR_HOME puts every folder below one. Asking creates
// nothing, but for the runtime folder.
namespace platform {

std::string exeDir();      // of the running program
std::string dataRoot();    // what the machine can make again; callers append "PelvantirData/…"
std::string dataFolder();  // what the rider made; ends in "/Pelvantir"
std::string runtimeDir();  // for sockets; only the user may enter
std::string tempDir();

}  // namespace platform
