#pragma once
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "ui/ui_impl.h"

// What the power and the heart-rate tab of a ride's sheet share.
namespace pvw {

struct RideDetail;

struct RideColumns {
  UiRect left, right;
};
RideColumns rideColumns(const Ui::Impl& impl, const UiRect& area);

// False, with a text in place of the tab, until the ride's samples have been read.
bool isMeasured(const RideDetail* detail);
void nothingMeasured(Ui::Impl& impl, const RideDetail* detail, const UiRect& area, const char* why);

struct RideFigure {
  const char* name;
  std::string value;
  bool shown = true;
};
// Three in a row. Pitch and size are units of scale.
void rideFigures(Ui::Impl& impl, std::initializer_list<RideFigure> figures, const UiRect& column, float pitch,
                 float size);

// Time in each zone as rows of a table.
struct ZoneTable {
  std::span<const double> seconds;
  std::span<const std::string_view> names;
  std::span<const Colour> colours;
  std::span<const double> bounds;  // the upper ones, as shares of the reference; the last zone has none
  double reference = 0;
  const char* unit = "";
  float rowHeight = 38;
};
void zoneRows(Ui::Impl& impl, const ZoneTable& table, float x, float y, float width);

std::size_t pointsIn(const RideDetail& detail, double seconds);  // of its charts

}  // namespace pvw
