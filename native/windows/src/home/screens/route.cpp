// The page of one world: what the road is like, and how to ride it.
#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "home/home_view.h"
#include "home/screens/route_panel.h"
#include "home/screens/stage_start.h"
#include "home/screens/world_cards.h"
#include "pv/base/format.h"
#include "roads/known_roads.h"
#include "ui/kit/tall_page.h"
#include "ui/kit/texts.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/pace_pills.h"
#include "worlds/route_profile.h"
#include "worlds/world_page.h"

namespace pvw {
namespace {

using Answer = KnownRoad::Answer;

struct RouteCaches {
  ProfileCache profile;
  std::array<ProfileCache, 3> climbs;
  RouteShapeCache outline;
  std::string world;  // whose page it is
  TallPage page;
};

// The page's road, drawn from the top down: beside the panel, and below it across the whole page. Pixels.
class RouteColumn {
 public:
  struct Panel {
    float bottom, right;
  };
  RouteColumn(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float width, const Panel& panel)
      : ui_(ui),
        impl_(impl),
        frame_(frame),
        world_(*frame.route),
        road_(frame.knownRoads->road(world_.id, Urgency::next)),
        profile_(road_.profile ? *road_.profile : noProfile()),
        s_(impl.scale),
        x_(x),
        width_(width),
        panel_(panel) {}

  float draw(float top) {  // answers its bottom
    const float height = std::min(width_ * 9 / 16, 350 * s_);
    drawPicture({x_, top, width_, height});
    passPanel(top + height + 22 * s_);
    drawFigures(top + height + 22 * s_);
    float chart = top + height + 92 * s_;
    chart += units(timeEstimatePill(ui_, impl_, frame_,
                                    {world_.id, world_.title, profile_.ele, road_.lengthM}, x_, chart) > 0
                       ? 46
                       : 14);
    passPanel(chart);
    drawProfile({x_, chart, width_, 104 * s_});
    paceCoachPill(ui_, impl_, frame_, world_.id, x_ + width_, chart + 108 * s_);
    passPanel(chart + 150 * s_);
    // Down to the window's end, where the page has so much room. Scrolled or not, it stays as large.
    const float above = chart + 150 * s_ - top + units(104), room = impl_.height - units(28) - above;
    return drawMapAndClimbs(chart + 150 * s_, std::clamp(room, units(300), units(460)));
  }

 private:
  static const RouteProfile& noProfile() {
    static const RouteProfile none;
    return none;
  }
  float units(float count) const { return count * s_; }

  void passPanel(float y) {
    if (y >= panel_.bottom) width_ = panel_.right - x_;
  }

  void drawPicture(const UiRect& rect) {
    const float radius = units(18);
    if (!impl_.image(world_.largePicture, rect, radius)) cardImage(impl_, world_.smallPicture, rect, radius);
    const float bottom = rect.y + rect.h, room = rect.w - units(52);
    // Darkens towards the lower edge, for the texts.
    impl_.canvas->fill(rect, radius, {impl_.shadeGradient, {0, bottom}, {0, rect.y + 0.45f * rect.h}, 0.86f});
    impl_.label(world_.title, rect.x + units(26), bottom - units(96),
                {.size = units(40), .weight = 600, .maxWidth = room}, ink);
    impl_.label(world_.location, rect.x + units(28), bottom - units(42),
                {.size = units(19), .maxWidth = room}, secondaryText);
  }

  void drawFigures(float top) {
    const bool known = world_.distanceM > 0;
    const struct {
      std::string value;
      const char* caption;
    } figures[] = {{known ? pv::distanceText(world_.distanceM, frame_.imperial, 1) : "", "DISTANCE"},
                   {known ? pv::heightText(world_.ascentM, frame_.imperial) : "", "CLIMBING"},
                   {world_.summitM > 0 ? pv::heightText(world_.summitM, frame_.imperial) : "", "SUMMIT"},
                   {profile_.maxGrade > 0 ? pv::formatNumber("%.1f %%", profile_.maxGrade) : "", "STEEPEST"}};
    float x = x_;
    for (const auto& figure : figures) {
      if (figure.value.empty()) continue;
      impl_.baselineLabel(figure.value, x, top + units(30), {.size = units(32), .weight = 600}, ink);
      impl_.sectionLabel(figure.caption, x, top + units(56), faded(ink, 0.62f));
      x += width_ / 4;
    }
  }

  void drawProfile(const UiRect& chart) {
    if (profile_.ele.size() < 2) {
      impl_.fillRoundRect(chart, units(12), faded(listRowColour, 0.7f));
      impl_.drawMiddle(impl_.text(road_.insteadOfProfile(), {.size = units(16)}), chart.x + chart.w / 2,
                       chart.y + chart.h / 2, faded(ink, 0.4f), Align::Centre);
      return;
    }
    const double start = impl_.state<StartPoint>().distanceM;
    const double length = road_.lengthM, share = start >= 0 && length > 0 ? start / length : -1;
    const bool raced = isRacedNext(frame_, world_.id);
    profileChart(impl_, impl_.state<RouteCaches>().profile, profile_.ele, length, chart, raced ? -1 : share);
    if (!raced)
      impl_.state<StartPoint>().distanceM = startPicker(impl_, chart, length, start, frame_.imperial);
  }

