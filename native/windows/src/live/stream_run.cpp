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
constexpr int mostRetries = 8;  // of a stream that was never live: two minutes
constexpr double mostAwaySeconds =
    600;  // for one that was: a server may need long to miss the old connection
constexpr int mostHangUps = 2;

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
    bool everLive = false;
    double lostAt = 0;
    for (int failed = 0, hangUps = 0; !stop_.stop_requested();) {
      if (everLive ? nowSeconds() - lostAt > mostAwaySeconds : failed > mostRetries)
        return !error.empty()             ? error
               : everLive || plan_.goesOn ? std::string("The connection to ") + streamingService + " was lost"
                                          : "The server did not answer. Check its address.";
      if (failed > 0 && !pauseBefore(failed)) break;
      error.clear();
      const Attempt attempt = connect(*endpoint, error);
      if (attempt == Attempt::stopped) return error;
      if (attempt == Attempt::wasLive) {
        everLive = true;
        lostAt = nowSeconds();
        failed = 1;
        continue;
      }
      ++failed;
      if (everLive || plan_.goesOn) continue;  // the server may still hold the old connection
      if (attempt == Attempt::refused || (attempt == Attempt::hungUp && ++hangUps == mostHangUps))
        return error;
    }
    return "";
  }

 private:
  // hungUp: without a word, which is how many servers refuse. stopped: by the server, while live.
  enum class Attempt { failed, hungUp, refused, wasLive, stopped };

  bool pauseBefore(int attempt) {
    board_.change([](StreamProgress& progress) {
      progress.state = State::Reconnecting;
      progress.health = Health::Poor;
    });
    return waitFor(std::min(1 << (attempt - 1), 32), stop_);
  }

  Attempt connect(const pv::rtmp::Endpoint& endpoint, std::string& error) {
    auto connection = std::make_unique<LiveLine>(
        endpoint, plan_.key,
        pv::rtmp::MediaInfo{
            .width = plan_.width, .height = plan_.height, .videoKbps = double(plan_.kbps), .audioKbps = 128});
    LiveLine& line = *connection;
    using Security = platform::SecureSocket::Security;
    if (!line.socket.connect(endpoint.host, endpoint.port, endpoint.secure ? Security::Tls : Security::Plain,
                             connectSeconds, stop_)) {
      if (line.socket.refusal().empty()) return Attempt::failed;
      error = "No stream: " + line.socket.refusal();  // short: a row of the pause menu shows it
      return Attempt::refused;
    }
    if (last_) last_->socket.abort();
    last_ = std::move(connection);
    if (!publish(line)) {
      if (line.session.state() != Session::State::Failed) return hangUp(line.session.told(), error);
      const std::string reason = serversWords(line.session);
      const bool badKey = reason.find("BadName") != reason.npos || reason.find("publish") != reason.npos;
      error = badKey ? streamingService + (" refused the stream key" + reason)
                     : "The server refused the stream" + reason;
      return Attempt::refused;
    }
    stayLive(line);
    if (line.session.state() != Session::State::Failed) return Attempt::wasLive;
    error = "The server stopped the stream" + serversWords(line.session);
    return Attempt::stopped;
  }

  // They may repeat the key.
  std::string serversWords(const Session& session) const {
    return " (" + pv::rtmp::maskKeyInText(session.error(), plan_.key) + ")";
  }

  Attempt hangUp(Session::Told told, std::string& error) const {
    if (!hungUp_ || told == Session::Told::Nothing) return Attempt::failed;
    error = std::string("The server hung up. ") +
            (told == Session::Told::Key ? "Check your stream key." : "Check its address.");
    return Attempt::hungUp;
  }

  bool publish(LiveLine& line) {
    line.session.start();
    const double end = nowSeconds() + publishSeconds;
    bool open = true;
    hungUp_ = false;
    while (open && line.session.state() != Session::State::Publishing) {
      if (line.session.state() == Session::State::Failed || stop_.stop_requested() || nowSeconds() >= end)
        return false;
      open = line.pump();
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    hungUp_ = !open;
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
    measuredAt_ = arrivedAt_ = begun;
    measuredBytes_ = arrivedBytes_ = line.socket.arrivedBytes();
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
      if (!line.pump() || isSilent(line.socket, now)) return;
      if (rate_.raise(now)) encoders_.video.setKbps(rate_.kbps());
      measure(line, now);
    }
  }

  // The system keeps a connection for a quarter of an hour after the network has gone.
  bool isSilent(const platform::SecureSocket& socket, double now) {
    const std::uint64_t arrived = socket.arrivedBytes();
    if (arrived != arrivedBytes_ || socket.unsentBytes() == 0) arrivedAt_ = now;
    arrivedBytes_ = arrived;
    return now - arrivedAt_ > plan_.silenceSeconds;
  }

  void measure(const LiveLine& line, double now) {
    if (now - measuredAt_ < measureSeconds) return;
    const std::uint64_t arrived = line.socket.arrivedBytes();
    const double kbps = static_cast<double>(arrived - measuredBytes_) * 8 / 1000 / (now - measuredAt_);
    measuredAt_ = now;
    measuredBytes_ = arrived;
    board_.change([&](StreamProgress& progress) {
      progress.kbps = kbps;
      progress.health = rate_.reducedSince(now - 5) || line.dropping() ? Health::Poor
                        : rate_.full()                                 ? Health::Good
                                                                       : Health::Fair;
    });
  }

  const StreamPlan& plan_;
  StreamBoard& board_;
  const std::stop_token& stop_;
  StreamEncoders encoders_;
  StreamRate rate_;
  pv::Bytes planes_;
  // Kept after it broke, until the next one stands: then the server is told that this one is over. It would
  // refuse the same key otherwise, for minutes.
  std::unique_ptr<LiveLine> last_;
  bool hungUp_ = false;  // in the last wait for the server to accept the stream
  double measuredAt_ = 0, arrivedAt_ = 0;
  std::uint64_t measuredBytes_ = 0, arrivedBytes_ = 0;
};

}  // namespace

void runStream(const StreamPlan& plan, StreamBoard& board, const std::stop_token& stop) {
  // Its encoders are large: not on this thread's stack.
  const std::string failure = std::make_unique<StreamRun>(plan, board, stop)->run();
  if (failure.empty()) return;
  const std::string text = pv::truncateCodePoints(pv::validUtf8(failure), 200);
  board.change([&](StreamProgress& progress) {
    progress.state = State::Failed;
    progress.message = text;
  });
}

}  // namespace pvw
