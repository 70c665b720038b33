/*
 * Puts a typed weight through the unit switch and checks the text and the unit flag that come
 * back.
 */
#include "ui/kit/pieces.h"
#include "ui_driver.h"

namespace {

TEST(ui_pieces, aTypedWeightFollowsTheUnits) {
  const struct {
    const char* name;
    std::string typed;
    bool pounds, imperial;
    std::string shown;
  } rows[] = {
      {"to pounds", "68", false, true, "149.9"},
      {"to kilograms, without a needless figure", "150", true, false, "68"},
      {"the same units", "70", false, false, "70"},
      {"nothing typed", "", false, true, ""},
      {"no number", "70 kg", false, true, "70 kg"},
      {"no weight", "-5", true, false, "-5"},
  };
  support::forEachRow(rows, [](const auto& row) {
    std::string weight = row.typed;
    bool pounds = row.pounds;
    // Both arguments change in place: 68 kg becomes 149.9. What isn't a positive number stays as
    // typed, yet the flag still follows the units.
    pvw::switchWeightUnits(weight, pounds, row.imperial);
    EXPECT_EQ(weight, row.shown);
    EXPECT_EQ(pounds, row.imperial);
  });
}

}  // namespace
