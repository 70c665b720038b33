#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "pv/base/file.h"

// Pictures and sound made small enough to send. An encoder belongs to one thread.
namespace platform {

// H.264 at a constant rate and 30 pictures a second, each a byte stream with start codes. Pictures come out
// in the order in which they went in, with a key picture every two seconds at least.
class VideoEncoder {
 public:
  VideoEncoder();
  ~VideoEncoder();

  // False with a text for the rider. Sides are even.
  [[nodiscard]] bool open(int width, int height, int kbps, std::string& error);
  // A picture in planes: width × height of brightness, then blueness and redness, a quarter of that each.
  // Appends what comes out: nothing when the picture was left out to keep the rate.
  void encode(std::span<const unsigned char> planes, std::int64_t timeMs, pv::Bytes& out);
  void setKbps(int kbps);
  void askForKeyPicture();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// AAC of 48,000 Hz in stereo at 128 kbit/s, as bare frames.
class AudioEncoder {
 public:
  static constexpr int sampleRate = 48000, channels = 2, frameSamples = 1024;

  AudioEncoder();
  ~AudioEncoder();

  [[nodiscard]] bool open(std::string& error);
  // frameSamples for each channel, left and right in turn.
  pv::Bytes encode(std::span<const std::int16_t> samples);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace platform
