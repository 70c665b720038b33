#pragma once
#include <string>
#include <vector>

#include "toolbox/crash_records.h"
#include "ui/outcomes.h"

namespace pvw {

struct App;
struct UiAction;

// When the session's log goes out, and which crash records wait for that. Main thread.
struct SessionLog {
  std::vector<CrashReport> crashes;  // of earlier runs, in the log but not yet with the backend
  bool maySend = false;              // by itself, when the rider agrees
  double intervalSent = 0;           // seconds; the last regular send
  int noteDocument = 0;              // holds the rider's note whose end is still open; 0: none
  RequestNumber noteRequest = 0;     // of the sheet that sent it
};

// Names the session, describes the machine and takes in the crashes of earlier runs.
void startSessionLog(App& app);

// Does nothing while the log is off.
void sendLog(App& app, const std::string& reason);
void sendLogAtIntervals(App& app, double now);

// The rider's note goes out whether the log is on or off; answerNote tells how that went.
void reportProblem(App& app, const UiAction& action);
void answerNote(App& app);

// Waits until the deadline for the upload that is on its way; then nothing goes out any more.
void endSessionLog(App& app, double deadline);

}  // namespace pvw