  float drawMapAndClimbs(float top, float side) {
    const bool noMap = road_.answer != Answer::comes && profile_.track.size() < 2;
    // A road without climbs has room for a larger map.
    const float mapWidth = profile_.climbs.empty() ? std::max(side, 0.5f * width_) : side;
    if (!noMap) {
      const UiRect map{x_, top, mapWidth, side};
      impl_.fillRoundRect(map, units(16), listRowColour);
      impl_.routeOutline(impl_.state<RouteCaches>().outline, &profile_.track, map, -1);
    }
    const float beside = noMap ? 0 : mapWidth + units(32), x = x_ + beside, width = width_ - beside;
    const float below = drawClimbs(x, top, width, world_.blurb.empty() ? side : side - units(70));
    if (world_.blurb.empty()) return std::max(below, top + side);
    impl_.sectionLabel("ABOUT", x, below + units(14), faded(ink, 0.62f));
    return std::max(
        below + units(28) +
            impl_.paragraph(world_.blurb, x, below + units(28), width, units(18), faded(ink, 0.85f)),
        top + side);
  }

  void drawClimbProfile(const pv::Climb& climb, std::size_t place, const UiRect& chart) {
    const double length = climb.summitDistance - climb.startDistance;
    if (chart.w < units(160) || length <= 0 || profile_.totalDistance <= 0 || profile_.ele.size() < 2) return;
    const auto sampleAt = [&](double alongM) {  // a document's climbs may lie beyond its road
      const double share = std::clamp(alongM / profile_.totalDistance, 0.0, 1.0);
      return profile_.ele.begin() +
             static_cast<std::ptrdiff_t>(share * static_cast<double>(profile_.ele.size() - 1));
    };
    const auto first = sampleAt(climb.startDistance), last = sampleAt(climb.summitDistance);
    profileChart(impl_, impl_.state<RouteCaches>().climbs[place], {first, last + 1}, length, chart, -1);
  }

  // Few climbs are drawn larger.
  float drawClimbs(float x, float top, float width, float height) {
    if (profile_.climbs.empty()) return top + units(4);
    impl_.sectionLabel("CLIMBS", x, top + units(18), faded(ink, 0.62f));
    float y = top + units(30);
    const float textRoom = units(400);  // the climb itself is drawn behind its figures
    const std::size_t count = std::min<std::size_t>(profile_.climbs.size(), 3);
    const float row = std::clamp((height - units(36)) / static_cast<float>(count), units(62), units(130));
    for (std::size_t i = 0; i < count; ++i) {
      const pv::Climb& climb = profile_.climbs[i];
      drawClimbProfile(climb, i, {x + textRoom, y, width - textRoom, row - units(12)});
      impl_.label(joinDots({climb.category, climb.name}, "  ·  "), x, y,
                  {.size = units(19), .weight = 600, .maxWidth = width}, ink);
      const std::string figures = joinDots(
          {pv::distanceText(climb.summitDistance - climb.startDistance, frame_.imperial, 1),
           pv::heightText(climb.elevationGain, frame_.imperial),
           pv::formatNumber("avg %.0f %%", climb.avgGrade), pv::formatNumber("max %.1f %%", climb.maxGrade)},
          "  ·  ");
      impl_.label(figures, x, y + units(28), {.size = units(16), .maxWidth = width}, faded(ink, 0.65f));
      y += row;
    }
    return y + units(6);
  }

  Ui& ui_;
  Ui::Impl& impl_;
  const UiFrame& frame_;
  const pv::WorldEntry& world_;
  const KnownRoad road_;
  const RouteProfile& profile_;
  const float s_, x_;
  float width_;
  const Panel panel_;
};

void drawRoute(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  RouteCaches& state = impl.state<RouteCaches>();
  const std::string& world = ui.about(Page::Route);
  if (std::exchange(state.world, world) != world) state.page = {};
  if (StartPoint& start = impl.state<StartPoint>(); start.world != world) start = {.world = world};
  const float panelWidth = std::min(0.3f * impl.width, 420 * s), panelX = impl.width - 64 * s - panelWidth;
  {
    const ScrollView view = tallPageView(impl, state.page);
    const float top = view.top() + 8 * s;
    // First, so that Enter rides.
    const float below = drawRidePanel(ui, impl, frame, *frame.route, panelX, top, panelWidth);
    const float stage = drawStageStart(ui, impl, frame, frame.route->id, panelX, below + 24 * s, panelWidth);
    const float panelEnd =
        workoutCard(ui, impl, frame, panelX, below + (stage > 0 ? 24 * s + stage : 14 * s), panelWidth);
    const float roadEnd = RouteColumn(ui, impl, frame, 64 * s, panelX - 104 * s,
                                      {.bottom = panelEnd, .right = panelX + panelWidth})
                              .draw(top);
    state.page.height = std::max(panelEnd, roadEnd) + 24 * s - view.top();
  }
  const char* back = ui.at(Page::Route).from == Page::Journey ? "‹  Series" : "‹  Ride";
  if (impl.button(back, {64 * s, 34 * s, 150 * s, 46 * s}, ButtonStyle::Quiet)) ui.leavePage();
}

bool routeKeys(Ui&, Ui::Impl& impl, const KeyPress& press) {
  return tallPageKeys(impl, impl.state<RouteCaches>().page, press);
}

void leaveRoute(Ui& ui, Ui::Impl&) {
  if (ui.at(Page::Route).from == Page::Journey) return go(ui, Page::Journey, Way::JourneyBack);
  go(ui, Page::Home, ui.about(Page::Route).empty() ? Way::HomeTop : Way::HomeCard);
}

bool hasRoute(const UiFrame& frame) {
  return frame.route && frame.knownRoads;
}

}  // namespace

ScreenFamily routeScreens() {
  return {.pages = {{.number = Page::Route,
                     .draw = drawRoute,
                     .shownWhen = hasRoute,
                     .keys = routeKeys,
                     .leave = leaveRoute,
                     .tab = Page::Home,
                     .switchesUnits = true,
                     .opensFiles = true}}};
}

}  // namespace pvw
