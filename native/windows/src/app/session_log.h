#pragma once
#include <string>
#include <vector>

#include "diagnostics/crash_records.h"

namespace pvw {

struct App;

// When the session's log goes out, and which crash records wait for that. Main thread.
struct SessionLog {
  std::vector<CrashReport> crashes;  // of earlier runs, in the log but not yet with the backend
  double intervalSent = 0;           // seconds; the last regular send
  int noteDocument = 0;              // holds the rider's note whose end is still open; 0: none
};

// Names the session, describes the machine and takes in the crashes of earlier runs.
void startSessionLog(App& app);

// Does nothing while the log is off.
void sendLog(App& app, const std::string& reason);
void sendLogAtIntervals(App& app, double now);

// The rider's note goes out whether the log is on or off; showNoteOutcome tells how that went.
void reportProblem(App& app, const std::string& note);
void showNoteOutcome(App& app, double now);

// Waits until the deadline for the upload that is on its way; then nothing goes out any more.
void endSessionLog(App& app, double deadline);

}  // namespace pvw
