// Where a stage climbs, and where points are to be had.
#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "social/screens/tour_pieces.h"

namespace pvw {
namespace {

constexpr Colour sprintColour{0.36f, 0.72f, 0.45f, 1}, komColour{0.86f, 0.22f, 0.20f, 1},
    checkColour{0.55f, 0.72f, 0.96f, 1};
constexpr std::size_t mostClimbs = 3;
constexpr float tagsHeight = 20, chartHeight = 120, scaleHeight = 40, lineHeight = 22;

struct StageProfileChart {
  ProfileCache cache;
};

std::string shortCategory(const std::string& category) {
  return category.starts_with("Cat ") ? category.substr(4) : category;
}

double lengthOf(const StageProfileView& stage) {
  return std::max(stage.distanceM, 1.0);
}

// Places along the road as places on the chart.
struct Chart {
  UiRect rect;
  double lengthM;
  float x(double atM) const {
    return rect.x + static_cast<float>(std::clamp(atM / lengthM, 0.0, 1.0)) * rect.w;
  }
};

void marker(Ui::Impl& impl, const Chart& chart, double atM, const std::string& text, Colour colour) {
  const float s = impl.scale, right = chart.rect.x + chart.rect.w;
  const float x = std::min(chart.x(atM), right - s);
  impl.fillRoundRect({x, chart.rect.y - 2 * s, 1.5f * s, chart.rect.h + 2 * s}, 0, colour);
  const float w = (text.size() == 1 ? 18 : 26) * s;
  const UiRect tag{std::clamp(x - w / 2, chart.rect.x, right - w), chart.rect.y - tagsHeight * s, w, 17 * s};
  impl.fillRoundRect(tag, 4 * s, colour);
  impl.drawMiddle(impl.text(text, {.size = 11.5f * s, .weight = 600}), tag.x + w / 2, tag.y + tag.h / 2,
                  panelColour, Align::Centre);
}

// At most nine marks.
double scaleStep(double length) {
  for (const double step : {1, 2, 5, 10, 20, 50})
    if (length / step <= 8) return step;
  return 100;
}

void distanceScale(Ui::Impl& impl, const Chart& chart, bool imperial) {
  const float s = impl.scale, bottom = chart.rect.y + chart.rect.h;
  const double unit = imperial ? 1609.344 : 1000, step = scaleStep(chart.lengthM / unit) * unit;
  for (double at = 0; at <= chart.lengthM + 1; at += step) {
    const float x = chart.x(at);
    if (at > 0 && at < chart.lengthM)
      impl.fillRoundRect({x, chart.rect.y, s, chart.rect.h}, 0, faded(ink, 0.08f));
    impl.fillRoundRect({std::min(x, chart.rect.x + chart.rect.w - s), bottom, s, 4 * s}, 0, faded(ink, 0.4f));
    const TextEntry& text = impl.text(pv::formatNumber("%.0f", at / unit), {.size = 12 * s});
    const float half = text.width / 2 + 4 * s;
    impl.drawText(text, std::clamp(x, chart.rect.x + half, chart.rect.x + chart.rect.w - half),
                  bottom + 5 * s, faded(ink, 0.6f), Align::Centre);
  }
  impl.label(imperial ? "mi" : "km", chart.rect.x + chart.rect.w, bottom + 21 * s,
             {.size = 12 * s, .weight = 600}, faded(ink, 0.6f), Align::Right);
}

// A coloured swatch and what it stands for. The place is moved on.
void legendChip(Ui::Impl& impl, std::string_view swatch, std::string_view text, Colour colour, float& x,
                float y) {
  const float s = impl.scale;
  const UiRect box{x, y + 2 * s, 18 * s, 15 * s};
  impl.fillRoundRect(box, 3 * s, colour);
  impl.drawMiddle(impl.text(swatch, {.size = 11 * s, .weight = 600}), box.x + box.w / 2, box.y + box.h / 2,
                  panelColour, Align::Centre);
  impl.drawMiddle(impl.text(text, {.size = 13 * s, .maxWidth = 90 * s}), x + 24 * s, box.y + box.h / 2,
                  faded(ink, 0.75f));
  x += 120 * s;
}

void legend(Ui::Impl& impl, const StageProfileView& stage, const UiRect& line, bool imperial) {
  float x = line.x;
  const pv::tours::StagePlan& plan = stage.plan;
  if (plan.sprintAt) legendChip(impl, "S", "Sprint", sprintColour, x, line.y);
  if (!plan.koms.empty()) legendChip(impl, shortCategory(plan.koms[0].category), "KOM", komColour, x, line.y);
  if (!plan.timeChecks.empty()) legendChip(impl, "C", "Time check", checkColour, x, line.y);
  impl.label("↑ " + pv::heightText(stage.gainM, imperial), line.x + line.w, line.y, {.size = 13 * impl.scale},
             faded(ink, 0.8f), Align::Right);
}

double heightAt(const StageProfileView& stage, double atM) {
  const std::size_t last = stage.elevations.size() - 1;
  const double place = std::clamp(atM / lengthOf(stage), 0.0, 1.0) * static_cast<double>(last);
  const std::size_t i = std::min(static_cast<std::size_t>(place), last - 1);
  return std::lerp(stage.elevations[i], stage.elevations[i + 1], place - static_cast<double>(i));
}

void climbLine(Ui::Impl& impl, const StageProfileView& stage, const pv::tours::Climb& climb,
               const UiRect& line, bool imperial) {
  const float s = impl.scale;
  const double length = std::max(climb.summitDistance - climb.startDistance, 0.0);
  const double grade =
      length > 0
          ? (heightAt(stage, climb.summitDistance) - heightAt(stage, climb.startDistance)) / length * 100
          : 0;
  const UiRect chip{line.x, line.y, 50 * s, 18 * s};
  impl.fillRoundRect(chip, 4 * s, gradeColour(static_cast<float>(grade)));
  impl.drawMiddle(impl.text(climb.category, {.size = 11.5f * s, .weight = 600}), chip.x + chip.w / 2,
                  chip.y + chip.h / 2, panelColour, Align::Centre);
  impl.label(climb.name.empty() ? "Climb" : climb.name, line.x + 58 * s, line.y,
             {.size = 14 * s, .weight = 600, .maxWidth = 0.4f * line.w}, ink);
  const auto distance = [imperial](double metres) { return pv::distanceText(metres, imperial, 1); };
  impl.label(distance(climb.startDistance) + " → " + distance(climb.summitDistance) + "  ·  " +
                 distance(length) + " at " + pv::formatNumber("%.1f %%", grade),
             line.x + line.w, line.y, {.size = 13 * s}, faded(ink, 0.8f), Align::Right);
}

}  // namespace

float stageProfileHeight(const StageProfileView& stage) {
  const std::size_t lines = std::clamp(stage.climbs.size(), std::size_t{1}, mostClimbs);
  return tagsHeight + chartHeight + scaleHeight + 26 + lineHeight * static_cast<float>(lines);
}

void drawStageProfile(Ui::Impl& impl, const StageProfileView& stage, const UiRect& area, bool imperial) {
  const float s = impl.scale;
  if (stage.world.empty() || stage.elevations.size() < 2) {
    impl.label("Reading the road…", area.x, area.y + 40 * s, {.size = 15 * s}, faded(ink, 0.7f));
    return;
  }
  const Chart chart{{area.x, area.y + tagsHeight * s, area.w, chartHeight * s}, lengthOf(stage)};
  profileChart(impl, impl.state<StageProfileChart>().cache, stage.elevations, chart.lengthM, chart.rect, -1);
  distanceScale(impl, chart, imperial);
  if (stage.plan.sprintAt) marker(impl, chart, *stage.plan.sprintAt, "S", sprintColour);
  for (const pv::tours::KomPoint& kom : stage.plan.koms)
    marker(impl, chart, kom.summitDistance, shortCategory(kom.category), komColour);
  for (std::size_t i = 0; i < stage.plan.timeChecks.size(); ++i)
    marker(impl, chart, stage.plan.timeChecks[i], "C" + std::to_string(i + 1), checkColour);

  UiRect line{area.x, chart.rect.y + chart.rect.h + scaleHeight * s, area.w, lineHeight * s};
  legend(impl, stage, line, imperial);
  line.y += 26 * s;
  if (stage.climbs.empty())
    impl.label(stage.timeTrial ? "No categorised climbs."
                               : "No categorised climbs: no mountain points on this stage.",
               line.x, line.y, {.size = 13 * s}, faded(ink, 0.7f));
  for (std::size_t i = 0; i < std::min(stage.climbs.size(), mostClimbs); ++i, line.y += line.h)
    climbLine(impl, stage, stage.climbs[i], line, imperial);
}

}  // namespace pvw
