#include "pv/sensors/ant/device_manager.h"

#include <algorithm>

#include "message_ids.h"
#include "pv/sensors/fixed_point.h"

namespace pv::ant {

DeviceManager::DeviceManager(Config config)
    : config_(config),
      channels_({{{0, heartRateMonitor, 8070},
                  {1, powerMeter, 8182},
                  {2, fitnessTrainer, 8192},
                  {3, speedAndCadence, 8086},
                  {4, cadenceSensor, 8102}}}) {}

void DeviceManager::reset(double now) {
  stop();
  state_ = State::Resetting;
  resetTime_ = now;
  reader_.clear();
  lowPrioritySearch_ = true;
  for (auto& [id, one] : devices_) one.seen = false;
  refusedStreak_ = 0;
  lastStuckReopen_ = pendingTime_ = longAgo;
  userSent_ = false;
  pending_ = Pending::none;
  gradeAcked_ = 1e9;
  forceGrade_ = hasGrade_;
  const std::uint8_t filler[] = {0};
  send(id::resetSystem, filler);
  pushEvent("reset", Json::object());
}

void DeviceManager::stop() {
  state_ = State::Idle;
  queue_.clear();
  awaited_.reset();
  outgoing_.clear();
  idRequests_.clear();
  for (Channel& channel : channels_) {
    channel.open = channel.closing = false;
    channel.heardId.clear();
  }
}

void DeviceManager::tick(double now) {
  if (state_ == State::Idle) return;
  if (state_ == State::Resetting) {
    if (now - resetTime_ < config_.startupTimeout) return;
    pushEvent("no-startup-message", Json::object());
    state_ = State::Configuring;
  }
  if (state_ == State::Configuring && queue_.empty() && !awaited_) configure();
  if (flattening(now)) controlTrainers(now);
  if (awaited_) {
    if (now - awaitedTime_ <= config_.responseTimeout) return;
    pushEvent("no-response", Json::object().set("msg", awaited_->id).set("ch", awaited_->channel));
    awaited_.reset();
  }
  if (queue_.empty()) return;
  awaited_ = std::move(queue_.front());
  queue_.pop_front();
  awaitedTime_ = now;
  outgoing_.push_back(awaited_->bytes);
}

void DeviceManager::feed(std::span<const std::uint8_t> bytes, double now) {
  reader_.add(bytes);
  while (const auto message = reader_.next()) onMessage(*message, now);
}

std::vector<Bytes> DeviceManager::takeOutgoing() {
  return std::exchange(outgoing_, {});
}

void DeviceManager::configure() {
  constexpr std::uint8_t network = 0, receiver = 0, withDeviceIds = 0x80;
  const auto& key = config_.networkKey;
  queue(id::setNetworkKey, {network, key[0], key[1], key[2], key[3], key[4], key[5], key[6], key[7]});
  queue(id::libConfig, {0, withDeviceIds});
  for (Channel& channel : channels_) {
    queue(id::assignChannel, {channel.number, receiver, network});
    openChannel(channel);
  }
  state_ = State::Running;
  pushEvent("configure", Json::object().set("channels", channels_.size()));
}

const DeviceManager::Device* DeviceManager::pairedDevice(std::uint8_t type) const {
  const auto found = std::ranges::find_if(
      devices_, [type](const auto& one) { return one.second.connected && one.second.type == type; });
  return found == devices_.end() ? nullptr : &found->second;
}

// Searches without end, for the paired device or any of its kind. The search of low priority leaves the other
// channels their time.
void DeviceManager::openChannel(Channel& channel) {
  constexpr std::uint8_t withoutEnd = 0xFF, frequency = 57;  // 2457 MHz
  const Device* his = std::exchange(channel.forAnyone, false) ? nullptr : pairedDevice(channel.deviceType);
  const std::uint16_t number = his ? his->number : 0;
  channel.open = true;
  channel.closing = false;
  channel.heardId.clear();
  idRequests_.erase(channel.number);
  queue(id::channelId, {channel.number, lowByte(number), highByte(number), channel.deviceType, 0});
  queue(id::channelPeriod, {channel.number, lowByte(channel.period), highByte(channel.period)});
  queue(id::searchTimeout, {channel.number, lowPrioritySearch_ ? std::uint8_t{0} : withoutEnd});
  if (lowPrioritySearch_) queue(id::lowPrioritySearch, {channel.number, withoutEnd});
  queue(id::channelFrequency, {channel.number, frequency});
  queue(id::openChannel, {channel.number});
}

void DeviceManager::closeChannel(Channel& channel) {
  channel.closing = true;
  queue(id::closeChannel, {channel.number});
}

void DeviceManager::queue(std::uint8_t id, std::initializer_list<std::uint8_t> payload) {
  queue_.push_back({frame(id, payload), id, *payload.begin()});
}

void DeviceManager::send(std::uint8_t id, std::span<const std::uint8_t> payload) {
  outgoing_.push_back(frame(id, payload));
}

DeviceManager::Channel* DeviceManager::channelAt(int number) {
  return number >= 0 && static_cast<std::size_t>(number) < channels_.size()
             ? &channels_[static_cast<std::size_t>(number)]
             : nullptr;
}

DeviceManager::Device& DeviceManager::device(std::uint8_t type, std::uint16_t number,
                                             std::uint8_t transmissionType) {
  Device& one = devices_[deviceId(type, number)];
  one.id = deviceId(type, number);
  one.type = type;
  one.number = number;
  if (transmissionType) one.transmissionType = transmissionType;
  return one;
}

// The event's name comes first in its object.
void DeviceManager::pushEvent(const char* event, Json more) {
  Json object = Json::object().set("event", event);
  for (const auto& [key, value] : more.members()) object.set(key, value);
  events_.push("sensor-ant", object);
}

bool DeviceManager::connect(const std::string& id) {
  const auto key = parseDeviceId(id);
  if (!key) return false;
  for (auto& [otherId, other] : devices_) {
    if (other.type != key->type || !other.connected) continue;
    other.connected = false;
    paired_.erase(otherId);
  }
  Device& one = device(key->type, key->number, 0);
  one.connected = true;
  paired_.insert(one.id);
  if (key->type == fitnessTrainer) {
    userSent_ = false;
    forceGrade_ = hasGrade_;
  }
  pushEvent("connect", Json::object().set("id", one.id).set("name", deviceName(one.type)));
  if (state_ == State::Running)
    for (Channel& channel : channels_)
      if (channel.deviceType == one.type && channel.open && !channel.closing && channel.heardId != one.id)
        closeChannel(channel);
  return true;
}

bool DeviceManager::disconnect(const std::string& id) {
  const auto found = devices_.find(id);
  if (found == devices_.end()) return false;
  found->second.connected = false;
  paired_.erase(id);
  pushEvent("disconnect", Json::object().set("id", id));
  if (state_ == State::Running)
    for (Channel& channel : channels_)
      if (channel.deviceType == found->second.type && channel.open && !channel.closing) closeChannel(channel);
  return true;
}

void DeviceManager::restorePaired(const std::vector<std::string>& ids) {
  for (const std::string& id : ids) {
    const auto key = parseDeviceId(id);
    const bool taken = key && std::any_of(devices_.begin(), devices_.end(), [&](const auto& one) {
                         return one.second.connected && one.second.type == key->type;
                       });
    if (!key || taken) continue;
    Device& one = device(key->type, key->number, 0);
    one.connected = true;
    paired_.insert(one.id);
  }
}

std::vector<std::string> DeviceManager::pairedIds() const {
  return {paired_.begin(), paired_.end()};
}

// Where the paired device is silent the rider may look for the one that he has now.
void DeviceManager::searchAgain(double now) {
  if (state_ != State::Running) return;
  for (Channel& channel : channels_) {
    const Device* his = pairedDevice(channel.deviceType);
    const bool wanted = his ? now - his->lastSeen <= config_.staleSeconds : channel.heardId.empty();
    if (!channel.open || channel.closing || wanted) continue;
    channel.forAnyone = true;
    closeChannel(channel);
  }
}

}  // namespace pv::ant
