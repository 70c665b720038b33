#pragma once
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "platform/clock_by_hand.h"
#include "program_driver.h"
#include "sensors/scripted_sensors.h"
#include "standin/standin.h"

namespace support {

// A rider who does day after day what comes to his mind, in front of the whole program and beside a server. Time passes
// only in pass().
class PlayedDays {
 protected:
  PlayedDays(unsigned seed, std::int64_t beginMs) : random_(seed), clock_(beginMs) {}

  std::size_t pick(std::size_t count) { return random_() % count; }
  pvw::App& app() { return *program_->app; }
  void pass(double seconds) {
    for (double t = 0; t < seconds; t += turnS) {
      clock_.pass(turnS);
      near_->pass(turnS);
      program_->turn();
    }
  }
  template <typename Condition>
  bool comes(Condition isThere) {
    return program_->until([&] {
      pass(turnS);
      return isThere();
    });
  }
  void start() {
    program_.reset();
    program_.emplace(std::vector<std::string>{"--base", server_.url(), "--social", server_.url(), "--studio",
                                              server_.url(), "--mp-url", server_.url(), "--vsync", "0"});
    app().front.state.firstRideAsked = true;
    ASSERT_TRUE(comes([&] { return app().services.workouts.ready && app().services.history.ready; }));
  }
  void turnOffAndOn() {  // the PC, in the middle of whatever he does
    trail_ += " and off";
    program_->window->happen({.kind = ProgramDriver::Kind::Terminate});
    program_->turn();
    start();
  }
  void useTrainer(int watts) {
    constexpr const char* trainer = R"({"devices":[{"id":"C0DE00000001","services":["ftms"],"watts":%d}]})";
    near_.emplace(pv::Json::parse(pv::formatString(trainer, watts)));
    near_->findAndUse(SIZE_MAX);
    app().rideSession.sensors = &near_->sensors;
  }

  static constexpr double turnS = 0.25;
  const TemporaryHome home_;
  const StandIn server_{home_.path()};  // publishes what lies there
  std::mt19937 random_;
  platform::ClockByHand clock_;
  std::optional<pvw::ScriptedSensors> near_{pv::Json::parse(R"({"devices":[]})")};
  std::optional<ProgramDriver> program_;
  std::string trail_;  // what he has done
  int days_ = 0;
};

}  // namespace support
