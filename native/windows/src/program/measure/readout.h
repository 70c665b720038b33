#pragma once
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "pv/base/json.h"

namespace pvw {

struct App;

// What a ride measures of its own frames: for the line of figures on the screen, the log and the bench file.
// Main thread.
struct Readout {
  std::string text;  // the line; new twice a second

  double rideStart = -1;                  // when the first frame of the ride was due; -1 before any ride
  int frames = 0;                         // since then
  double mainMs = 0;                      // of processor time, that the main thread had used by then
  platform::gpu::ProcessorUse pictureMs;  // and the picture's threads

  struct Mean {
    double sum = 0;
    int count = 0;
    void add(double value) {
      sum += value;
      count++;
    }
    double value() const { return count > 0 ? sum / count : 0; }
  };
  Mean lineSeconds;  // of the frames since the line was made
  double lineMade = 0;

  // Since the last record of figures.
  std::vector<double> frameMs;
  Mean cpuMs, uiMs;
  std::int64_t mostTriangles = 0;
  double recordMade = 0;

  // Of a whole measured run.
  std::vector<double> runFrameMs;
  Mean runUiMs;
  pv::Json records = pv::Json::array();  // one a second
};

// A ride begins. Its first frame is not measured: it makes what the others find ready.
void resetReadout(App& app, double now);

// The steps of a ride's frame, in this order. seconds: since the last one.
void beginMeasuredFrame(App& app, double seconds);
void refreshReadout(App& app, double seconds, double now);  // before the interface is drawn
void endMeasuredFrame(App& app, double cpuSeconds);         // before the picture is shown
void recordFigures(App& app, double now);                   // after it, when it is time for a record

}  // namespace pvw
