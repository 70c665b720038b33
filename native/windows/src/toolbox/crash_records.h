#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

class ClientLog;

std::string crashesDirectory();

// What one crash of an earlier run left behind.
struct CrashReport {
  std::string path;
  pv::Json document;  // with "unreadable" when the file holds no record
};

// Oldest first: the last ten. Deletes those before them.
std::vector<CrashReport> readCrashReports(const std::string& folder);

// As the session's log tells of it.
pv::Json crashEvent(const CrashReport& report);

// Such a record is not read again; its dump is deleted.
void markCrashReportsSent(const std::vector<CrashReport>& reports);

// Puts every record into the log as an event.
std::vector<CrashReport> logCrashReports(ClientLog& log);

// Whether the crash of the run before was found and reaches the log. Answers the exit code.
int runCrashCheck(ClientLog& log, const std::string& resultPath);

}  // namespace pvw
