#include "home/pace_sheet.h"

#include <cmath>

#include "ride/pace_coach.h"
#include "roads/known_roads.h"
#include "toolbox/client_log.h"
#include "ui/ui_numbers.h"

namespace pvw {

void PaceSheet::open(const std::string& road) {
  log_.event("tap", pv::Json::object().set("label", "Pace plan"));
  pace_.selectRoad(paceRoad(roads_, road));
  ui_.openSheet(Sheet::PacePlan);
}

void PaceSheet::follow() {
  pace_.followRider();
  if (ui_.topSheet() != Sheet::PacePlan || pace_.profile.usable()) return;
  if (const PaceRoad road = paceRoad(roads_, pace_.road); !road.elevations.empty()) pace_.selectRoad(road);
  pace_.insteadOfProfile = roads_.road(pace_.road).insteadOfProfile();
}

std::vector<Click> PaceSheet::clicks() {
  std::vector<Click> clicks = pace_.clicks();
  for (Click& click : clicks)
    click.act = [this, change = std::move(click.act)](const UiAction& action) {
      change(action);
      log_.event("pace", pv::Json::object()
                             .set("cmd", action.text)
                             .set("coach", pace_.pacing().coach)
                             .set("goalS", std::round(pace_.pacing().goal))
                             .set("fitted", pace_.kept.fitted));
    };
  clicks.push_back({Action::Pace, "open", [this](const UiAction& action) { open(action.text2); }});
  return clicks;
}

}  // namespace pvw
