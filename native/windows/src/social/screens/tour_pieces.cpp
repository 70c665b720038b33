#include "social/screens/tour_pieces.h"

#include "pv/base/format.h"
#include "pv/races/groups.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

std::string sizeText(double distanceM, double gainM, bool imperial) {
  return pv::distanceText(distanceM, imperial, 1) + "  ·  ↑ " + pv::heightText(gainM, imperial);
}

std::string pointsText(double points) {
  return std::to_string(static_cast<int>(points)) + " pts";
}

StandingRow standing(const SocialTours& tours, const std::string& id, std::string value) {
  const auto name = tours.riderNames.find(id);
  return {name == tours.riderNames.end() ? id : name->second, std::move(value), id == pv::tours::riderId};
}

std::vector<StandingRow> generalClassification(const SocialTours& tours) {
  std::vector<StandingRow> rows;
  for (const pv::tours::GcEntry& rider : tours.standings.gc)
    rows.push_back(standing(
        tours, rider.id,
        rider.gapS < 0.5 ? pv::clockTextRounded(rider.timeS) : "+" + pv::clockTextRounded(rider.gapS)));
  return rows;
}

}  // namespace

void postTour(Ui& ui, std::string_view verb, std::int32_t index, std::string_view id) {
  ui.post({.kind = Action::Tour, .text = std::string(verb), .text2 = std::string(id), .index = index});
}

void stageBadge(Ui::Impl& impl, const pv::social::TourStage& stage, float x, float y) {
  const std::string_view kind = stageKindOf(stage);
  if (kind == "flat") impl.badge("FLAT", x, y, ink);
  if (kind == "hilly") impl.badge("HILLY", x, y, ink);
  if (kind == "mountain") impl.badge("MOUNTAIN", x, y, accent);
  if (kind == "tt") impl.badge("TIME TRIAL", x, y, secondaryText);
}

const std::string& stageName(const pv::social::TourStage& stage) {
  return stage.title.empty() ? stage.world : stage.title;
}

std::string stageSize(const pv::social::TourStage& stage, bool imperial) {
  return sizeText(stage.distanceM, stage.gainM, imperial);
}

std::string tourSize(const std::vector<pv::social::TourStage>& stages, bool imperial) {
  double distanceM = 0, gainM = 0;
  for (const pv::social::TourStage& stage : stages) {
    distanceM += stage.distanceM;
    gainM += stage.gainM;
  }
  return sizeText(distanceM, gainM, imperial);
}

std::vector<StandingRow> standingRows(const SocialTours& tours) {
  const auto board = static_cast<std::size_t>(tours.board);
  std::vector<StandingRow> rows;
  if (tours.showRiders) {
    for (const pv::social::BoardRow& row : tours.open.boards[board])
      rows.push_back({row.name, row.text, row.mine});
    return rows;
  }
  if (board == 0) return generalClassification(tours);
  const pv::tours::TourStandings& all = tours.standings;
  const auto& entries = board == 1 ? all.pointsBoard : board == 2 ? all.komBoard : all.combativeBoard;
  for (const pv::tours::ClassificationEntry& rider : entries)
    rows.push_back(
        standing(tours, rider.id,
                 board == 3 ? pv::clockTextRounded(rider.value) + " clear" : pointsText(rider.value)));
  return rows;
}

}  // namespace pvw
