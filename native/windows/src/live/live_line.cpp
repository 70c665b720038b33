#include "live/live_line.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <thread>

#include "pv/rtmp/h264.h"

namespace pvw {
namespace {

using platform::AudioEncoder;

constexpr double calmSeconds = 15, stepSeconds = 3;
// How much of the stream may wait on its way before the rate goes down, and before pictures are left out.
constexpr double slowSeconds = 0.5, jammedSeconds = 2;

std::uint32_t milliseconds(double seconds) {
  return static_cast<std::uint32_t>(std::max(0.0, seconds * 1000));
}

}  // namespace

bool StreamRate::reduce(double now) {
  if (now - reducedAt_ < stepSeconds) return false;
  current_ = std::max(full_ * 3 / 10, current_ * 7 / 10);
  reducedAt_ = now;
  return true;
}

bool StreamRate::raise(double now) {
  if (full() || now - reducedAt_ <= calmSeconds || now - raisedAt_ <= calmSeconds) return false;
  current_ = std::min(full_, current_ * 12 / 10);
  raisedAt_ = now;
  return true;
}

bool LiveLine::pump() {
  buffer_.clear();
  const bool open = socket.receive(buffer_);
  if (!buffer_.empty()) session.onReceived(buffer_);  // the last words tell why it ended
  socket.write(session.takeOutput());
  return open && socket.flush();
}

void LiveLine::hangUp() {
  session.close();
  socket.write(session.takeOutput());
  for (int i = 0; i < 20 && socket.flush() && socket.unsentBytes() > 0; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

void LiveLine::begin(StreamEncoders& encoders, double now) {
  connectedAt_ = now;
  session.sendAudioConfig(pv::rtmp::aacConfiguration(AudioEncoder::sampleRate, AudioEncoder::channels));
  encoders.video.askForKeyPicture();
  const pv::Bytes configuration = pv::rtmp::avcConfiguration(encoders.sps, encoders.pps);
  configured_ = !configuration.empty();
  if (configured_) session.sendVideoConfig(configuration);
}

void LiveLine::sendPicture(StreamEncoders& encoders, StreamRate& rate, std::span<const unsigned char> planes,
                           double time, double now) {
  buffer_.clear();
  const std::uint32_t timeMs = milliseconds(time - connectedAt_);
  encoders.video.encode(planes, timeMs, buffer_);
  if (!buffer_.empty()) sendUnits(encoders, buffer_, timeMs, now, rate);
}

void LiveLine::sendUnits(StreamEncoders& encoders, std::span<const unsigned char> encoded,
                         std::uint32_t timeMs, double now, StreamRate& rate) {
  const pv::rtmp::AccessUnit picture = pv::rtmp::splitAccessUnit(encoded);
  const bool hasParameters = !picture.sps.empty() && !picture.pps.empty();
  const auto same = [](const pv::Bytes& known, pv::rtmp::Unit unit) {
    return std::ranges::equal(known, unit);
  };
  if (hasParameters && !(configured_ && same(encoders.sps, picture.sps) && same(encoders.pps, picture.pps))) {
    encoders.sps.assign(picture.sps.begin(), picture.sps.end());
    encoders.pps.assign(picture.pps.begin(), picture.pps.end());
    session.sendVideoConfig(pv::rtmp::avcConfiguration(picture.sps, picture.pps));
    configured_ = true;
  }

  const double waitingSeconds = static_cast<double>(socket.unsentBytes()) * 8 / 1000 / rate.kbps();
  const bool slow = waitingSeconds > slowSeconds;
  if (slow && rate.reduce(now)) encoders.video.setKbps(rate.kbps());
  if (waitingSeconds > jammedSeconds) dropping_ = true;
  if (dropping_ && (slow || !picture.keyframe)) {
    if (!slow) encoders.video.askForKeyPicture();
    return;
  }
  if (!configured_ || picture.units.empty()) return;
  dropping_ = false;
  using Picture = pv::rtmp::Session::Picture;
  session.sendVideo(timeMs, picture.keyframe ? Picture::Key : Picture::Between,
                    pv::rtmp::withLengths(picture.units));
}

void LiveLine::sendSilence(StreamEncoders& encoders, double now) {
  static constexpr std::array<std::int16_t, AudioEncoder::frameSamples* AudioEncoder::channels> silence = {};
  constexpr double frameSeconds = double(AudioEncoder::frameSamples) / AudioEncoder::sampleRate;
  for (; now - connectedAt_ >= soundFrames_ * frameSeconds; ++soundFrames_) {
    const pv::Bytes frame = encoders.audio.encode(silence);
    if (!frame.empty()) session.sendAudio(milliseconds(soundFrames_ * frameSeconds), frame);
  }
}

}  // namespace pvw
