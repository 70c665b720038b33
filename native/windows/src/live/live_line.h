#pragma once
#include <cstdint>
#include <span>

#include "platform/media.h"
#include "platform/secure_socket.h"
#include "pv/rtmp/session.h"

namespace pvw {

// The encoders of a stream and what they have said about it. They outlive a broken connection.
struct StreamEncoders {
  platform::VideoEncoder video;
  platform::AudioEncoder audio;
  pv::Bytes sps, pps;  // the last ones, for the next connection's beginning
};

// The rate that the line bears: down by a third when it is behind, back in steps when it has been calm.
class StreamRate {
 public:
  explicit StreamRate(int fullKbps) : full_(fullKbps), current_(fullKbps) {}

  int kbps() const { return current_; }
  bool full() const { return current_ == full_; }
  bool reducedSince(double time) const { return reducedAt_ > time; }
  bool reduce(double now);  // whether it changed; a step takes a while to show
  bool raise(double now);   // whether it changed; for every turn
  void connected(double now) { raisedAt_ = now; }

 private:
  int full_, current_;
  double reducedAt_ = -100, raisedAt_ = -100;
};

// One connection to the streaming server. Used by the stream's thread.
class LiveLine {
 public:
  LiveLine(const pv::rtmp::Endpoint& endpoint, const std::string& key, const pv::rtmp::MediaInfo& media)
      : session(endpoint, key, media) {}

  platform::SecureSocket socket;
  pv::rtmp::Session session;

  [[nodiscard]] bool pump();  // bytes in and out; false when the connection is over
  void hangUp();              // says goodbye, for 0.2 seconds at most
  bool dropping() const { return dropping_; }

  void begin(StreamEncoders& encoders, double now);
  void sendPicture(StreamEncoders& encoders, StreamRate& rate, std::span<const unsigned char> planes,
                   double time, double now);
  void sendSilence(StreamEncoders& encoders, double now);  // up to now

 private:
  void sendUnits(StreamEncoders& encoders, std::span<const unsigned char> encoded, std::uint32_t timeMs,
                 double now, StreamRate& rate);

  pv::Bytes buffer_;
  double connectedAt_ = 0;
  std::int64_t soundFrames_ = 0;
  bool configured_ = false;  // the server knows the pictures' parameters
  bool dropping_ = true;     // until there is room again, and a key picture
};

}  // namespace pvw
