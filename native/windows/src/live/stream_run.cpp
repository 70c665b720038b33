#include "live/stream_run.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <thread>

#include "live/live_line.h"
#include "live/stream_board.h"
#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/rtmp/picture.h"
#include "pv/rtmp/stream_key.h"

namespace pvw {
namespace {

using platform::nowSeconds;
using pv::rtmp::Session;
using State = LiveView::State;
using Health = LiveView::Health;

constexpr double connectSeconds = 10;
constexpr double publishSeconds = 12;  // for the server to accept the stream
constexpr double measureSeconds = 2;
constexpr int mostRetries = 8;

// Whether the whole time has passed.
bool waitFor(double seconds, const std::stop_token& stop) {
  const double end = nowSeconds() + seconds;
  while (!stop.stop_requested()) {
    const double left = end - nowSeconds();
    if (left <= 0) return true;
    std::this_thread::sleep_for(std::chrono::duration<double>(std::min(left, 0.05)));
  }
  return false;
}

class StreamRun {
 public:
  StreamRun(const StreamPlan& plan, StreamBoard& board, const std::stop_token& stop)
      : plan_(plan), board_(board), stop_(stop), rate_(plan.kbps) {}

  // Empty after a stop, else why it is over.
  std::string run() {
    const auto endpoint = pv::rtmp::parseRtmpUrl(plan_.server);
    if (!endpoint) return "The server address is not an rtmp:// or rtmps:// address";
    std::string error;
    if (!encoders_.video.open(plan_.width, plan_.height, plan_.kbps, error) || !encoders_.audio.open(error))
      return error;
    for (int failed = 0; !stop_.stop_requested();) {
      if (failed > mostRetries) return std::string("The connection to ") + streamingService + " was lost";
      if (failed > 0 && !pauseBefore(failed)) break;
      const Attempt attempt = connect(*endpoint, error);
      if (attempt == Attempt::refused) return error;
      failed = attempt == Attempt::wasLive ? 1 : failed + 1;
    }
    return "";
  }

 private:
  enum class Attempt { failed, wasLive, refused };

  bool pauseBefore(int attempt) {
    board_.change([](StreamProgress& progress) {
      progress.state = State::Reconnecting;
      progress.health = Health::Poor;
    });
    return waitFor(std::min(1 << (attempt - 1), 32), stop_);
  }

  Attempt connect(const pv::rtmp::Endpoint& endpoint, std::string& error) {
    LiveLine line(
        endpoint, plan_.key,
        {.width = plan_.width, .height = plan_.height, .videoKbps = double(plan_.kbps), .audioKbps = 128});
    using Security = platform::SecureSocket::Security;
    if (!line.socket.connect(endpoint.host, endpoint.port, endpoint.secure ? Security::Tls : Security::Plain,
                             connectSeconds, stop_)) {
      return Attempt::failed;
    }
    if (!publish(line)) {
      if (line.session.state() != Session::State::Failed) return Attempt::failed;
      const std::string reason = " (" + line.session.error() + ")";
      const bool badKey = reason.find("BadName") != reason.npos || reason.find("publish") != reason.npos;
      error = badKey ? streamingService + (" refused the stream key" + reason)
                     : "The server refused the stream" + reason;
      return Attempt::refused;
    }
    stayLive(line);
    if (line.session.state() != Session::State::Failed) return Attempt::wasLive;
    error = "The server stopped the stream (" + line.session.error() + ")";
    return Attempt::refused;
  }

  bool publish(LiveLine& line) {
    line.session.start();
    const double end = nowSeconds() + publishSeconds;
    bool open = true;
    while (open && line.session.state() != Session::State::Publishing) {
      if (line.session.state() == Session::State::Failed || stop_.stop_requested() || nowSeconds() >= end)
        return false;
      open = line.pump();
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return open;
  }

  // Until the connection is over or the stream is to stop.
  void stayLive(LiveLine& line) {
    const double begun = nowSeconds();
    board_.change([&](StreamProgress& progress) {
      progress.state = State::Live;
      if (progress.liveSince == 0) progress.liveSince = begun;
      progress.message.clear();
    });
    board_.dropFrames();
    line.begin(encoders_, begun);
    rate_.connected(begun);
    measuredAt_ = begun;
    measuredBytes_ = line.session.bytesOut();
    while (line.session.state() == Session::State::Publishing) {
      std::optional<StreamFrame> frame = board_.take(stop_);
      if (stop_.stop_requested()) return line.hangUp();
      const double now = nowSeconds();
      if (frame) {
        if (frame->time >= begun) {
          pv::rtmp::makePlanes(frame->rgba, {frame->width, frame->height}, {plan_.width, plan_.height},
                               planes_);
          line.sendPicture(encoders_, rate_, planes_, frame->time, now);
        }
        board_.giveBack(std::move(*frame));
      }
      line.sendSilence(encoders_, now);
      if (!line.pump()) return;
      if (rate_.raise(now)) encoders_.video.setKbps(rate_.kbps());
      measure(line.session, now);
    }
  }

  void measure(const Session& session, double now) {
    if (now - measuredAt_ < measureSeconds) return;
    const double kbps = (session.bytesOut() - measuredBytes_) * 8 / 1000.0 / (now - measuredAt_);
    measuredAt_ = now;
    measuredBytes_ = session.bytesOut();
    board_.change([&](StreamProgress& progress) {
      progress.kbps = kbps;
      progress.health = rate_.reducedSince(now - 5) ? Health::Poor
                        : rate_.full()              ? Health::Good
                                                    : Health::Fair;
    });
  }

  const StreamPlan& plan_;
  StreamBoard& board_;
  const std::stop_token& stop_;
  StreamEncoders encoders_;
  StreamRate rate_;
  pv::Bytes planes_;
  double measuredAt_ = 0;
  std::uint64_t measuredBytes_ = 0;
};

}  // namespace

void runStream(const StreamPlan& plan, StreamBoard& board, const std::stop_token& stop) {
  // Its encoders are large: not on this thread's stack.
  const std::string failure = std::make_unique<StreamRun>(plan, board, stop)->run();
  if (failure.empty()) return;
  // The server's own words stand in it, and may repeat the key.
  const std::string text =
      pv::truncateCodePoints(pv::validUtf8(pv::rtmp::maskKeyInText(failure, plan.key)), 200);
  board.change([&](StreamProgress& progress) {
    progress.state = State::Failed;
    progress.message = text;
  });
}

}  // namespace pvw
