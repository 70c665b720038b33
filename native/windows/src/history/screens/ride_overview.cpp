/*
 * Draws the overview tab of a ride: tiles with its figures on top, and below them charts of power,
 * heart rate and altitude over one shared time axis. The tiles mix values of the list row, which
 * are there at once, with metrics from the detail, which may come later or not at all. Their
 * number decides where the charts begin, so they are drawn first. RideCharts then stacks its
 * panels downwards with a running bottom edge, and the last panel gives the readout its horizontal
 * range. Without chart data a sentence says why.
 */
#include <algorithm>

#include "history/ride_rows.h"
#include "history/screens/charts.h"
#include "history/screens/ride_zones.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"

namespace pvw {
namespace {

struct Tile {
  const char* name;
  std::string value;
};

// The figures that the ride has; what it lacks takes no place.
std::vector<Tile> tilesOf(const RideRow& ride, const RideDetail* detail, bool imperial) {
  // Read when the detail is missing or not valid, so that the lines below need no null test.
  // Static, because metrics refers to it.
  static const pv::RideMetrics none;
  const pv::RideMetrics& metrics = detail && detail->metrics.valid ? detail->metrics : none;
  // Power worked out from an estimate doesn't count here: normalised power, intensity, variability
  // and class are left out for it.
  const bool power = metrics.hasPower && !metrics.estimated, moving = metrics.movingS > 0;
  // Moving time when it is known, otherwise the whole duration. The average speed further down
  // divides by the same seconds, so it fits the time shown.
  const double seconds = moving ? metrics.movingS : ride.durationS;
  // Joules are watts times seconds: without a measured value, 3600 s at 200 W give 720 kJ.
  const double work = metrics.workKj > 0 ? metrics.workKj : ride.durationS * ride.avgPowerW / 1000;
  // Metres per second times 3.6: 30000 m in 3600 s are 30 km/h, or 18.6 mph. Zero seconds give 0,
  // which also hides the speed tile.
  const double kmh = seconds > 0 ? ride.distanceM / seconds * 3.6 : 0;
  constexpr double kmPerMile = 1.609344;

  std::vector<Tile> tiles;
  // The value is built even when it isn't shown, so the text of a hidden tile must still be
  // harmless to make.
  const auto add = [&tiles](const char* name, const std::string& value, bool shown = true) {
    if (shown) tiles.push_back({name, value});
  };
  add("DISTANCE", pv::distanceText(ride.distanceM, imperial, 2));
  add(moving && !metrics.estimated ? "MOVING TIME" : "TIME", pv::clockText(seconds));
  add("CLIMBING", pv::heightText(ride.ascentM, imperial));
  // Load comes from the list row, so it is there before the detail has arrived.
  add(ride.metricsEstimated ? "LOAD (ESTIMATED)" : "LOAD", wholeText(ride.load), ride.hasMetrics);
  add("AVG POWER", wholeText(ride.avgPowerW) + " W", ride.avgPowerW > 0);
  add("NORMALISED POWER", wholeText(metrics.normalizedPowerW) + " W", power);
  add("INTENSITY", wholeText(metrics.intensityFactor * 100) + "%", power);
  add("MAX POWER", wholeText(ride.maxPowerW) + " W", ride.maxPowerW > 0);
  add("WORK", wholeText(work) + " kJ", ride.avgPowerW > 0 && ride.durationS > 0);
  add("VARIABILITY", pv::formatNumber("%.2f", metrics.variabilityIndex), power);
  add("CLASS", metrics.distributionClass, power && !metrics.distributionClass.empty());
  add("AVG HEART RATE", wholeText(ride.avgHrBpm) + " bpm", ride.avgHrBpm > 0);
  add("MAX HEART RATE", wholeText(metrics.maxHeartRate) + " bpm", metrics.maxHeartRate > 0);
  add("AVG CADENCE", wholeText(ride.avgCadenceRpm) + " rpm", ride.avgCadenceRpm > 0);
  add("AVG SPEED", pv::formatNumber(imperial ? "%.1f mph" : "%.1f km/h", imperial ? kmh / kmPerMile : kmh),
      kmh > 0);
  add("COASTING", pv::clockText(metrics.coastingS), metrics.coastingS > 0);
  return tiles;
}

// Answers the y below them.
float drawTiles(Ui::Impl& impl, const std::vector<Tile>& tiles, const UiRect& area) {
  constexpr std::size_t columns = 8;
  // Eight columns have seven gaps of 10 units, hence the 70.
  const float s = impl.scale, width = (area.w - 70 * s) / columns;
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    // The remainder gives the column and the quotient the row: tile 9 stands in the second column
    // of the second row.
    const UiRect tile{area.x + static_cast<float>(i % columns) * (width + 10 * s),
                      area.y + static_cast<float>(i / columns) * 84 * s, width, 74 * s};
    figure(impl, tiles[i].value, tiles[i].name, tile, {.size = 21});
  }
  // Rounds up to whole rows: 13 tiles give (13 + 7) / 8 = 2 rows, which is 168 units, and 6 more
  // before the charts.
  return area.y + static_cast<float>((tiles.size() + columns - 1) / columns) * 84 * s + 6 * s;
}

// This and feetText fix the unit, so that the value grid can be given a plain function of metres.
std::string metresText(double metres) {
  return pv::heightText(metres, false);
}
std::string feetText(double metres) {
  return pv::heightText(metres, true);
}

// The defaults serve a series without values: a range from 0 to 1 still gives a scale some height.
struct Extremes {
  float lowest = 0, highest = 1;
};
Extremes extremesOf(const std::vector<float>& values, float gap) {
  // Starts the wrong way round, so that the first value replaces both ends. If highest is still
  // below lowest after the loop, no value was found.
  Extremes found{1e9f, -1e9f};
  for (const float value : values) {
    // Values at or below gap are missing samples. The limit of -0.5 for power keeps 0 W as a real
    // value, while 0.5 for heart rate drops zeros.
    if (value <= gap) continue;
    found.lowest = std::min(found.lowest, value);
    found.highest = std::max(found.highest, value);
  }
  return found.highest < found.lowest ? Extremes() : found;
}

constexpr float titleHeight = 24;  // units of scale

// Lives for one frame and holds references, so the detail must outlast the call to draw. The order
// of the calls to next is the order of the panels on the screen.
class RideCharts {
 public:
  RideCharts(Ui::Impl& impl, const RideDetail& detail, const UiRect& area, bool imperial)
      : impl_(impl), detail_(detail), area_(area), imperial_(imperial) {}

