#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "picture/drawn_ride.h"
#include "platform/gpu.h"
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

// As the name says: JPEG for .jpg, else PNG.
[[nodiscard]] bool writePicture(const std::string& path, const Picture& picture);

// The program draws one picture without a window, leaves it as a file with a report beside it, and ends:
// the steps that all captures share. Takes the place of the frame loop on the main thread.
class CaptureRun {
 public:
  CaptureRun(App& app, CaptureChecks checks) : app_(app), checks_(checks) {}
  ~CaptureRun();

  // --- before the picture. False: the errors say why ---

  [[nodiscard]] bool startRenderer();
  [[nodiscard]] bool startInterface();  // on a target of the picture's size; all fetches run on this thread
  [[nodiscard]] bool loadWorld();       // and puts the rider on its road, at the speed that was asked for

  // --- drawing ---

  // As many frames as the options say, a sixtieth of a second each. A --bench time is ridden before, unseen.
  // Pinned: from a fixed point.
  void drawRide(const std::optional<PinnedCamera>& pinned = {});

  // The world of the options, ridden for these frames. The interface lies over it from now on, on its ride
  // page.
  [[nodiscard]] bool overRide();
  // What drawRide has drawn lies behind the interface from now on.
  void overWorld() { overRide_ = true; }
  // Back to the start page, as when a ride ends. False when the graphics could not begin anew.
  [[nodiscard]] bool leaveRide();
  // Interface frames, until what moves on a page has come to rest and what it asked for is there.
  void settle(int frames = 3);
  // Into the field that has the focus, once an interface frame has drawn it.
  void type(std::string_view text);

  // --- the picture and the end ---

  void takeFrame();      // the world alone
  void takeInterface();  // what settle has drawn
  void takePicture(const platform::gpu::Texture& drawn);
  bool written() const { return written_; }

  // Writes the report beside the picture, says how it went and answers the exit code.
  int finish(pv::Json report);

 private:
  void ride(double seconds);
  void drawRideFrame(const PictureSwitches& switches);
  void take(bool read, const Picture& picture);

  App& app_;
  CaptureChecks checks_;
  platform::gpu::Texture target_;  // of the interface
  bool overRide_ = false;
  bool written_ = false;
};

// "out/frame.json" for "out/frame.png".
std::string reportPath(const std::string& picturePath);

// Whether a sample of the pixels has one colour; a world or a page never does.
bool isFlatColour(std::span<const std::uint8_t> rgba);

}  // namespace pvw
