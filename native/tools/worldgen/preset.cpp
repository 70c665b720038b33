#include "worldgen/preset.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "shared/noise.h"

namespace worldgen {
namespace {
using pv::double3;
constexpr double pi = 3.14159265358979;

// Controls are written as x, z, height.
struct Control {
  double x, z, height;
};

template <std::size_t count>
std::vector<double3> toPoints(const Control (&controls)[count]) {
  std::vector<double3> points;
  for (const Control& c : controls) points.push_back({c.x, c.height, c.z});
  return points;
}

constexpr Control sixGap[] = {
    {0, 0, 541},       {320, -50, 530},    {640, 40, 524},     {980, -20, 529},    {1280, -190, 541},
    {1380, -460, 560}, {1230, -680, 576},  {1000, -730, 590},  {900, -840, 601},   {1040, -950, 613},
    {1320, -980, 631}, {1440, -1100, 644}, {1330, -1230, 658}, {1000, -1270, 678}, {680, -1400, 694},
    {370, -1500, 672}, {20, -1440, 644},   {-240, -1560, 620}, {-520, -1460, 602}, {-680, -1200, 614},
    {-570, -930, 630}, {-730, -680, 641},  {-700, -400, 619},  {-480, -200, 591},  {-220, -60, 564}};

// Both stages of the valley in one line: they meet in the point 3560, −120.
constexpr Control marlValley[] = {
    {-4700, 300, 398},  {-4250, 180, 399},  {-3800, 330, 401},  {-3380, 160, 400},  {-2950, -60, 402},
    {-2500, 40, 403},   {-2050, 260, 401},  {-1600, 210, 403},  {-1200, -40, 405},  {-800, -180, 404},
    {-400, -60, 406},   {0, 140, 407},      {420, 110, 406},    {820, -120, 409},   {1200, -230, 411},
    {1600, -90, 410},   {1980, 90, 412},    {2400, 60, 414},    {2800, -120, 417},  {3200, -210, 421},
    {3560, -120, 424},  {3900, 20, 433},    {4230, 20, 450},    {4420, -200, 472},  {4330, -470, 494},
    {4100, -620, 516},  {4010, -800, 531},  {4140, -930, 545},  {4400, -960, 567},  {4560, -1090, 586},
    {4470, -1240, 601}, {4200, -1310, 624}, {3980, -1450, 646}, {3960, -1680, 666}, {4120, -1890, 688},
    {4060, -2130, 711}, {3840, -2280, 728}, {3560, -2340, 727}, {3280, -2480, 714}, {3000, -2520, 698},
    {2700, -2420, 688}, {2400, -2480, 684}};
// Out of a wooded valley in bends, over the treeline, through a saddle and down to the high meadows behind
// it.
constexpr Control highSaddle[] = {
    {-2600, 700, 1486},  {-2250, 620, 1492},  {-1900, 700, 1500},  {-1550, 640, 1512},  {-1230, 500, 1528},
    {-920, 480, 1547},   {-620, 560, 1568},   {-330, 520, 1590},   {-180, 330, 1608},   {-330, 160, 1626},
    {-620, 120, 1648},   {-880, 10, 1668},    {-900, -190, 1684},  {-680, -290, 1702},  {-390, -270, 1723},
    {-110, -330, 1745},  {60, -500, 1763},    {-60, -690, 1781},   {-320, -760, 1801},  {-560, -880, 1821},
    {-600, -1090, 1837}, {-410, -1250, 1855}, {-140, -1300, 1874}, {130, -1370, 1890},  {380, -1500, 1900},
    {620, -1650, 1899},  {880, -1720, 1888},  {1150, -1690, 1872}, {1420, -1740, 1855}, {1700, -1850, 1840}};
constexpr int hallowBridge = 20;  // the control where the first stage ends

std::vector<double3> lakeControls() {
  std::vector<double3> points;
  for (int i = 0; i < 26; ++i) {
    const double a = 2 * pi * i / 26;
    const double hill = 1 - std::abs(a - 4.5) / 0.9;  // the one climb away from the water
    const double height = 412 + 4 * std::sin(4 * a) + 46 * pv::smoothstep01(static_cast<float>(hill));
    points.push_back({(1150 + 130 * std::sin(3 * a + 0.6) + 70 * std::sin(5 * a + 2)) * std::cos(a), height,
                      (760 + 110 * std::sin(2 * a + 1.1) + 60 * std::sin(7 * a + 0.4)) * std::sin(a)});
  }
  return points;
}

Road randomRoad(std::uint32_t seed, double height) {
  tools::Random random(seed);
  float size[8], phase[8];
  for (int k = 0; k < 8; ++k) {
    size[k] = k < 5 ? random.between(20, 190) / static_cast<float>(k + 1) : random.between(8, 26);
    phase[k] = random.unit() * static_cast<float>(2 * pi);
  }
  std::vector<double3> points;
  for (int i = 0; i < 28; ++i) {
    const double a = 2 * pi * i / 28;
    double radius = 1100, y = height;
    for (int k = 0; k < 5; ++k) radius += size[k] * std::sin((k + 2) * a + phase[k]);
    for (int k = 5; k < 8; ++k) y += size[k] * std::sin((k - 4) * a + phase[k]);
    points.push_back({radius * std::cos(a), y, radius * std::sin(a)});
  }
  return roadThrough(points, true, 0, 28);
}

Preset sixGapPreset() {
  Preset p;
  p.id = "six-gap-choestoe";
  p.title = "Six Gap · Choestoe";
  p.location = "Southern Appalachians";
  p.blurb = "A quiet loop over two wooded gaps, with a long view at the top of the first.";
  p.climbs = {"Choestoe Gap", "Owl Gap"};
  p.road = roadThrough(toPoints(sixGap), true, 0, 25);
  p.seed = 11;
  p.streamAt = 700;
  p.cobblesAt = 800;
  p.animals = true;
  p.venue = true;
  p.latitude = 34.79, p.longitude = -83.92;
  return p;
}

Preset lakePreset() {
  Preset p;
  p.id = "td-banff-water-start";
  p.title = "Banff · Lake road";
  p.location = "Canadian Rockies";
  p.blurb = "Once around the lake, the water beside you nearly all the way and mountains behind it.";
  p.climbs = {"Boathouse Hill"};
  p.road = roadThrough(lakeControls(), true, 0, 26);
  p.seed = 23;
  p.lake = p.venue = p.animals = true;
  p.shift = 20480;
  p.latitude = 51.18, p.longitude = -115.57;
  return p;
}

Preset marlPreset(bool second) {
  const std::vector<double3> controls = toPoints(marlValley);
  const int last = static_cast<int>(controls.size()) - 1;
  Preset p;
  p.id = second ? "marl-valley-2" : "marl-valley-1";
  p.title =
      second ? "Marl Valley 2: Hallow Bridge to Kestrel Pass" : "Marl Valley 1: Old Mill to Hallow Bridge";
  p.location = "Marl Valley";
  p.blurb = second ? "Out of the valley in wide bends, over Kestrel Pass and down to the high meadows."
                   : "Flat and fast along the valley floor, between meadows and woods.";
  if (second) p.climbs = {"Kestrel Pass"};
  p.road = roadThrough(controls, false, second ? hallowBridge : 0, second ? last : hallowBridge);
  p.roadsNearby = {roadThrough(controls, false, second ? 0 : hallowBridge, second ? hallowBridge : last)};
  p.seed = 37;
  p.venue = second;
  p.animals = true;
  p.lift = second ? 0.5 : 0;
  p.latitude = 46.71, p.longitude = 11.42;
  p.collection = "marl-valley";
  p.stage = second ? "2" : "1";
  return p;
}

Preset saddlePreset() {
  Preset p;
  p.id = "sample-pass";
  p.title = "High Saddle";
  p.location = "Eastern Alps";
  p.blurb = "Through larch woods to the alps above them, and over a pass at 1900 m.";
  p.climbs = {"High Saddle"};
  const std::vector<double3> controls = toPoints(highSaddle);
  p.road = roadThrough(controls, false, 0, static_cast<int>(controls.size()) - 1);
  p.seed = 53;
  p.painted = p.animals = true;
  p.mountainsWithin = 1700;
  p.treeline = 1790;
  p.alpsAt = {700, 6300, 6790};
  p.latitude = 47.05, p.longitude = 12.85;
  return p;
}
}  // namespace

RoadsBeyond roadsBeyond(const Preset& preset) {
  if (preset.road.closed) return {};
  // Where a neighbour goes on, it is his road.
  const auto leadsOn = [&](RoadEnd at) {
    constexpr double joined = 5;
    constexpr std::ptrdiff_t seenM = 120;
    const bool start = at == RoadEnd::start;
    const double3 end = start ? preset.road.points.front() : preset.road.points.back();
    for (const Road& road : preset.roadsNearby) {
      const std::vector<double3>& points = road.points;
      const double3 meets = start ? points.back() : points.front();
      if (std::hypot(meets.x - end.x, meets.z - end.z) > joined || std::ssize(points) <= seenM) continue;
      return start ? Road{{points.end() - seenM - 1, points.end()}}
                   : Road{{points.begin(), points.begin() + seenM + 1}};
    }
    return beyond(preset.road, at);
  };
  return {leadsOn(RoadEnd::start), leadsOn(RoadEnd::finish)};
}

std::vector<std::string> shippedWorlds() {
  return {"six-gap-choestoe", "td-banff-water-start", "marl-valley-1", "marl-valley-2", "sample-pass"};
}

std::optional<Preset> findPreset(std::string_view id, std::uint32_t seed) {
  Preset preset;
  if (id == "six-gap-choestoe") {
    preset = sixGapPreset();
  } else if (id == "td-banff-water-start") {
    preset = lakePreset();
  } else if (id == "marl-valley-1" || id == "marl-valley-2") {
    preset = marlPreset(id.back() == '2');
  } else if (id == "sample-pass") {
    preset = saddlePreset();
  } else {
    return {};
  }
  if (seed != 0) {
    preset.road = randomRoad(seed, preset.road.points[0].y);
    preset.roadsNearby.clear();
    preset.seed = seed;
  }
  return preset;
}

bool addFeature(Preset& preset, std::string_view name) {
  const std::size_t middle = preset.road.points.size() / 2;
  if (name == "stream") {
    preset.streamAt = std::min<std::size_t>(700, middle);
  } else if (name == "cobbles") {
    preset.cobblesAt = std::min<std::size_t>(800, middle);
  } else if (name == "animals") {
    preset.animals = true;
  } else if (name == "venue") {
    preset.venue = true;
  } else if (name == "painted") {
    preset.painted = true;
  } else {
    return false;
  }
  return true;
}

void makeShort(Preset& preset, bool loop) {
  const double height = preset.road.points[0].y;
  std::vector<double3> ring;
  for (int i = 0; i < 10; ++i) {
    const double a = 2 * pi * i / 10, radius = 190 + 18 * std::sin(2 * a);
    ring.push_back({radius * std::cos(a), height + 4 * std::sin(a), radius * std::sin(a)});
  }
  preset.road = loop ? roadThrough(ring, true, 0, 10) : firstMetres(preset.road, 1200);
  preset.farLand = 1000;
  preset.streamAt = 0;  // it would meet the loop twice
}

}  // namespace worldgen
