#pragma once
#include <span>
#include <string>

#include "pv/rideimport/import.h"

namespace pv::rideimport {

// Every ride in an archive: the export of an account, or any collection of ride files and archives. name is
// what the rider knows it by. depth counts the archives around it. Faults end in the summary.
void importExportArchive(ImportRun& run, const std::string& path, const std::string& name, int depth);

// The table that lists an export's activities.
struct ActivityTable {
  std::map<std::string, ActivityRow> rows;  // by file name in lower case
  std::int32_t withoutFile = 0;             // entered by hand
};
ActivityTable readActivityTable(std::span<const unsigned char> bytes);

}  // namespace pv::rideimport
