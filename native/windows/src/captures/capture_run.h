#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pvw {

struct App;

// What a kind of capture looks at besides the errors of the run.
struct CaptureChecks {
  bool flatColour = true;
  bool lostDevice = true;
  bool firstErrorLine = true;  // on the standard error stream when it failed
};

struct Picture {
  std::uint32_t width = 0, height = 0;
  std::vector<std::uint8_t> rgba;  // packed rows
};

// The program draws one picture without a window, leaves it as a PNG file with a report beside it, and ends:
// the steps that all captures share. Lives on the main thread in place of the frame loop.
class CaptureRun {
 public:
  CaptureRun(App& app, CaptureChecks checks) : app_(app), checks_(checks) {}

  // --- before the picture. False: the errors say why ---

  [[nodiscard]] bool startRenderer(std::uint32_t width, std::uint32_t height);
  [[nodiscard]] bool loadWorld();  // and puts the rider on its road, at the speed that was asked for

  // --- drawing ---

  // The ride, as many frames as the options say, one sixtieth of a second each. after is called behind each.
  template <typename After>
  void drawRide(After after) {
    for (int i = 0; i < frameCount(); i++) {
      drawRideFrame(i);
      after();
    }
  }
  void drawRide() {
    drawRide([] {});
  }

  // --- the picture and the end ---

  // Writes the file and looks at the picture.
  void take(bool read, const Picture& picture);
  bool written() const { return written_; }

  // Writes the report beside the picture, says how it went and answers the exit code.
  int finish(pv::Json report);

 private:
  int frameCount() const;
  void drawRideFrame(int number);

  App& app_;
  CaptureChecks checks_;
  bool written_ = false;
};

// "out/frame.json" for "out/frame.png".
std::string reportPath(const std::string& picturePath);

// Whether a sample of the pixels has one colour; a world or a page never does.
bool isFlatColour(std::span<const std::uint8_t> rgba);

}  // namespace pvw
