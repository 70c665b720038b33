#pragma once
#include <string_view>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

struct App;
class CaptureRun;

// One screen of the program as a picture: how to get there, with data that lives in memory and never touches
// the rider's files.
//
// To add screens: put their rows into a function of a file here
//
//   std::vector<ScreenCapture> roadCaptures() {
//     return {{.name = "gpx-roads", .sampleData = true, .setUp = showSampleRoads}};
//   }
//
// and the line FAMILY(roadCaptures) into families.inc. Then look at the pictures, also small and in miles:
//   pelvantir --offline --capture out/x.png --capture-screen gpx-roads --size 640x400 --units imperial
struct ScreenCapture {
  std::string_view name;  // as typed after --capture-screen
  bool sampleData = false;
  // Opens the page or sheet. The interface has started and drawn nothing yet; three frames are drawn
  // afterwards. False: there will be no picture, and the errors say why.
  bool (*setUp)(CaptureRun& run, App& app) = nullptr;
  // What only this screen has to say in its report. Called at the end, also when there is no picture.
  void (*describe)(const App& app, pv::Json& report) = nullptr;
};

std::vector<ScreenCapture> allScreenCaptures();

// For the screens of riding together: which dialog is open, and the ride that it is about.
void describeRoom(const App& app, pv::Json& report);

}  // namespace pvw
