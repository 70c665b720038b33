#include "program/session_log.h"

#include <algorithm>

#include "picture/device_description.h"
#include "platform/clock.h"
#include "platform/crash.h"
#include "platform/folders.h"
#include "program/app.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "toolbox/rider_file.h"
#include "toolbox/servers.h"

namespace pvw {
namespace {

bool sendsByItself(const Options& options) {
  if (options.report) return true;
  return *servers::updateFeed && !options.noReport && options.benchSeconds <= 0;
}

// A run without an interface opens no rider, but his choice holds there too.
bool riderAgrees(const App& app) {
  if (app.run.uiOn) return app.rider.settings().diagnostics;
  return readRiderSettings(readRiderFile("settings.json")).diagnostics;
}

// They stay, and come again at the next start, until the backend has taken a document that told of them.
void markDeliveredCrashes(App& app) {
  if (app.sessionLog.crashes.empty() || app.log.sender.delivered() == 0) return;
  markCrashReportsSent(app.sessionLog.crashes);
  app.sessionLog.crashes.clear();
}

}  // namespace

void startSessionLog(App& app) {
  const PixelSize window = app.graphics.window;
  app.sessionLog.intervalSent = platform::nowSeconds();
  app.sessionLog.maySend = sendsByItself(app.options);
  app.log.enabled = app.sessionLog.maySend && riderAgrees(app);
  for (JobQueue* queue : {&app.worker, &app.loader, &app.stageWork})
    queue->onFailure([&log = app.log](const std::string& text) { log.error("background work: " + text); });
  app.log.sender.connect(app.options.apiBase, app.options.offline);
  app.log.startSession(pv::joinPath(platform::dataRoot(), "PelvantirData"),
                       describeDevice(app.graphics.device, static_cast<int>(window.width),
                                      static_cast<int>(window.height), app.window->refreshRate()));
  platform::setCrashSession(app.log.sessionId());
  if (app.options.benchSeconds > 0) return;

  app.sessionLog.crashes = logCrashReports(app.log);
  const auto count = static_cast<int>(app.sessionLog.crashes.size());
  if (count == 0) return;
  say(pv::formatString("%d crash report%s from an earlier run %s", count, count == 1 ? "" : "s",
                       app.log.enabled ? "go out with the diagnostics" : "kept (diagnostics are off)"));
  sendLog(app, "crash");
}

void sendLog(App& app, const std::string& reason) {
  markDeliveredCrashes(app);
  app.log.send(reason);
}

void sendLogAtIntervals(App& app, double now) {
  constexpr double intervalSeconds = 20;
  if (now - app.sessionLog.intervalSent < intervalSeconds) return;
  app.sessionLog.intervalSent = now;
  sendLog(app, "interval");
}

void reportProblem(App& app, const UiAction& action) {
  app.log.addNote(action.text, app.run.phase == Phase::riding);
  app.sessionLog.noteDocument = app.log.sendNote();
  app.sessionLog.noteRequest = action.request;
}

void answerNote(App& app) {
  if (app.sessionLog.noteDocument == 0) return;
  const LogSender::Outcome outcome = app.log.sender.outcomeOf(app.sessionLog.noteDocument);
  if (outcome == LogSender::Outcome::waiting) return;
  app.sessionLog.noteDocument = 0;
  const RequestNumber request = app.sessionLog.noteRequest;
  if (outcome != LogSender::Outcome::delivered)
    return app.ui.refuse(request, "Your note could not be sent. Check the connection and try again.");
  app.ui.done(request, "Thanks: your note was sent with this session's diagnostics (device " +
                           app.log.installId().substr(0, 6) + ").");
}

void endSessionLog(App& app, double deadline) {
  app.log.sender.waitIdle(std::max(0.0, deadline - platform::nowSeconds()));
  markDeliveredCrashes(app);
  app.log.sender.stop();
}

}  // namespace pvw
