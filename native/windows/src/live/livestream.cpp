/*
 * Runs the ride's live stream from the main thread. start() freezes the settings into a plan and
 * hands it, with the board, to a thread of its own; capture() feeds pictures to the board through
 * the tap, and tick() reads the progress back into the view that the screens draw. The two threads
 * share the board, the stop token and plan_, which the stream's thread holds by reference, so
 * plan_ changes only after a join. streaming_ stays true until stop() or endWhatIsOver() has wound
 * the thread up.
 */
#include "live/livestream.h"

#include <utility>

#include "platform/clock.h"
#include "pv/rtmp/stream_key.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"
#include "ui/clicks.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace pvw {

using State = LiveView::State;

namespace {
constexpr const char* noServer = "Add your server in Settings → Livestream";
}

// The thread refers to plan_ and board_, so it has to be over before the members go.
Livestream::~Livestream() {
  stop("");
}

void Livestream::load(const std::string& folder, const Options& options, const std::string& rider) {
  // A run that may not stream loads no settings; start(), the clicks and view() check the same
  // flag.
  available_ = options.stream;
  if (!available_) return;
  settings.load(folder, options, rider);
  stopAfterSeconds_ = options.streamSeconds;
}

void Livestream::say(const std::string& what, const std::string& detail) {
  log_.event("livestream", pv::Json::object().set("what", what).set("detail", detail));
}

void Livestream::start() {
  if (!available_ || streaming_) return;
  // The last thread must have ended before plan_ is written below, because it reads it by
  // reference.
  thread_.join();
  const auto fail = [&](const char* text) {
    board_.change([&](StreamProgress& progress) { progress = {.state = State::Failed, .message = text}; });
  };
  if (settings.key().empty()) return fail("Add your stream key in Settings → Livestream");
  if (settings.server().empty()) return fail(noServer);
  // On a slow or broken line the server hears late that the last stream is over.
  constexpr double longestHeld = 120;
  // plan_ is still the last stream's here. The same server and key soon after a stop make the run
  // retry a refusal instead of giving up: stopped at 1000 s, a start at 1090 goes on, one at 1120
  // doesn't.
  const bool goesOn = plan_.server == settings.server() && plan_.key == settings.key() &&
                      platform::nowSeconds() - stoppedAt_ < longestHeld;
  // A new plan begins with the defaults, 1280x720 at 3000 kbps, so only 1080p needs setting after
  // it.
  plan_ = {.server = settings.server(), .key = settings.key(), .goesOn = goesOn};
  if (settings.fullHd()) plan_.width = 1920, plan_.height = 1080, plan_.kbps = 4500;
  board_.dropFrames();
  board_.change([](StreamProgress& progress) { progress = {.state = State::Starting}; });
  // A stop source that was asked to stop stays so; without a new one the thread would end at once.
  // The thread keeps its own copy of the token.
  stop_ = {};
  if (!thread_.start([this, stop = stop_.get_token()] { runStream(plan_, board_, stop); })) {
    return fail("The stream could not start");
  }
  streaming_ = true;
  say("live-start", std::to_string(plan_.width) + "x" + std::to_string(plan_.height) + " " +
                        std::to_string(plan_.kbps) + " kbps");
}

void Livestream::stop(const std::string& reason) {
  if (!streaming_) return;
  stop_.request_stop();
  thread_.join();
  streaming_ = false;
  tap_.reset();
  board_.change([&](StreamProgress& progress) {
    // A stream that went on from another counts even if it didn't get live itself: the server may
    // still hold the older connection, so the 120 seconds begin again.
    if (progress.liveSince > 0 || plan_.goesOn) stoppedAt_ = platform::nowSeconds();
    // A failure that came before the stop keeps its state and its reason.
    if (progress.state == State::Failed) return;
    progress.state = State::Idle;
    if (!reason.empty()) progress.message = "Stream stopped: " + reason;
  });
  say("live-stop", reason);
}

void Livestream::autoStartForRide() {
  // A missing key passes in silence here, while a missing server makes start() fail and is told
  // below.
  if (!settings.autoStart() || settings.key().empty()) return;
  start();
  if (!streaming_) ui_.tell(board_.progress().message);  // he has pressed nothing, and looks at the road
}

void Livestream::tick(double now) {
  // First, so that the view shows an ending in the same frame.
  endWhatIsOver(now);
  if (available_) fillView(now);
}

void Livestream::endWhatIsOver(double now) {
  if (!streaming_) return;
  const StreamProgress progress = board_.progress();
  if (progress.state == State::Failed) {
    // Failed is the last thing that the thread writes to the board, so this join is short.
    thread_.join();
    streaming_ = false;
    tap_.reset();
    say("live-failed", progress.message);
    ui_.tell(progress.message);  // he rides, and believes that he is on the air
  } else if (stopAfterSeconds_ > 0 && progress.liveSince > 0 &&
             now - progress.liveSince >= stopAfterSeconds_) {
    stop("time (--stream-seconds)");
  }
}

void Livestream::capture(platform::gpu::Commands& commands, const platform::gpu::Texture& picture,
                         double now) {
  if (streaming_) tap_.take(commands, picture, board_, now);
}

void Livestream::fillView(double now) {
  // One copy, taken under the board's lock, so that state, times and message belong together.
  StreamProgress progress = board_.progress();
  view_.hasKey = !settings.key().empty();
  view_.maskedKey = pv::rtmp::maskStreamKey(settings.key());
  view_.server = settings.server();
  view_.fullHd = settings.fullHd();
  view_.autoStart = settings.autoStart();
  view_.state = progress.state;
  view_.liveFor = progress.liveSince > 0 ? now - progress.liveSince : 0;
  view_.kbps = progress.kbps;
  view_.health = progress.health;
  view_.message = std::move(progress.message);
  view_.note = now < noteUntil_ ? note_ : "";
}

void Livestream::note(std::string text) {
  note_ = std::move(text);
  noteUntil_ = platform::nowSeconds() + 8;
}

std::vector<Click> Livestream::clicks() {
  // Clears the old note before the action, so that a note which the action sets is the one that
  // stays.
  const auto on = [this](std::string_view word, auto act) {
    return Click{Action::Stream, word, [this, act](const UiAction& sent) {
                   if (!available_) return;
                   note_.clear();
                   act(sent);
                 }};
  };
  return {on("save", [this](const UiAction& sent) { save(sent); }),
          on("clear-key",
             [this](const UiAction&) {
               note(settings.clearKey() ? "Stream key removed."
                                        : "The stream key could not be removed from this PC.");
             }),
          on("quality", [this](const UiAction& sent) { settings.setFullHd(sent.index == 1); }),
          on("auto", [this](const UiAction& sent) { settings.setAutoStart(sent.index == 1); }),
          on("stop", [this](const UiAction&) { stop("stopped by the rider"); })};
}

void Livestream::save(const UiAction& sent) {
  std::string error;
  const bool saved = settings.save(sent.text2, sent.text3, error);
  // The first case that fits wins: the error, then what is still needed to go live, then whether a
  // new key came along.
  note(!saved                      ? error
       : settings.key().empty()    ? "Saved. Add your stream key to go live."
       : settings.server().empty() ? noServer
       : sent.text2.empty()        ? "Saved."
                                   : "Stream key saved.");
  ui_.answer(sent.request, {.state = saved ? Outcome::Done : Outcome::Refused});
}

}  // namespace pvw
