#pragma once
#include <stop_token>
#include <string>
#include <vector>

#include "live/frame_tap.h"
#include "live/live_view.h"
#include "live/stream_board.h"
#include "live/stream_run.h"
#include "live/stream_settings.h"
#include "toolbox/thread.h"

namespace pvw {

class ClientLog;
class Ui;
struct Click;
struct UiAction;

// The rider's live stream: what the window shows, sent to a streaming service. Main thread.
class Livestream {
 public:
  Livestream(Ui& ui, ClientLog& log) : ui_(ui), log_(log) {}
  ~Livestream();

  void load(const std::string& folder, const Options& options, const std::string& rider);
  StreamSettings settings;

  void start();
  void stop(const std::string& reason);
  void autoStartForRide();
  bool streaming() const { return streaming_; }

  void tick(double now);  // every frame: ends what is over, and tells the screens
  void capture(platform::gpu::Commands& commands, const platform::gpu::Texture& picture, double now);
  const LiveView* view() const { return available_ ? &view_ : nullptr; }  // null when this run may not stream

  std::vector<Click> clicks();  // all but "go", which needs a ride

  void askToStop() { stop_.request_stop(); }
  bool joinUntil(double deadline) { return thread_.joinUntil(deadline); }

 private:
  void say(const std::string& what, const std::string& detail);
  void note(std::string text);
  void save(const UiAction& sent);
  void endWhatIsOver(double now);
  void fillView(double now);

  Ui& ui_;
  ClientLog& log_;
  bool available_ = false;
  bool streaming_ = false;
  double stoppedAt_ = -1e9;      // when the last one was that had been live; seconds
  double stopAfterSeconds_ = 0;  // of being live; 0: no limit
  std::string note_;             // what came of the last change of the settings
  double noteUntil_ = 0;
  LiveView view_;
  FrameTap tap_;
  StreamBoard board_;
  StreamPlan plan_;
  std::stop_source stop_;
  Thread thread_;
};

}  // namespace pvw
