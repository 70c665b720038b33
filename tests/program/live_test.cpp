#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "gpu_support.h"
#include "live/frame_tap.h"
#include "live/live_view.h"
#include "live/stream_board.h"
#include "live/stream_run.h"
#include "live/stream_settings.h"
#include "platform/clock.h"
#include "program_driver.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "standin/standin.h"
#include "toolbox/options.h"
#include "wait.h"

namespace {

using State = pvw::LiveView::State;

std::string addressOf(const support::Server& server) {
  return "rtmp://127.0.0.1:" + std::to_string(server.port()) + "/app";
}

// A stream of small pictures until done says so.
pvw::StreamProgress streamTo(const std::string& address,
                             const std::function<bool(const pvw::StreamProgress&)>& done) {
  pvw::StreamBoard board;
  const pvw::StreamPlan plan = {.server = address,
                                .key = "the-key-1234",
                                .width = 320,
                                .height = 180,
                                .kbps = 300,
                                .silenceSeconds = 1};
  std::jthread thread([&](std::stop_token stop) { pvw::runStream(plan, board, stop); });
  EXPECT_TRUE(support::within([&] {
    pvw::StreamFrame frame = board.spare();
    frame.rgba.assign(160 * 90 * 4, static_cast<unsigned char>(platform::nowMs() / 10));
    frame.width = 160;
    frame.height = 90;
    frame.time = platform::nowSeconds();
    board.put(std::move(frame));
    return done(board.progress());
  }));
  thread.request_stop();
  thread.join();
  return board.progress();
}

// However the line breaks; the second server refuses the key until it hears that the old connection is over.
TEST(live, theStreamComesBack) {
  for (const char* broken : {"--cut", "--deaf"}) {
    SCOPED_TRACE(broken);
    support::Server server("rtmp_server.py", {broken, "40"});
    bool wasBroken = false;
    const auto liveAgain = [&, since = 0.0](const pvw::StreamProgress& now) mutable {
      wasBroken |= now.state == State::Reconnecting;
      if (!wasBroken || now.state != State::Live) return false;
      if (since == 0) since = platform::nowSeconds();
      return platform::nowSeconds() - since > 0.5;
    };
    EXPECT_EQ(streamTo(addressOf(server), liveAgain).state, State::Live);
    for (int i = 0; i < 2; ++i) {
      const pv::Json stream = pv::Json::parse(server.line());  // one line a stream that has ended
      EXPECT_EQ(stream["key"].asString(), "the-key-1234");
      EXPECT_GT(stream["audio"].numberOr(0), 5);
      EXPECT_GT(stream["video"].numberOr(0), 2);
      EXPECT_GE(stream["keys"].numberOr(0), 1);
    }
  }
}

TEST(live, whatARefusalSays) {
  const struct {
    std::string name, option, message;
  } rows[] = {
      {"--refuse", "the-key-1234", "Livestream refused the stream key (NetStream.Publish.BadName)"},
      {"--hang-up", "publish", "The server hung up. Check your stream key."},
      {"--hang-up", "connect", "The server hung up. Check its address."},
  };
  support::forEachRow(rows, [](const auto& row) {
    support::Server server("rtmp_server.py", {row.name, row.option});
    const auto failed = [](const pvw::StreamProgress& now) { return now.state == State::Failed; };
    EXPECT_EQ(streamTo(addressOf(server), failed).message, row.message);
  });
}

// Its server still held the last connection, and he was told that his key is wrong.
TEST(live, whoGoesLiveAnewIsNotRefused) {
  for (const State before : {State::Live, State::Reconnecting}) {
    const support::TemporaryHome home;
    const char* const cut = before == State::Live ? "1000000" : "40";
    const support::Server server("rtmp_server.py", {"--cut", cut, "--hold", "3"});
    support::ProgramDriver program(
        {"--offline", "--stream-key", "the-key-1234", "--stream-url", addressOf(server)});
    pvw::Livestream& live = program.app->live;
    const auto becomes = [&](State state) {
      program.until([&] { return live.view()->state == state || live.view()->state == State::Failed; });
      return live.view()->state == state;
    };
    live.start();
    EXPECT_TRUE(becomes(before));
    live.stop("stopped by the rider");
    live.start();
    program.turn();  // what the screens know is of the last one
    EXPECT_TRUE(becomes(State::Live)) << live.view()->message;
  }
}

// Its sign only went from the screen, and the rider believed that he was on the air.
TEST(live, whoRidesIsToldThatTheStreamIsOver) {
  const support::TemporaryHome home;
  const support::Server server("rtmp_server.py", {"--refuse", "the-key-1234"});
  support::ProgramDriver program(
      {"--offline", "--stream-key", "the-key-1234", "--stream-url", addressOf(server)});
  program.app->live.start();
  EXPECT_TRUE(program.sees("Livestream refused the stream key (NetStream.Publish.BadName)"));
}

TEST(live, whoWantsToStreamEachRideIsToldWhatIsMissing) {
  const support::TemporaryHome home;
  support::ProgramDriver program({"--offline", "--stream-key", "the-key-1234", "--stream-auto", "1"});
  program.app->live.autoStartForRide();
  EXPECT_TRUE(program.sees("Add your server in Settings → Livestream"));
}

// The card was late with a picture, and a newer one went out before it: the stream jumped back.
TEST(live, picturesLeaveInTheirOrder) {
  platform::gpu::Texture picture;
  ASSERT_EQ(support::gpuDevice().makeTexture({.width = 8, .height = 8}, picture), 0u);
  platform::gpu::Commands quick(support::gpuDevice(), "quick"), slow(support::gpuDevice(), "slow");
  pvw::FrameTap tap;
  pvw::StreamBoard board;
  std::vector<int> order;
  for (int turn = 0; turn < 7; ++turn) {
    tap.take(turn == 1 ? slow : quick, picture, board, 10 + turn / 30.0);
    EXPECT_EQ(quick.finish(), 0u);
    if (turn == 3) {
      EXPECT_EQ(slow.finish(), 0u);
    }
    while (const auto frame = board.take({}))
      order.push_back(static_cast<int>((frame->time - 10) * 30 + 0.5));
  }
  EXPECT_EQ(order, (std::vector{0, 1, 2, 3, 4}));
}

// It said "Reconnecting" for two minutes, and then that the connection was lost.
TEST(live, aServerThatIsNotWhoItShouldBeEndsTheStreamAtOnce) {
  const support::TemporaryHome home;
  support::makeCertificate(home.file("own.pem"), "IP:127.0.0.1");
  const support::StandIn server("", {"--tls", home.file("own.pem")});
  const auto retriesOrFails = [](const pvw::StreamProgress& now) {
    return now.state == State::Failed || now.state == State::Reconnecting;
  };
  EXPECT_EQ(streamTo("rtmps://127.0.0.1:" + std::to_string(server.port()) + "/app", retriesOrFails).message,
            "No stream: self-signed certificate");
}

TEST(live, settingsComeBackAndTheKeyIsSealed) {
  support::TemporaryHome home;
  pvw::Options options;
  pvw::StreamSettings settings;
  settings.load(home.path(), options);
  std::string error;
  EXPECT_FALSE(settings.save("a/b", "rtmp://h/app", error));
  EXPECT_EQ(error, "That does not look like a stream key");
  EXPECT_FALSE(settings.save("", "http://h/app", error));
  EXPECT_TRUE(settings.save(" secret-key-99 ", "rtmp://h/app", error)) << error;
  settings.setFullHd(true);

  pv::Bytes file;
  ASSERT_TRUE(pv::readFile(home.file("livestream-key.bin"), file));
  EXPECT_EQ(std::string(file.begin(), file.end()).find("secret"), std::string::npos);
  pvw::StreamSettings again;
  options.streamAuto = 1;
  again.load(home.path(), options);
  EXPECT_EQ(again.key(), "secret-key-99");
  EXPECT_EQ(again.server(), "rtmp://h/app");
  EXPECT_TRUE(again.fullHd());
  EXPECT_TRUE(again.autoStart());
  EXPECT_TRUE(again.clearKey());
  again.load(home.path(), {});
  EXPECT_EQ(again.key(), "");
  EXPECT_FALSE(again.autoStart());  // the command line's holds for one run

  EXPECT_TRUE(again.save("adas-key", "", error)) << error;
  again.setAutoStart(true);
  for (const char* rider : {"ada", "bob", "ada"}) {
    const bool hers = std::string(rider) == "ada";
    again.load(home.path(), {}, rider);
    EXPECT_EQ(again.key(), hers ? "adas-key" : "") << "the next rider's ride went to her channel";
    EXPECT_EQ(again.autoStart(), hers);
  }
}

}  // namespace
