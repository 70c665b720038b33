#include "races/race_hud.h"

#include <algorithm>

#include "pv/base/format.h"
#include "pv/base/ordinal.h"
#include "races/time_checks.h"

namespace pvw {
namespace {

constexpr double sameTimeS = 0.5;

bool isAlone(const pv::races::RaceGroup& group) {
  return group.riderCount == 1 && group.kind != "merged";
}

std::string groupLabel(const pv::races::RaceGroup& group) {
  constexpr std::pair<std::string_view, std::string_view> labels[] = {{"head", "Head of race"},
                                                                      {"break", "Breakaway"},
                                                                      {"chase", "Chase"},
                                                                      {"peloton", "Peloton"},
                                                                      {"grupetto", "Grupetto"}};
  for (const auto& [kind, label] : labels)
    if (group.kind == kind) return std::string(label);
  if (group.kind == "merged") return std::to_string(group.clusterCount) + " groups";
  return "Group " + std::to_string(group.number);
}

std::string gapText(double seconds) {
  return "+" + pv::clockTextRounded(seconds);
}

}  // namespace

RaceHud::RaceHud(Setup setup) : setup_(std::move(setup)) {
  displayNames_ = setup_.names;
  setup_.names.emplace_back("You");
  displayNames_.push_back(setup_.myName.empty() ? "You" : setup_.myName);
  if (setup_.plan && setup_.routeM > 0) scale_ = setup_.plan->totalDistance / setup_.routeM;
}

void RaceHud::update(const RaceMoment& moment, const TimeChecks* checks, bool imperial) {
  gaps_.record(moment.clock, moment.positions);
  const double ridden = std::max(moment.riderM, 0.0);
  toGo_ = pv::distanceText(std::max(moment.lengthM - ridden, 0.0) * scale_, imperial, 1) + " to go";
  writeMark(ridden * scale_, imperial);
  checkLines_.clear();
  rows_.clear();
  virtualGc_.clear();
  shown = true;
  if (!setup_.timeTrial) return writeGroups(moment);
  const std::string summary = checks ? checks->summary : "";
  if (!summary.empty()) checkLines_.push_back(summary);
  if (checks && !checks->nextLine.empty()) checkLines_.push_back(checks->nextLine);
  position_ = summary.empty() ? "Time trial  ·  " + toGo_ : summary;
}

// The sprint or the summit that comes next.
void RaceHud::writeMark(double planM, bool imperial) {
  mark_.clear();
  if (!setup_.plan) return;
  std::string name;
  double at = 1e18;
  if (setup_.plan->sprintAt.value_or(-1) > planM) {
    name = "Sprint";
    at = *setup_.plan->sprintAt;
  }
  const auto& koms = setup_.plan->koms;
  const auto next = std::ranges::find_if(koms, [&](const auto& kom) { return kom.summitDistance > planM; });
  if (next != koms.end() && next->summitDistance < at) {
    at = next->summitDistance;
    name = "KOM " + (next->category.starts_with("Cat ") ? "cat " + next->category.substr(4) : next->category);
  }
  if (!name.empty()) mark_ = name + " in " + pv::distanceText(at - planM, imperial, 1);
}

void RaceHud::writeGroups(const RaceMoment& moment) {
  const pv::races::GcTimes* gcTimes = setup_.gcTimes.empty() ? nullptr : &setup_.gcTimes;
  const auto found = groupRiders(gaps_, moment.positions, rider(), setup_.jerseys, gcTimes);
  writeRows(found.groups,
            labelGroups(found.groups, pv::races::clusterRiders(moment.positions), displayNames_, gcTimes));
  // Who is home may still lead, and is in no group.
  const bool allRide = std::ranges::all_of(moment.positions, [](const auto& at) { return at.has_value(); });
  if (found.virtualGc && allRide) writeVirtualGc(*found.virtualGc);
  writePosition(found.groups);
}

void RaceHud::writeRows(const std::vector<pv::races::RaceGroup>& groups,
                        const std::vector<pv::races::GroupLabel>& labels) {
  std::vector<std::string> mine;
  for (const std::string& kind : pv::races::jerseyKinds())
    if (const auto holder = setup_.jerseys.find(kind);
        holder != setup_.jerseys.end() && holder->second == rider())
      mine.push_back(kind);

  for (std::size_t i = 0; i < groups.size(); ++i) {
    const pv::races::RaceGroup& group = groups[i];
    RaceRow row;
    if (isAlone(group)) {
      row.name = group.hasSubject ? "On your own" : nameOf(group.frontRider);
    } else {
      row.name = i < labels.size() ? labels[i].label : groupLabel(group);
      row.name += "  ·  " + std::to_string(group.riderCount);
    }
    if (group.gapFrontS >= sameTimeS)
      row.detail = gapText(group.gapFrontS);
    else if (i > 0)
      row.detail = "s.t.";
    row.you = group.hasSubject;
    row.jerseys = group.jerseys;
    if (row.you) {
      row.yourJerseys = mine;
      std::erase_if(row.jerseys,
                    [&](const std::string& kind) { return std::ranges::find(mine, kind) != mine.end(); });
    }
    rows_.push_back(std::move(row));
  }
}

void RaceHud::writeVirtualGc(const pv::races::VirtualGc& gc) {
  if (gc.leaderRider < 0) return;
  virtualGc_ = "Virtual GC  ·  ";
  if (gc.leaderRider == rider()) {
    virtualGc_ += "you lead";
    return;
  }
  virtualGc_ += nameOf(gc.leaderRider);
  if (gc.subjectPlace) virtualGc_ += "  ·  you " + pv::ordinalText(*gc.subjectPlace);
  if (gc.subjectGapS.value_or(0) >= sameTimeS) virtualGc_ += " " + gapText(*gc.subjectGapS);
}

std::string RaceHud::labelOf(const pv::races::RaceGroup& group) const {
  return isAlone(group) ? nameOf(group.frontRider) : groupLabel(group);
}

void RaceHud::writePosition(const std::vector<pv::races::RaceGroup>& groups) {
  if (groups.empty()) return;
  const auto counted = [&](const pv::races::RaceGroup& group) {
    return labelOf(group) + " (" + std::to_string(group.riderCount) + ")";
  };
  const auto mine = std::ranges::find_if(groups, &pv::races::RaceGroup::hasSubject);
  const pv::races::RaceGroup& first = groups.front();
  if (mine == groups.end()) {
    position_ = labelOf(first) + "  ·  " + std::to_string(groups.size()) + " groups";
  } else if (mine == groups.begin()) {
    const bool leads = mine->gapFrontS < sameTimeS;  // else the first ones are home
    position_ = mine->riderCount > 1 ? "You in " + counted(*mine)
                : leads              ? "You alone in front"
                                     : "You on your own";
    if (groups.size() > 1)
      position_ += "  ·  " + gapText(groups[1].gapFrontS - mine->gapFrontS) + " on " + labelOf(groups[1]);
  } else {
    position_ = labelOf(first) + " " + gapText(mine->gapFrontS - first.gapFrontS) + "  ·  you " +
                (mine->riderCount == 1 ? "on your own" : "in " + counted(*mine));
  }
}

void RaceHud::show(HudRace& hud) const {
  hud.shown = shown;
  hud.title = toGo_;
  hud.subtitle = mark_;
  hud.footer = virtualGc_;
  hud.compactTitle = position_;
  hud.lines = checkLines_;
  hud.rows = rows_;
}

}  // namespace pvw
