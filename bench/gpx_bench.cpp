/*
 * Times two steps of importing a route: reading the recording's text and building a stage from it.
 * makeRecording computes the text from sines, so each run gets the same input. Both readers go
 * through one shared string and throw if the number of points is wrong. The stage is built by the
 * same function twice, once as it is and once with the thread held on one processor.
 */
#include <benchmark/benchmark.h>
#include <expat.h>
#include <sched.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <string>

#include "pv/base/text.h"
#include "pv/route/gpx_import.h"
#include "pv/route/gpx_reader.h"
#include "pv/stage/road_stage.h"
#include "pv/stage/scene.h"

// The largest recording that is read, against the same points read with expat; the stage of the longest road,
// against the same work on one processor.
namespace {

constexpr int mostPoints = 400'000;

// A road that winds to the north-east for 390 km.
std::string makeRecording(int points) {
  std::string text = "<?xml version=\"1.0\"?>\n<gpx><trk><name>Long way</name><trkseg>\n";
  // The length stays 390 km whatever the number of points: 400,000 of them lie 0.975 m apart,
  // 20,000 lie 19.5 m apart.
  const double stepM = 390'000.0 / points, metresPerDegree = 111'194.9;
  double latitude = 44, longitude = 3;
  for (int i = 0; i < points; ++i) {
    const double along = i * stepM;
    // In radians from north, so the cosine goes to the latitude and the sine to the longitude. The
    // middle value of 0.8 is about 46 degrees, north-east.
    const double heading = 0.8 + std::sin(along / 900) + 0.5 * std::sin(along / 7000);
    latitude += stepM * std::cos(heading) / metresPerDegree;
    // Degrees of longitude shrink with the cosine of the latitude, which is about 0.7 here.
    longitude += stepM * std::sin(heading) / metresPerDegree / 0.7;
    text += pv::formatString("<trkpt lat=\"%.6f\" lon=\"%.6f\"><ele>%.1f</ele></trkpt>\n", latitude,
                             longitude, 700 + 300 * std::sin(along / 4000));
  }
  return text + "</trkseg></trk></gpx>\n";
}

const std::string& recording() {
  static const std::string text = makeRecording(mostPoints);
  return text;
}

void readOurs(benchmark::State& state) {
  for (auto _ : state) {
    const pv::GpxParse file = pv::parseGpx(recording());
    if (file.trackPoints.size() != mostPoints) throw std::runtime_error("points are missing");
  }
}
BENCHMARK(readOurs)->Name("gpx_read/ours")->Unit(benchmark::kMillisecond);

// Expat calls plain functions and hands them the reader as a pointer. The text gathered since the
// last opening tag waits here until its element ends.
struct ExpatReader {
  std::vector<pv::GpxPoint> points;
  std::string text;

  static void XMLCALL start(void* self, const char* name, const char** attributes) {
    auto& reader = *static_cast<ExpatReader*>(self);
    reader.text.clear();
    if (std::strcmp(name, "trkpt") != 0) return;
    pv::GpxPoint& point = reader.points.emplace_back();
    // Names and values alternate in one list that ends with a null pointer.
    for (; *attributes; attributes += 2) {
      if (std::strcmp(*attributes, "lat") == 0) point.lat = std::strtod(attributes[1], nullptr);
      if (std::strcmp(*attributes, "lon") == 0) point.lon = std::strtod(attributes[1], nullptr);
    }
  }
  static void XMLCALL end(void* self, const char* name) {
    auto& reader = *static_cast<ExpatReader*>(self);
    // The height belongs to the point opened last, so an ele has to stand inside a trkpt, as it
    // does in the recording.
    if (std::strcmp(name, "ele") == 0) reader.points.back().ele = std::strtod(reader.text.c_str(), nullptr);
  }
  static void XMLCALL characters(void* self, const char* text, int count) {
    // Appended, because expat may deliver one text in several pieces: 703.1 could come as 70 and
    // 3.1.
    static_cast<ExpatReader*>(self)->text.append(text, static_cast<std::size_t>(count));
  }
};

void readWithExpat(benchmark::State& state) {
  for (auto _ : state) {
    ExpatReader reader;
    const XML_Parser parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &reader);
    XML_SetElementHandler(parser, ExpatReader::start, ExpatReader::end);
    XML_SetCharacterDataHandler(parser, ExpatReader::characters);
    const auto result = XML_Parse(parser, recording().data(), static_cast<int>(recording().size()), 1);
    XML_ParserFree(parser);
    if (result != XML_STATUS_OK || reader.points.size() != mostPoints)
      throw std::runtime_error("expat reads it differently");
  }
}
BENCHMARK(readWithExpat)->Name("gpx_read/expat")->Unit(benchmark::kMillisecond);

void buildStage(benchmark::State& state) {
  // Imported once, before the loop, and shared with the run on one processor.
  static const pv::ImportedRoute route = pv::importGpxRoute(makeRecording(20'000), "");
  for (auto _ : state) benchmark::DoNotOptimize(pv::buildRouteStage(route, pv::Json()));
}
BENCHMARK(buildStage)->Name("road_stage/ours")->Unit(benchmark::kMillisecond);

void buildStageOnOneProcessor(benchmark::State& state) {
  cpu_set_t before, one;
  // The 0 stands for the calling thread. Threads it starts afterwards inherit its processors, so
  // they are held to the same one.
  sched_getaffinity(0, sizeof before, &before);
  CPU_ZERO(&one);
  CPU_SET(sched_getcpu(), &one);
  sched_setaffinity(0, sizeof one, &one);
  buildStage(state);
  // Gives back the former processors, or the benchmarks that follow in this process would be held
  // to one as well.
  sched_setaffinity(0, sizeof before, &before);
}
BENCHMARK(buildStageOnOneProcessor)->Name("road_stage/one processor")->Unit(benchmark::kMillisecond);

}  // namespace
