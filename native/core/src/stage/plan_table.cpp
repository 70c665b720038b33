/*
 * Reads the columns of one plan table and keeps a row count that is valid for all required ones.
 * floats and names lower that count when a column is short, so they must be called before the
 * optional readers, which give nothing for a column that does not reach it. Callers then go over
 * rows() rows and ignore what is longer.
 */
#include "plan_table.h"

#include <algorithm>

namespace pv {
namespace {

DictColumn tidy(DictColumn column) {
  std::unordered_map<std::string_view, std::uint16_t> first;
  // Capped at noName, so that no real entry can have the number that means none.
  const std::size_t known = std::min<std::size_t>(column.dict.size(), noName);
  std::vector<std::uint16_t> codes(known);
  for (std::size_t i = 0; i < known; ++i) {
    // A name that occurs again gets the number of its first place: fern, moss, fern give 0, 1, 0.
    // The dictionary keeps its length, so the numbers still fit it.
    codes[i] = first.try_emplace(column.dict[i], static_cast<std::uint16_t>(i)).first->second;
  }
  // Codes beyond the dictionary become noName, so callers need to check for that one value only.
  for (std::uint16_t& code : column.codes) code = code < known ? codes[code] : noName;
  return column;
}

}  // namespace

// rows_ is read through name_, because name has been moved from by then. The package and the notes
// are held by reference and must outlive the table.
PlanTable::PlanTable(const Pack& pack, std::string name, std::vector<std::string>& notes)
    : pack_(pack),
      name_(std::move(name)),
      notes_(notes),
      rows_(static_cast<std::size_t>(pack.rowCount(name_))) {}

void PlanTable::require(std::string_view column, std::size_t size) {
  if (size >= rows_) return;
  notes_.push_back("the column \"" + std::string(column) + "\" of " + name_ + " has " + std::to_string(size) +
                   " of " + std::to_string(rows_) + " rows");
  // Of 100 rows a column of 90 leaves 90, and a later one of 95 then passes without a note. An
  // absent column leaves 0.
  rows_ = size;
}

std::vector<float> PlanTable::floats(std::string_view column) {
  if (rows_ == 0) return {};
  auto values = pack_.floatsColumn(name_, column).value_or(std::vector<float>());
  require(column, values.size());
  return values;
}

DictColumn PlanTable::names(std::string_view column) {
  if (rows_ == 0) return {};
  DictColumn names = tidy(pack_.dictColumn(name_, column).value_or(DictColumn()));
  require(column, names.codes.size());
  return names;
}

std::vector<float> PlanTable::optionalFloats(std::string_view column) const {
  auto values = pack_.floatsColumn(name_, column);
  return values && values->size() >= rows_ ? std::move(*values) : std::vector<float>();
}

std::vector<std::uint8_t> PlanTable::optionalBytes(std::string_view column) const {
  auto values = pack_.bytesColumn(name_, column);
  return values && values->size() >= rows_ ? std::move(*values) : std::vector<std::uint8_t>();
}

DictColumn PlanTable::optionalNames(std::string_view column) const {
  auto names = pack_.dictColumn(name_, column);
  return names && names->codes.size() >= rows_ ? tidy(std::move(*names)) : DictColumn();
}

RasterColumn PlanTable::optionalColours(std::string_view column) const {
  auto colours = pack_.rasterColumn(name_, column);
  if (!colours || colours->width < 3) return {};
  if (colours->values.size() / static_cast<std::size_t>(colours->width) < rows_) return {};
  // A mask that is too short is dropped whole, and then no row counts as null.
  if (colours->nullMask && colours->nullMask->size() < rows_) colours->nullMask.reset();
  return std::move(*colours);
}

float3 colourAt(const RasterColumn& colours, std::size_t row, float3 fallback) {
  if (colours.values.empty() || (colours.nullMask && (*colours.nullMask)[row] == 1)) return fallback;
  // With a width of 4, row 2 starts at value 8; what follows the first three is ignored.
  const float* values = &colours.values[row * static_cast<std::size_t>(colours.width)];
  return {values[0], values[1], values[2]};
}

}  // namespace pv