  void draw() {
    const float s = impl_.scale;
    const bool power = detail_.metrics.hasPower, heartRate = detail_.metrics.hasHeartRate;
    // The shares of the charts that will be drawn. Dividing by their sum stretches them over the
    // room: all three add up to 1, while power and altitude add up to 0.76, so altitude gets about
    // 39% instead of 30%.
    const float shares = (power ? 0.46f : 0) + (heartRate ? 0.24f : 0) + 0.3f;
    // The 36 units pay for the gap of 8 after each panel, 24 with three charts, and for the time
    // labels at the foot.
    const float room = (area_.h - 36 * s) / shares;
    bottom_ = area_.y;
    if (power) drawPower(next(0.46f * room));
    if (heartRate) drawHeartRate(next(0.24f * room));
    drawAltitude(next(0.3f * room));
    // Needs at least one sample, as back on an empty vector is undefined; rideOverviewTab makes
    // sure of two.
    const double seconds = detail_.chartSampleIndex.back();
    // The altitude chart is always drawn and always last, so last_ is its plot and the labels
    // stand under the lowest panel.
    timeLabels(impl_, last_, seconds, bottom_ - 6 * s);
    // Comes last so that it lies over the finished charts.
    drawReadout(power, heartRate);
  }

 private:
  // The panel of the next chart; answers its plot.
  UiRect next(float height) {
    const float s = impl_.scale;
    impl_.fillRoundRect({area_.x, bottom_, area_.w, height}, 10 * s, faded(listRowColour, 0.6f));
    // Inside the panel, 64 units on the left are for the value labels and 8 stay free on the
    // right; the title takes 24 above and 6 remain below.
    last_ = {area_.x + 64 * s, bottom_ + titleHeight * s, area_.w - 72 * s, height - (titleHeight + 6) * s};
    bottom_ += height + 8 * s;
    return last_;
  }

  void title(const char* text, const UiRect& plot) {
    impl_.sectionLabel(text, plot.x, plot.y - 6 * impl_.scale, faded(ink, 0.62f));
  }

  int linesIn(const UiRect& plot) const {
    // About one grid line for 20 units of height: a plot 90 units high gets 4, and a tall one
    // stops at 6.
    return std::clamp(static_cast<int>(plot.h / (20 * impl_.scale)), 1, 6);
  }

  void drawPower(const UiRect& plot) {
    const float s = impl_.scale;
    // The top is at least a tenth above the FTP, so its line stays in the plot on an easy ride.
    // With an FTP of 250 and a highest value of 180 W the scale ends at 275.
    const ChartScale scale{
        plot, 0, std::max<double>(extremesOf(detail_.chartPower, -0.5f).highest, 1.1 * detail_.ftp)};
    valueGrid(impl_, scale, roundStep(scale.top, linesIn(plot)));
    seriesLine(impl_, scale, detail_.chartPower,
               {.colour = faded(accent, 0.45f), .width = 1, .fillAlpha = 0.22f});
    // Drawn over the fainter raw power, so that the smoothed line stays readable.
    seriesLine(impl_, scale, detail_.chartPower30s, {.colour = accent, .width = 1.8f});
    const float ftp = scale.y(detail_.ftp);
    impl_.fillRoundRect({plot.x, ftp, plot.w, std::max(s, 1.0f)}, 0, faded(ink, 0.35f));
    impl_.baselineLabel("FTP " + wholeText(detail_.ftp) + " W", plot.x + plot.w, plot.y - 6 * s,
                        {.size = 13 * s}, faded(ink, 0.6f), Align::Right);
    title("POWER", plot);
  }

