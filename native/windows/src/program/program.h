#pragma once

namespace pvw {

// The whole program; answers the process's exit code.
int runProgram();

}  // namespace pvw
