#pragma once
#include <string>

namespace pvw {

// Saves, edits, follows, keeps and deletes training plans in a folder of its own, and writes what worked as a
// JSON report. Answers the program's exit code: 0 when everything did.
int runProgramsCheck(const std::string& reportPath);

}  // namespace pvw
