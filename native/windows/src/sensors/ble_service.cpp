#include "sensors/ble_service.h"

#include <chrono>
#include <cmath>

#include "platform/clock.h"

namespace pvw {

namespace ble = platform::ble;

namespace {

constexpr double radioCheckSeconds = 5;

const char* radioName(ble::RadioState state) {
  constexpr const char* names[] = {"on", "off", "unsupported", "unknown"};
  return names[static_cast<int>(state)];
}

}  // namespace

void Sensors::Impl::start(const std::string& path) {
  if (std::exchange(running_, true)) return;
  finish_ = false;
  pv::Json started = pv::Json::object();
  {
    const Lock guard(lock);
    stopping = false;
    filePath = path;
    loadRemembered();
    started.set("remembered", order.size());
  }
  pushEvent("sensor-start", started);
  if (byHand)
    prepareRadio();
  else
    running_ = worker_.start([this] { run(); });
}

void Sensors::Impl::askToStop() {
  {
    const std::lock_guard guard(tasksLock_);
    finish_ = true;
  }
  wake_.notify_all();
}

bool Sensors::Impl::joinUntil(double seconds) {
  if (!running_) return true;
  if (byHand) {
    while (runTask()) {
    }
    shutDown();
  } else if (!worker_.joinUntil(seconds)) {
    return false;
  }
  running_ = false;
  return true;
}

void Sensors::Impl::run() {
  prepareRadio();
  for (;;) {
    {
      std::unique_lock guard(tasksLock_);
      const auto pause = std::chrono::duration<double>(std::max(0.0, nextSecond_ - now()));
      wake_.wait_for(guard, pause, [this] { return finish_ || !tasks_.empty(); });
      if (finish_ && tasks_.empty()) break;
    }
    runTask();
    housekeep();
  }
  shutDown();
}

// Here and not at the start: the system's radio may take its time to answer.
void Sensors::Impl::prepareRadio() {
  std::shared_ptr<ble::Radio> opened = byHand ? radio : ble::openRadio();
  const std::weak_ptr<Impl> weak = weak_from_this();
  opened->listen(
      [weak](const ble::Advertisement& advertisement) {
        if (const auto self = weak.lock()) self->onAdvertisement(advertisement);
      },
      [weak](int error) {
        if (const auto self = weak.lock()) self->onWatcherStopped(error);
      });
  {
    const Lock guard(lock);
    radio = std::move(opened);
  }
  checkRadio();  // before the first scan is tried
  lastRadioCheck_ = now();
  const Lock guard(lock);
  for (auto& [address, device] : devices)
    if (device.wanted) startConnect(device);
}

bool Sensors::Impl::runTask() {
  Task task;
  {
    const std::lock_guard guard(tasksLock_);
    if (tasks_.empty()) return false;
    task = std::move(tasks_.front());
    tasks_.pop_front();
  }
  try {
    task();
  } catch (const std::exception&) {
    // A device that fails must not end the service; what went wrong is in the log already.
  }
  return true;
}

void Sensors::Impl::housekeep() {
  const double time = now();
  if (time < nextSecond_) return;
  nextSecond_ = time + 1;
  if (time - lastRadioCheck_ >= radioCheckSeconds) {
    lastRadioCheck_ = time;
    checkRadio();
  }
  tick();
  updateWatcher();
}

void Sensors::Impl::shutDown() {
  std::vector<std::shared_ptr<BleLink>> links;
  std::vector<std::shared_ptr<ble::Device>> opening;
  std::vector<std::thread> attempts;
  std::shared_ptr<ble::Radio> closing;
  {
    const Lock guard(lock);
    stopping = true;
    closing = byHand ? radio : std::move(radio);
    for (auto& [address, device] : devices) {
      if (device.session.link) links.push_back(device.session.link);
      if (device.opening) opening.push_back(std::move(device.opening));
      if (device.attempt.joinable()) attempts.push_back(std::move(device.attempt));
      device.session = {};
      ++device.generation;
      if (device.status == LinkStatus::connected)
        device.status = device.wanted ? LinkStatus::connecting : LinkStatus::found;
    }
    window.samples.clear();
    cadenceNow.reset();
    heartRateNow.reset();
  }
  try {
    closing->listen({}, {});
    if (closing->scanStatus() == ble::ScanStatus::started) closing->stopScan();
  } catch (const ble::Error&) {
    // A radio that is gone needs no stopping.
  }
  for (const auto& device : opening) device->close();
  for (const auto& link : links) link->device->close();
  for (std::thread& attempt : attempts) attempt.join();
  nextSecond_ = lastRadioCheck_ = lastWatcherStart_ = never;
}

void Sensors::Impl::post(Task task) {
  {
    const std::lock_guard guard(tasksLock_);
    tasks_.push_back(std::move(task));
  }
  wake_.notify_one();
}

void Sensors::Impl::checkRadio() {
  ble::RadioState state = ble::RadioState::unknown;
  try {
    state = radio->state();
  } catch (const ble::Error&) {
    // It stays unknown until the next look.
  }
  const Lock guard(lock);
  if (radioText == radioName(state)) return;
  radioText = radioName(state);
  reportedStopError = -1;
  pushEvent("sensor-radio", pv::Json::object().set("state", radioText));
}

// --- the handle ---

Sensors::Sensors() : impl_(std::make_shared<Impl>()) {
  impl_->clock = platform::nowSeconds;
  impl_->startTime = impl_->clock();
}

Sensors::Sensors(ByHand hand) : impl_(std::make_shared<Impl>()) {
  impl_->byHand = true;
  impl_->radio = std::move(hand.radio);
  impl_->clock = std::move(hand.now);
  impl_->startTime = impl_->clock();
}

Sensors::~Sensors() {
  stop();
}

void Sensors::stop() {
  askToStop();
  joinUntil(platform::nowSeconds() + 1e6);
}
void Sensors::askToStop() {
  impl_->askToStop();
}
bool Sensors::joinUntil(double nowSeconds) {
  return impl_->joinUntil(nowSeconds);
}

void Sensors::step() {
  while (impl_->runTask()) {
  }
  impl_->housekeep();
  while (impl_->runTask()) {
  }
}

void Sensors::start(const std::string& rememberedFile) {
  impl_->start(rememberedFile);
}
void Sensors::scan() {
  impl_->scan();
}
void Sensors::connect(const std::string& id) {
  impl_->connect(id);
}
void Sensors::disconnect(const std::string& id) {
  impl_->disconnect(id);
}
void Sensors::setPrimary(const std::string& id) {
  impl_->setPrimary(id);
}
SensorRoles Sensors::roles() const {
  return impl_->roles();
}
std::vector<DeviceView> Sensors::devices() const {
  return impl_->views();
}
std::vector<std::string> Sensors::takeEvents() {
  return impl_->events.take();
}

std::string Sensors::radioState() const {
  const Impl::Lock guard(impl_->lock);
  return impl_->radioText;
}

void Sensors::useSimulated() {
  const Impl::Lock guard(impl_->lock);
  impl_->powerState = impl_->powerKind = PowerState::simulated;
  impl_->window.samples.clear();
}

void Sensors::setPowerMode(bool average) {
  const Impl::Lock guard(impl_->lock);
  if (std::exchange(impl_->averagePower, average) == average) return;
  impl_->pushEvent("sensor-power-mode", pv::Json::object().set("mode", average ? "average3s" : "instant"));
}

void Sensors::setGrade(double grade, double massKg) {
  if (!std::isfinite(grade)) return;
  {
    const Impl::Lock guard(impl_->lock);
    if (massKg > 0) impl_->massKg = massKg;
    impl_->grade.setTarget(grade * 100, pv::GradeControl::Urgency::paced);
  }
  impl_->pumpGrade();
}

void Sensors::flatten() {
  {
    const Impl::Lock guard(impl_->lock);
    impl_->grade.setTarget(0, pv::GradeControl::Urgency::atOnce);
  }
  impl_->pumpGrade();
}

}  // namespace pvw