  void drawHeartRate(const UiRect& plot) {
    const Extremes found = extremesOf(detail_.chartHeartRate, 0.5f);
    const ChartScale scale{plot, found.lowest - 5, found.highest + 3};
    valueGrid(impl_, scale, roundStep(scale.top - scale.bottom, linesIn(plot)));
    seriesLine(impl_, scale, detail_.chartHeartRate,
               {.colour = heartRateColour, .width = 1.8f, .gap = 0.5f, .blur = pointsIn(detail_, 15)});
    title("HEART RATE", plot);
  }

  void drawAltitude(const UiRect& plot) {
    const Extremes found = extremesOf(detail_.chartAltitude, -999);
    // At least 20 m above the lowest point, so that a flat ride doesn't look like a mountain:
    // heights from 100 to 104 m are drawn on a scale from 98 to 120.
    const ChartScale scale{plot, found.lowest - 2, std::max(found.highest, found.lowest + 20)};
    constexpr double metresPerFoot = 0.3048;
    const double unit = imperial_ ? metresPerFoot : 1;
    // The data stay in metres. For feet the range is divided by 0.3048, rounded to a step in feet
    // and turned back, so that the labels are round numbers in the unit shown.
    valueGrid(impl_, scale, roundStep((scale.top - scale.bottom) / unit, linesIn(plot)) * unit,
              imperial_ ? feetText : metresText);
    seriesLine(impl_, scale, detail_.chartAltitude,
               {.colour = faded(ink, 0.55f),
                .width = 1.4f,
                .fillAlpha = 0.22f,
                .gap = -999,
                .blur = pointsIn(detail_, 8)});
    title("ALTITUDE", plot);
  }

  void drawReadout(bool power, bool heartRate) {
    const float s = impl_.scale;
    const std::size_t count = detail_.chartSampleIndex.size();
    // One rectangle over all panels, so hovering any chart reads the same moment in each. The 8
    // units taken off are the gap after the last panel.
    const UiRect charts{last_.x, area_.y, last_.w, bottom_ - 8 * s - area_.y};
    if (count < 2 || !impl_.hovers(charts)) return;
    const ChartScale scale{charts};
    const std::size_t i = scale.indexAt(impl_.pointerX, count);
    // One index serves every series, so these vectors and the two of power must be as long as
    // chartSampleIndex.
    const float pulse = detail_.chartHeartRate[i], cadence = detail_.chartCadence[i],
                altitude = detail_.chartAltitude[i];
    // Missing samples are left out by their own limits: pulse must be above 0 and altitude above
    // -999, but a cadence of 0 is shown, since coasting is a real reading.
    readout(impl_, scale.x(i, count), charts, area_.y + 4 * s,
            joinDots({pv::clockText(detail_.chartSampleIndex[i]),
                      power ? pv::formatString("%.0f W (30 s %.0f W)", detail_.chartPower[i],
                                               detail_.chartPower30s[i])
                            : "",
                      heartRate && pulse > 0 ? wholeText(pulse) + " bpm" : "",
                      cadence >= 0 ? wholeText(cadence) + " rpm" : "",
                      altitude > -999 ? pv::heightText(altitude, imperial_) : ""},
                     "  ·  "));
  }

  Ui::Impl& impl_;
  const RideDetail& detail_;
  UiRect area_, last_;
  bool imperial_;
  float bottom_ = 0;
};

}  // namespace

void rideOverviewTab(Ui::Impl& impl, const RideRow& ride, const RideDetail* detail, const UiRect& area,
                     bool imperial) {
  const float s = impl.scale, top = drawTiles(impl, tilesOf(ride, detail, imperial), area);
  // Two samples at least, because a line and a time axis need a start and an end.
  if (detail && detail->chartsReady && detail->chartSampleIndex.size() > 1) {
    RideCharts(impl, *detail, {area.x, top, area.w, area.y + area.h - top}, imperial).draw();
    return;
  }
  // A null detail counts as waiting. Once loading has ended, the detail's message goes before the
  // general sentence.
  const bool waiting = !detail || detail->loading;
  impl.paragraph(waiting                   ? "Getting this ride’s file…"
                 : detail->message.empty() ? "This ride has no file, so there is no chart."
                                           : detail->message,
                 area.x, top + 10 * s, area.w, 17 * s, faded(ink, 0.6f));
}

}  // namespace pvw
