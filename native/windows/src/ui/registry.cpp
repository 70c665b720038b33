/*
 * Joins the records of all screen families into flat lists once, and finds them again by number
 * with a linear search.
 */
#include "ui/registry.h"

namespace pvw {

namespace {
template <typename Record>
void join(std::vector<Record>& all, const std::vector<Record>& more) {
  all.insert(all.end(), more.begin(), more.end());
}
template <typename Record, typename Number>
const Record* findIn(const std::vector<Record>& all, Number number) {
  // The first match wins, so the order of the families decides between two records with one
  // number.
  for (const Record& record : all) {
    if (record.number == number) return &record;
  }
  return nullptr;
}
}  // namespace

Registry::Registry(const std::vector<ScreenFamily>& families) {
  for (const ScreenFamily& family : families) {
    join(pages, family.pages);
    // A copy, as the families are const. A sheet counts as community if either it or its family
    // says so.
    for (SheetRecord sheet : family.sheets) {
      sheet.ofCommunity |= family.ofCommunity;
      sheets.push_back(sheet);
    }
    join(steps, family.steps);
  }
}
const PageRecord* Registry::find(Page number) const {
  return findIn(pages, number);
}
const SheetRecord* Registry::find(Sheet number) const {
  return findIn(sheets, number);
}

}  // namespace pvw
