// The panels of the land's tools: its shape, its road, its trees.
#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "studio/screens/land_page.h"

namespace pvw {
namespace {

constexpr double feetInMetre = 3.28084, metresInMile = 1609.344;

// Sizes of a brush: coarse steps, since nobody measures with it.
std::string feetText(double metres) {
  // Rounded to whole steps of 50 ft: 100 m is 328.08 ft, 6.56 steps, so 7 steps and "350 ft".
  return std::to_string(std::lround(metres * feetInMetre / 50) * 50) + " ft";
}
// Kilometres start at 1000 m. Miles start at 1609 m, just short of a full mile, so that 1609 m
// reads "1.0 mi" and 1600 m still reads "5250 ft".
std::string brushSizeText(double metres, bool imperial) {
  if (imperial) return metres >= 1609 ? pv::formatNumber("%.1f mi", metres / metresInMile) : feetText(metres);
  return metres >= 1000 ? pv::formatNumber("%.1f km", metres / 1000)
                        : std::to_string(std::lround(metres)) + " m";
}

// The first bound that is not reached decides, so the order of the lines matters and a bound
// belongs to the band above it: exactly 5 % gets the colour of 5 to 8. From -1 up to 2 % counts as
// level, and steeper descents share one colour.
Colour gradeColour(double percent) {
  if (percent < -1) return {0.361f, 0.561f, 0.859f, 1};
  if (percent < 2) return {0.420f, 0.698f, 0.451f, 1};
  if (percent < 5) return {0.878f, 0.780f, 0.302f, 1};
  if (percent < 8) return {0.929f, 0.561f, 0.251f, 1};
  if (percent < 12) return {0.859f, 0.302f, 0.251f, 1};
  return {0.600f, 0.322f, 0.722f, 1};
}

// Over at least 100 m and ten samples, short of the road's end.
double gradeAt(const TileStudioView& view, std::size_t from, std::size_t count) {
  const std::vector<float>& distance = view.profileDistance;
  // Needs count of at least 1, or count - 1 wraps around; drawProfile returns before it gets here
  // with fewer than two samples. With samples 5 m apart the start at from + 10 is only 50 m away
  // and the loop goes on to from + 20. With 20 m between them it stays at from + 10.
  std::size_t to = std::min(from + 10, count - 1);
  while (to + 1 < count && distance[to] < distance[from] + 100) ++to;
  // At the last sample "to" equals "from" and the run is 0. The floor of 1 m keeps the division
  // defined, and the grade there comes out as 0.
  const float run = std::max(distance[to] - distance[from], 1.0f);
  return 100 * (view.profileHeight[to] - view.profileHeight[from]) / run;
}

void drawProfile(const LandPage& page, const UiRect& rect) {
  const std::vector<float>&distance = page.view.profileDistance, &height = page.view.profileHeight;
  const float s = page.impl.scale;
  page.impl.fillRoundRect(rect, 8 * s, faded(listRowColour, 0.5f));
  // Both lists are read by the same index, so only the part they share is used. gradeAt gets this
  // count too and stays inside it.
  const std::size_t count = std::min(distance.size(), height.size());
  // With fewer than two samples, or no length, just the empty plate remains.
  if (count < 2 || distance[count - 1] <= 0) return;

  const auto [lowest, highest] =
      std::minmax_element(height.begin(), height.begin() + static_cast<std::ptrdiff_t>(count));
  constexpr float leastRange = 30;  // metres: a flat road looks flat
  // The floor also keeps the division below from meeting a zero. A road with 6 m between its
  // lowest and highest point fills a fifth of the height, 6 / 30.
  const float range = std::max(*highest - *lowest, leastRange), length = distance[count - 1];
  // One bar for every two units of width, and at least one, since share and the bar width divide
  // by it.
  const int bars = std::max(1, static_cast<int>(rect.w / (2 * s)));
  // Stays outside the loop: the bars run from start to end, so the sample only moves forward and
  // the profile is walked once, however many bars there are.
  std::size_t sample = 0;
  for (int bar = 0; bar < bars; ++bar) {
    const float share = static_cast<float>(bar) / static_cast<float>(bars);
    while (sample + 1 < count && share * length > distance[sample + 1]) ++sample;
    // Leaves 2 units at the foot and 2 at the top: the lowest sample still shows as a thin bar,
    // and the highest ends 2 units below the plate's edge.
    const float tall = (height[sample] - *lowest) / range * (rect.h - 4 * s) + 2 * s;
    // Half a pixel more than its share, so that neighbouring bars overlap and rounding opens no
    // gaps between them.
    const float wide = std::max(rect.w / static_cast<float>(bars) + 0.5f, 1.0f);
    page.impl.fillRoundRect({rect.x + share * rect.w, rect.y + rect.h - tall, wide, tall}, 0,
                            gradeColour(gradeAt(page.view, sample, count)));
  }
}

}  // namespace

void drawShapePanel(LandPage& page) {
  const TileStudioView& view = page.view;
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  // Paints the background, so it has to come before the controls. The height is a fixed number and
  // must grow with the rows below: the last one ends at 174 + 40 = 214 units.
  const UiRect panel = page.panel(250);
  const float x = panel.x + 16 * s, y = panel.y, width = panel.w - 32 * s;

  constexpr std::string_view brushes[] = {"Raise", "Lower", "Smooth", "Flatten"};
  const int brush = landPills(impl, brushes, view.brush, {x, y + 14 * s, width, 44 * s});
  if (brush >= 0) page.ask("brush", brush);

  // Equal ways of the slider are equal factors.
  double size = std::log(view.size);
  // The ends are logarithms like the value, and the answer goes back through exp. From 100 to 200
  // m is then as long a way as from 200 to 400 m. It needs sizes above zero.
  const ToolRange sizes = {std::log(brushSizes.least), std::log(brushSizes.most)};
  // The slider moves the local copy. The label is made from the view, so it follows once the
  // studio has taken over the new size.
  if (landSlider(impl, "Size · " + brushSizeText(view.size, page.frame.imperial), size, sizes, x, y + 70 * s,
                 width))
    page.ask("size", -1, std::exp(size));
  double strength = view.strength;
  // The bounds belong to the upper word: 0.3 is "medium" and 0.7 is "strong".
  const char* word = strength < 0.3 ? "gentle" : strength < 0.7 ? "medium" : "strong";
  if (landSlider(impl, std::string("Strength · ") + word, strength, brushStrengths, x, y + 122 * s, width))
    page.ask("strength", -1, strength);

  viewToggle(page, {x, y + 174 * s, 160 * s, 40 * s});
  const std::string heights = "Highest " + pv::heightTextPlain(view.highest, page.frame.imperial) +
                              " · lowest " + pv::heightTextPlain(view.lowest, page.frame.imperial) +
                              " · hills drawn ×2";
  // Starts right of the toggle: its 160 units and a gap of 16.
  impl.label(heights, x + 176 * s, y + 184 * s, {.size = 13.5f * s, .maxWidth = width - 176 * s},
             faded(ink, 0.8f));
}

void drawRoadPanel(LandPage& page) {
  const TileStudioView& view = page.view;
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const float withRoad = view.roadNote.empty() ? 318 : 340;
  // Has to be known before anything is drawn, as the background comes first. It repeats the steps
  // of y below: with a road and nothing to say, 70 + 186 + 40 for the buttons is 296, and 22 units
  // stay free under them. A note adds 22 here and there, a message 24. Change both places
  // together.
  const UiRect panel = page.panel((view.roadReady ? withRoad : 200) + (view.roadMessage.empty() ? 0 : 24));
  const float x = panel.x + 16 * s, width = panel.w - 32 * s;
  const auto line = [&](const std::string& text, float y, Colour colour) {
    impl.label(text, x, y, {.size = 13 * s, .maxWidth = width}, colour);
  };

  constexpr std::string_view modes[] = {"Draw", "Move a point", "Erase"};
  // The place of a label is the number of its mode, both for the chosen pill and for what is
  // asked, so the labels must keep the order of the enum.
  const int mode =
      landPills(impl, modes, static_cast<int>(view.roadMode), {x, panel.y + 14 * s, width, 44 * s});
  if (mode >= 0) page.ask("roadMode", mode);

  float y = panel.y + 70 * s;
  if (view.roadReady) {
    roadFigures(page, {"Distance", "Climbing", "Steepest"}, x, y, width);
    drawProfile(page, {x, y + 54 * s, width, 56 * s});
    line("Let go any time: the next piece carries on from the nearer end.", y + 118 * s, faded(ink, 0.7f));
    // The switch keeps no state of its own. A click asks for the opposite of what the view says,
    // and the switch turns when the view does.
    if (landSwitch(impl, "Loop (end joins the start)", view.loop, {x, y + 142 * s, width, 40 * s}))
      page.ask("loop", view.loop ? 0 : 1);
    y += 186 * s;
    if (!view.roadNote.empty()) {
      line(view.roadNote, y, accent);
      y += 22 * s;
    }
  } else {
    // The paragraph answers the height it took, so the buttons move down when the text wraps into
    // more lines.
    y += impl.paragraph(
             "Draw the road with the mouse, in as many pieces as you like: each piece carries on from the "
             "nearer end. It follows the land and is graded to a rideable slope. Drawing back to the start "
             "closes a loop.",
             x, y, width, 14 * s, faded(ink, 0.8f)) +
         12 * s;
  }
  if (!view.roadMessage.empty()) {
    line(view.roadMessage, y, accent);
    y += 24 * s;
  }
  const float half = (width - 8 * s) / 2;
  // Without a road the pill keeps its place, but it is faded and takes no clicks.
  if (landPill(impl, "Clear the road", {x, y, half, 40 * s}, {.enabled = view.roadReady}))
    page.ask("clearRoad");
  viewToggle(page, {x + half + 8 * s, y, half, 40 * s});
}

void drawTreesPanel(LandPage& page) {
  const TileStudioView& view = page.view;
  Ui::Impl& impl = page.impl;
  const float s = impl.scale;
  const bool painting = view.treeMode == TreeMode::paint;
  // The 100 units between the two heights are those that the kinds and the density add to y below.
  const UiRect panel = page.panel(painting ? 330 : 230);
  const float x = panel.x + 16 * s, width = panel.w - 32 * s;
  float y = panel.y + 10 * s;

  if (landSwitch(impl, "Grow automatically (" + view.landLabel + ")", view.autoTrees, {x, y, width, 42 * s}))
    page.ask("auto", view.autoTrees ? 0 : 1);
  constexpr std::string_view modes[] = {"Paint", "Erase"};
  const int mode = landPills(impl, modes, static_cast<int>(view.treeMode), {x, y + 48 * s, width, 42 * s});
  if (mode >= 0) page.ask("treeMode", mode);
  y += 100 * s;

  if (painting) {
    constexpr std::string_view kinds[] = {"broadleaf", "conifer", "mixed", "shrubs"};
    constexpr std::string_view labels[] = {"Broadleaf", "Conifer", "Mixed", "Shrubs and meadow"};
    // An unknown kind gives 4, one past the last pill, and then none is selected. kinds and labels
    // go together by index: one is sent, the other shown.
    const int chosen = static_cast<int>(std::ranges::find(kinds, view.treeKind) - kinds);
    const int kind = landPills(impl, labels, chosen, {x, y, width, 40 * s}, 13.5f);
    // The kind travels as text; index and value keep their defaults.
    if (kind >= 0) page.ask("treeKind", -1, 0, kinds[kind]);
    double density = view.density;
    const char* word = density < 0.45 ? "sparse" : density < 0.75 ? "medium" : "thick";
    if (landSlider(impl, std::string("Density · ") + word, density, treeDensities, x, y + 50 * s, width))
      page.ask("density", -1, density);
    y += 100 * s;
  }

  double size = view.treeSize;
  // Metres are cut to whole ones, not rounded: 7.9 shows as "7 m".
  const std::string sizeText =
      page.frame.imperial ? feetText(size) : std::to_string(static_cast<int>(size)) + " m";
  if (landSlider(impl, "Size · " + sizeText, size, treeSizes, x, y, width)) page.ask("treeSize", -1, size);
  y += 52 * s;

  // The later lines win: a share above zero replaces the first text, and while the trees are not
  // ready neither of them is shown.
  std::string forest = "No forest yet.";
  if (view.forestShare > 0)
    forest = "Forest on " + std::to_string(std::lround(100 * view.forestShare)) +
             " % of the land · phones get a lighter version";
  if (!view.treesReady) forest = "Working out where the forest grows…";
  impl.label(forest, x, y + 10 * s, {.size = 13.5f * s, .maxWidth = width - 176 * s}, faded(ink, 0.8f));
  viewToggle(page, {x + width - 160 * s, y, 160 * s, 40 * s});
}

}  // namespace pvw
