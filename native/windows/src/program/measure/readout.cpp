#include "program/measure/readout.h"

#include <algorithm>
#include <cmath>

#include "picture/frame_statistics.h"
#include "platform/clock.h"
#include "program/app.h"
#include "program/events/riding_together.h"
#include "program/measure/performance.h"
#include "program/session_log.h"
#include "pv/base/frame_times.h"
#include "pv/base/text.h"
#include "pv/base/version.h"

namespace pvw {
namespace {

constexpr double lineSeconds = 0.5, recordSeconds = 10, benchRecordSeconds = 1;

double rounded(double value, double steps) {
  return std::round(value * steps) / steps;
}

struct Figures {
  double frameMs, fps;
  platform::gpu::MemoryUse memory;
  PassStats drawn;
  const Targets& targets;
};

// For the interface, which shows the ride's own figures elsewhere.
std::string interfaceLine(const App& app, const Figures& now) {
  return pv::formatString(
             "%.1f ms  %.0f fps  ·  GPU %.1f ms  ·  UI %.2f ms  ·  %ux%u → %ux%u ×%d  ·  VRAM %.0f / %.0f MB "
             " ·  %.1fM tris  %d draws%s%s  ·  v%s",
             now.frameMs, now.fps, app.graphics.frameTimer.lastMs(), app.readout.uiMs.value(),
             now.targets.width, now.targets.height, app.graphics.window.width, app.graphics.window.height,
             now.targets.msaaSamples, static_cast<double>(now.memory.usedMB),
             static_cast<double>(now.memory.budgetMB), static_cast<double>(now.drawn.triangles) / 1e6,
             now.drawn.draws, app.run.vsync ? "" : "  ·  no vsync",
             app.graphics.device.software ? "  ·  SOFTWARE" : "", pv::appVersion) +
         performanceLine(app);
}

std::string plainLine(const App& app, const Figures& now) {
  const pv::Ride& ride = app.rideState;
  return pv::formatString(
      "%4.1f MS %3.0f FPS  GPU %4.1f MS  %uX%u > %uX%u X%d  VRAM %.0f/%.0f MB   %5.2f KM %4.1f KM/H %4.0f W "
      "%+5.1f %%  %.1fM TRIS %d DRAWS%s%s  V%s",
      now.frameMs, now.fps, app.graphics.frameTimer.lastMs(), now.targets.width, now.targets.height,
      app.graphics.window.width, app.graphics.window.height, now.targets.msaaSamples,
      static_cast<double>(now.memory.usedMB), static_cast<double>(now.memory.budgetMB), ride.distanceM / 1000,
      ride.speedKmh, ride.powerW, ride.gradient, static_cast<double>(now.drawn.triangles) / 1e6,
      now.drawn.draws, ride.paused ? "  PAUSED" : "", app.graphics.device.software ? "  SOFTWARE" : "",
      pv::appVersion);
}

void addRideFigures(const App& app, pv::Json& record) {
  const pv::Ride& ride = app.rideState;
  record.set("grade", rounded(ride.gradient, 10));
  record.set("gradeTrainer", rounded(app.rideSession.trainerGrade() * 100, 10))
      .set("w", std::round(ride.powerW));
}

void addPictureFigures(const App& app, pv::Json& record) {
  const Targets& targets = app.renderer->targets;
  const PixelSize window = app.graphics.window;
  const PassStats drawn = totalOf(app.renderer->drawStats);
  const platform::gpu::MemoryUse memory = app.graphics.device.gpu.memory();
  record.set("calls", drawn.draws).set("tris", app.readout.mostTriangles).set("instances", drawn.instances);
  record.set("scale", rounded(static_cast<double>(targets.width) / std::max(1u, window.width), 100));
  record.set("window", pv::formatString("%ux%u", window.width, window.height));
  record.set("vramMB", memory.usedMB).set("vramBudgetMB", memory.budgetMB);
  record.set("fullscreen", app.window->fullScreen()).set("kmh", rounded(app.rideState.speedKmh, 10));
  record.set("camera", pv::formatString("%ux%u msaa%d", targets.width, targets.height, targets.msaaSamples));
  record.set("note", app.run.vsync ? "vsync" : "no vsync");
}

pv::Json figuresRecord(App& app, const pv::FrameStats& frames) {
  Readout& readout = app.readout;
  pv::Json record = pv::Json::object();
  record.set("d", std::round(app.rideState.distanceM)).set("fps", rounded(frames.fps, 10));
  record.set("p50", rounded(frames.p50, 10)).set("p95", rounded(frames.p95, 10));
  record.set("p99", rounded(frames.p99, 10)).set("max", rounded(frames.max, 10));
  record.set("over33", frames.over33).set("cpu", rounded(readout.cpuMs.value(), 10));
  const auto gpuMs = app.graphics.frameTimer.takeMean();
  record.set("gpu", gpuMs ? pv::Json(rounded(*gpuMs, 10)) : pv::Json());
  record.set("ui", readout.uiMs.count > 0 ? pv::Json(rounded(readout.uiMs.value(), 100)) : pv::Json());
  addRideFigures(app, record);
  addPictureFigures(app, record);
  refreshDisplayStats(app, record);
  return record;
}

}  // namespace

void resetReadout(App& app, double now) {
  Readout& readout = app.readout;
  readout.rideStart = readout.recordMade = now;
  readout.frames = 0;
  readout.mainMs = platform::threadMs();
  readout.pictureMs = app.graphics.device.gpu.processorUse();
  readout.lineMade = 0;
  readout.frameMs.clear();
  readout.runFrameMs.clear();
  readout.cpuMs = readout.uiMs = readout.runUiMs = {};
  readout.mostTriangles = 0;
  app.graphics.frameTimer.takeMean();
}

void beginMeasuredFrame(App& app, double seconds) {
  Readout& readout = app.readout;
  if (readout.frames > 0) {
    readout.frameMs.push_back(seconds * 1000);
    if (app.options.benchSeconds > 0) readout.runFrameMs.push_back(seconds * 1000);
  }
  app.graphics.frameTimer.beginFrame();
}

void refreshReadout(App& app, double seconds, double now) {
  Readout& readout = app.readout;
  readout.lineSeconds.add(seconds);
  if (now - readout.lineMade <= lineSeconds) return;
  readout.lineMade = now;
  const double frameMs = readout.lineSeconds.value() * 1000;
  readout.lineSeconds = {};
  const Figures figures = {.frameMs = frameMs,
                           .fps = 1000 / std::max(0.01, frameMs),
                           .memory = app.graphics.device.gpu.memory(),
                           .drawn = totalOf(app.renderer->drawStats),
                           .targets = app.renderer->targets};
  readout.text = app.run.uiOn ? interfaceLine(app, figures) : plainLine(app, figures);
}

void endMeasuredFrame(App& app, double cpuSeconds) {
  Readout& readout = app.readout;
  app.graphics.frameTimer.endFrame();
  readout.frames++;
  readout.cpuMs.add(cpuSeconds * 1000);
  readout.mostTriangles = std::max(readout.mostTriangles, totalOf(app.renderer->drawStats).triangles);
  if (!app.run.uiOn) return;
  readout.uiMs.add(app.ui.drawMs);
  readout.runUiMs.add(app.ui.drawMs);
}

void recordFigures(App& app, double now) {
  Readout& readout = app.readout;
  const bool bench = app.options.benchSeconds > 0;
  const double seconds = now - readout.recordMade;
  if (seconds < (bench ? benchRecordSeconds : recordSeconds)) return;
  const pv::FrameStats frames = pv::frameTimeStats(readout.frameMs, seconds);
  const pv::Json record = figuresRecord(app, frames);
  if (bench)
    readout.records.push(record);
  else
    app.log.event("fps", record);
  logRoomFigures(app, frames.fps);
  sendLogAtIntervals(app, now);
  if (app.run.phase == Phase::riding)
    app.window.showRide(app.knownRoads.titleOf(app.stage->worldId), frames.fps);
  readout.frameMs.clear();
  readout.cpuMs = readout.uiMs = {};
  readout.mostTriangles = 0;
  readout.recordMade = now;
}

}  // namespace pvw
