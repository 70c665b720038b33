#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "ui/ui_impl.h"

namespace pvw {

enum class RideAudience { Chosen, OpenGroup };  // Chosen: in the dialog; at first everyone
void openScheduleRide(Ui& ui, RideAudience audience);

void drawScheduleRide(Ui& ui, Ui::Impl& impl, UiFrame& frame);

// --- pieces for whoever schedules something ---

// A start on the rider's own clock.
struct StartChoice {
  int day = 0;  // from today
  int slot = 0;
  int slots = 48;  // of a day
  int latestDay = 180;

  double ms() const;  // since 1970
  bool past() const;
  void skipPast();           // to the first time that isn't
  std::string text() const;  // "Tomorrow  ·  6:00 PM"
};
// "‹ Day", "Day ›", "‹ Time", "Time ›"
void chooseStart(Ui::Impl& impl, StartChoice& start, const UiRect& row);
// "‹  value  ›": one of many, around in a circle.
void chooseOne(Ui::Impl& impl, const UiRect& row, std::string_view value, std::size_t& index,
               std::size_t count);
// Everyone, "", or one of these groups by its id: their list may change meanwhile.
template <typename Group>
void chooseGroup(Ui::Impl& impl, const UiRect& row, const std::vector<Group>& groups, std::string& id) {
  const auto chosen = std::ranges::find(groups, id, &Group::id);
  const bool gone = !id.empty() && chosen == groups.end();  // it stands behind the others
  const std::size_t before = id.empty() ? 0 : static_cast<std::size_t>(chosen - groups.begin()) + 1;
  std::size_t place = before;
  chooseOne(impl, row,
            id.empty() ? "Everyone"
            : gone     ? "This group"
                       : chosen->name,
            place, groups.size() + (gone ? 2 : 1));
  if (place != before) id = place == 0 ? "" : groups[place - 1].id;
}

}  // namespace pvw
