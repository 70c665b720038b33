/*
 * Ends a timed ride and turns its readings into a JSON file. benchIsOver watches the clock and
 * takes the picture; finishBench then builds the report, adds the measurements if there was a
 * ride, writes it and chooses the exit code. The averages rest on the start values and counters
 * kept in app.readout.
 */
#include "program/measure/bench.h"

#include <algorithm>
#include <cmath>

#include "picture/frame_statistics.h"
#include "platform/clock.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/measure/performance.h"
#include "program/measure/report.h"
#include "pv/base/file.h"
#include "pv/base/frame_times.h"

namespace pvw {
namespace {

// The exit code when no ride was running at the end and the run has no other error to give.
constexpr int worldNeverReady = 3;

// steps is the number of parts in one unit: 100 keeps two decimals, so 16.678 becomes 16.68.
double rounded(double value, double steps) {
  return std::round(value * steps) / steps;
}

// Reads the back buffer, so it has to run before that picture is presented. A failure only leaves
// a note and does not change the exit code.
void takeShot(App& app) {
  const std::string& path = app.options.shotPath;
  Picture picture{.width = app.graphics.window.width, .height = app.graphics.window.height, .rgba = {}};
  if (!app.graphics.readBack(app.graphics.device.surface.backBuffer(), picture.rgba) ||
      !writePicture(path, picture))
    say("note: cannot write " + path);
}

// Of one picture, and of the processor: unlike seconds it hardly depends on what else the machine does. Without a
// graphics card a picture takes about as long as the device's thread plus the pixels' share of each processor.
pv::Json processorTimes(const App& app) {
  const Readout& readout = app.readout;
  const platform::gpu::ProcessorUse now = app.graphics.device.gpu.processorUse(), before = readout.pictureMs;
  // The counters run on, so the start values are subtracted first: 1200 ms more over 600 frames
  // gives 2 ms each. At least one frame is assumed, which avoids dividing by zero.
  const auto each = [&](double ms) { return rounded(ms / std::max(readout.frames, 1), 100); };
  return pv::Json::object()
      .set("main", each(platform::threadMs() - readout.mainMs))
      .set("device", each(now.deviceMs - before.deviceMs))
      .set("pixels", each(now.pixelsMs - before.pixelsMs));
}

pv::Json benchSection(const App& app, double seconds) {
  const pv::FrameStats frames = pv::frameTimeStats(app.readout.runFrameMs, seconds);
  const pv::Ride& ride = app.rideState;
  pv::Json json = pv::Json::object();
  json.set("seconds", rounded(seconds, 10)).set("frames", frames.frames).set("fps", rounded(frames.fps, 10));
  json.set("meanMs", rounded(frames.meanMs, 100)).set("p50", rounded(frames.p50, 100));
  json.set("p95", rounded(frames.p95, 100)).set("p99", rounded(frames.p99, 100));
  json.set("max", rounded(frames.max, 100)).set("over33", frames.over33);
  json.set("cpuMs", processorTimes(app));
  json.set("vsync", app.run.vsync).set("tearing", app.graphics.device.tearing);
  json.set("power", ride.powerW).set("distance", std::round(ride.distanceM)).set("laps", ride.laps);
  return json.set("note", app.graphics.device.software
                              ? "software rasteriser (WARP): a smoke test, not a performance measurement"
                              : "hardware adapter");
}

void addMeasurements(App& app, pv::Json& report) {
  PassTimer& passes = app.graphics.passes;
  // Comes before runAverages and frame() are read below, so that they include the passes collected
  // here.
  passes.collectAll();
  const Readout& readout = app.readout;
  report.set("bench", benchSection(app, platform::nowSeconds() - readout.rideStart));
  report.set("frame", frameStatistics(app.renderer->drawStats).set("samples", readout.records));
  report.set("perf", renderStatsJson(app, passes.runAverages()).set("frames", passes.frame()));
  report.set("ui", uiReport(app)
                       .set("meanMs", rounded(readout.runUiMs.value(), 1000))
                       .set("frames", readout.runUiMs.count));
}

// False when there is no file afterwards, or one that tells of an error.
bool writeBench(const App& app, const pv::Json& report) {
  const std::string path = app.options.outPath.empty() ? "bench.json" : app.options.outPath;
  pv::makeParentDirs(path);
  // The file is written before "ok" is looked at, so a failed run still leaves its report. A
  // missing "ok" counts as false.
  const bool ok = pv::writeFile(path, report.dump(2)) && report["ok"].asBool().value_or(false);
  say((ok ? "bench written: " : "bench FAILED: ") + path);
  return ok;
}

}  // namespace

bool benchIsOver(App& app, double now) {
  const double length = app.options.benchSeconds;
  // A length of zero or less means no bench. With 30 seconds and a start at 100, this turns true
  // at 130.
  if (length <= 0 || now - app.readout.rideStart < length) return false;
  if (!app.options.shotPath.empty()) takeShot(app);
  return true;
}

int finishBench(App& app, int code) {
  if (app.options.benchSeconds <= 0) return code;
  // The renderer is tested too because addMeasurements reads its drawStats.
  const bool ridden = app.run.phase == Phase::riding && app.renderer;
  pv::Json report = diagnosticsReport(app, "bench");
  if (ridden) addMeasurements(app, report);
  const bool written = writeBench(app, report);
  // After a ride, a failed report gives 1 whatever code was. Without one, the file is still
  // written, but its outcome is ignored: code stands, or 3 if it was 0.
  if (ridden) return written ? code : 1;
  return code != 0 ? code : worldNeverReady;
}

}  // namespace pvw
