#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace pv::rideimport {

using CsvRows = std::vector<std::vector<std::string>>;

// Cells between commas; a quoted one may hold commas and line ends. Empty lines give no row.
CsvRows parseCsv(std::string_view text);

}  // namespace pv::rideimport
