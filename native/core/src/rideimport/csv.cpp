#include "csv.h"

#include <utility>

namespace pv::rideimport {

CsvRows parseCsv(std::string_view text) {
  CsvRows rows;
  std::vector<std::string> row;
  std::string cell;
  bool quoted = false, begun = false;  // begun: the row holds something
  const auto endRow = [&] {
    if (!begun) return;
    row.push_back(std::exchange(cell, {}));
    rows.push_back(std::exchange(row, {}));
    begun = false;
  };
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (quoted) {
      if (c != '"') {
        cell += c;
      } else if (i + 1 < text.size() && text[i + 1] == '"') {
        cell += text[++i];
      } else {
        quoted = false;
      }
    } else if (c == '\r' || c == '\n') {
      endRow();
    } else {
      begun = true;
      if (c == '"')
        quoted = true;
      else if (c == ',')
        row.push_back(std::exchange(cell, {}));
      else
        cell += c;
    }
  }
  endRow();
  return rows;
}

}  // namespace pv::rideimport
