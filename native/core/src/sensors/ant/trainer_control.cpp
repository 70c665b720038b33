#include <algorithm>
#include <cmath>

#include "message_ids.h"
#include "pv/sensors/ant/device_manager.h"
#include "pv/sensors/fixed_point.h"

namespace pv::ant {
namespace {

constexpr double bicycleKg = 9, rollingResistance = 0.004;
constexpr double resultSeconds = 0.6;  // a page without a result after this was lost
constexpr double flattenSeconds = 3;   // so long a flat road is repeated after the ride
constexpr int mostRefusals = 20;       // then the channel itself is stuck
constexpr double reopenSeconds = 30;

Page userPage(double massKg) {
  constexpr int bicycle = 180;  // 0.05 kg
  constexpr std::uint8_t noOffset = 0x0F, wheelCm = 70, noGear = 0;
  const int rider = roundedField(std::max(massKg - bicycleKg, 0.0) * 100, 0, 65534);
  return {0x37,
          lowByte(rider),
          highByte(rider),
          0xFF,
          static_cast<std::uint8_t>((bicycle << 4 & 0xF0) | noOffset),
          static_cast<std::uint8_t>(bicycle >> 4),
          wheelCm,
          noGear};
}

// The first few of many equal events tell the story, then one now and then.
bool isReported(int count, int first, int every) {
  return count <= first || count % every == 0;
}

}  // namespace

void DeviceManager::setGrade(double grade, double massKg, double now) {
  if (!hasGrade_) forceGrade_ = true;
  grade_ = grade;
  massKg_ = massKg;
  hasGrade_ = true;
  flattenUntil_ = longAgo;
  controlTrainers(now);
}

// The ride is over: nobody sets the next grade, so tick repeats this one until the trainer has taken it.
void DeviceManager::flatten(double now) {
  if (!hasGrade_) return;
  lastGradeTime_ = longAgo;
  forceGrade_ = true;
  grade_ = 0;
  gradeAcked_ = 1e9;
  flattenUntil_ = now + flattenSeconds;
  controlTrainers(now);
}

bool DeviceManager::flattening(double now) const {
  return state_ == State::Running && now < flattenUntil_ && gradeAcked_ != 0 &&
         std::any_of(devices_.begin(), devices_.end(), [&](const auto& one) {
           return one.second.connected && one.second.type == fitnessTrainer && one.second.seen;
         });
}

void DeviceManager::controlTrainers(double now) {
  if (state_ != State::Running) return;
  for (auto& [id, one] : devices_)
    if (one.type == fitnessTrainer && one.connected && one.seen && now - one.lastSeen <= config_.staleSeconds)
      controlTrainer(one, now);
}

void DeviceManager::controlTrainer(Device& one, double now) {
  const auto channel = std::find_if(channels_.rbegin(), channels_.rend(),
                                    [&](const Channel& each) { return each.open && each.heardId == one.id; });
  if (channel == channels_.rend()) return;
  if (pending_ != Pending::none && now - pendingTime_ < resultSeconds) return;
  pending_ = Pending::none;
  if (!userSent_) {
    if (now - pendingTime_ < 0.3) return;
    userSent_ = forceGrade_ = true;
    return sendControlPage(one, *channel, userPage(massKg_), Pending::user, now);
  }
  const double passed = now - lastGradeTime_;
  const double change = std::abs(grade_ - gradeAcked_);
  const bool due = forceGrade_ || (change >= 0.01 && (passed >= 1 || change >= 0.2)) || passed >= 5;
  if (!due || passed < 0.3) return;
  lastGradeTime_ = now;
  forceGrade_ = false;
  pendingGrade_ = grade_;
  sendControlPage(one, *channel, trackResistancePage(grade_, rollingResistance), Pending::grade, now);
  if (one.controlSent < 4 || one.controlSent % 60 == 0)
    pushEvent("grade", Json::object()
                           .set("id", one.id)
                           .set("grade", std::round(grade_ * 100) / 100)
                           .set("sent", one.controlSent)
                           .set("ok", one.controlOk));
}

void DeviceManager::sendControlPage(Device& one, const Channel& channel, const Page& page, Pending kind,
                                    double now) {
  std::array<std::uint8_t, 9> payload = {channel.number};
  std::copy(page.begin(), page.end(), payload.begin() + 1);
  send(id::acknowledgedData, payload);
  ++one.controlSent;
  pending_ = kind;
  pendingTime_ = now;
  pendingChannel_ = channel.number;
}

void DeviceManager::onControlTaken(const Channel& channel) {
  const auto found = devices_.find(channel.heardId);
  if (found != devices_.end()) {
    refusedStreak_ = 0;
    if (++found->second.controlOk <= 2)
      pushEvent(
          "control-ack",
          Json::object().set("id", found->first).set("kind", pending_ == Pending::user ? "user" : "grade"));
  }
  if (channel.number != pendingChannel_) return;
  if (pending_ == Pending::grade) gradeAcked_ = pendingGrade_;
  pending_ = Pending::none;
}

void DeviceManager::onControlFailed(const Channel& channel) {
  const auto found = devices_.find(channel.heardId);
  if (found != devices_.end()) {
    Device& one = found->second;
    refusedStreak_ = 0;
    if (isReported(++one.controlFailed, 3, 100))
      pushEvent("control-no-ack",
                Json::object().set("id", one.id).set("failed", one.controlFailed).set("ok", one.controlOk));
  }
  forgetPending(channel);
}

void DeviceManager::onControlRejected(Channel& channel, std::uint8_t code, double now) {
  const auto found = devices_.find(channel.heardId);
  if (found != devices_.end()) {
    Device& one = found->second;
    if (isReported(++one.controlRejected, 3, 100))
      pushEvent("control-rejected",
                Json::object().set("id", one.id).set("code", code).set("rejected", one.controlRejected));
  }
  forgetPending(channel);
  ++refusedStreak_;
  const bool stuck = refusedStreak_ >= mostRefusals && now - lastStuckReopen_ > reopenSeconds;
  if (!stuck || !channel.open || channel.closing || state_ != State::Running) return;
  refusedStreak_ = 0;
  lastStuckReopen_ = now;
  userSent_ = false;
  closeChannel(channel);
  pushEvent("control-stuck-reopen", Json::object().set("ch", channel.number).set("code", code));
}

void DeviceManager::forgetPending(const Channel& channel) {
  if (channel.number == pendingChannel_) {
    if (pending_ == Pending::user) userSent_ = false;
    pending_ = Pending::none;
  }
  forceGrade_ = true;
}

}  // namespace pv::ant
