#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "social/social_state.h"
#include "ui/ui_impl.h"

// What the tours' screens have in common.
namespace pvw {

void postTour(Ui& ui, std::string_view verb, std::int32_t index = -1, std::string_view id = {});

// "FLAT", "HILLY", "MOUNTAIN", "TIME TRIAL"; nothing while the road is unknown.
void stageBadge(Ui::Impl& impl, const pv::social::TourStage& stage, float x, float y);
const std::string& stageName(const pv::social::TourStage& stage);
std::string stageSize(const pv::social::TourStage& stage, bool imperial);  // "12.3 km  ·  ↑ 240 m"
std::string tourSize(const std::vector<pv::social::TourStage>& stages, bool imperial);  // of all of them

// A column of pieces in a sheet that scrolls when it is too long. Its height is known once it has been drawn.
struct LongSheet {
  ScrollState scroll;
  float height = 0;
};

// The climbs and points of the stage whose row is open.
float stageProfileHeight(const StageProfileView& stage);  // units of scale
void drawStageProfile(Ui::Impl& impl, const StageProfileView& stage, const UiRect& area, bool imperial);

// --- the classifications of the tour on show, first place first ---

struct StandingRow {
  std::string name, value;
  bool mine = false;
};
std::vector<StandingRow> standingRows(const SocialTours& tours);

void drawTourDetail(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawNewTour(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawAddTourStage(Ui& ui, Ui::Impl& impl, UiFrame& frame);
// Once a frame: empties the dialog of a tour that was made, and has one that was left kept.
void followNewTour(Ui& ui, Ui::Impl& impl, UiFrame& frame);

}  // namespace pvw
