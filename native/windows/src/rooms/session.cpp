/*
 * Runs a room client on a thread of its own, or inside pump on the caller's thread when a frame
 * clock is given. Work reaches the client as tasks in a queue under one mutex, and each turn runs
 * a round of tasks and then the timers that are due. What the client reports waits under a second
 * mutex until takeEvents fetches it. Stopping is itself a task, so whatever was queued before it
 * still runs; a threaded core then stays in leaving_ until its thread has ended.
 */
#include "rooms/session.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <random>

#include "platform/clock.h"
#include "pv/base/random.h"
#include "rooms/fake_room.h"
#include "rooms/socket_transport.h"
#include "toolbox/thread.h"

namespace pvw {

// Destroyed from below: the client before the transport, both before the queue that they post into.
struct MpSession::Core {
  using Task = std::function<void(pv::mp::Client&)>;

  std::mutex mutex;  // for tasks and stopping
  std::condition_variable wake;
  std::deque<Task> tasks;
  bool stopping = false;

  std::mutex eventMutex;
  std::vector<RoomEvent> events;

  std::function<double()> clock;
  bool pumped = false;
  pv::RngState random = std::random_device()();
  std::unique_ptr<pv::mp::Transport> transport;
  std::unique_ptr<pv::mp::Client> client;
  Thread thread;

  explicit Core(const Config& config);

  void post(Task task) {
    {
      const std::lock_guard lock(mutex);
      tasks.push_back(std::move(task));
    }
    wake.notify_one();
  }

  // What waits now: timers have their turn between two rounds, however fast a room talks.
  void runTasks() {
    // The swap lets tasks run without the mutex, which they need free: a task may post another,
    // and the one from stop locks it itself. What is posted meanwhile waits for the next round.
    std::deque<Task> round;
    {
      const std::lock_guard lock(mutex);
      round.swap(tasks);
    }
    for (const Task& task : round) task(*client);
  }

  bool idle() {
    const std::lock_guard lock(mutex);
    return tasks.empty();
  }

  void run();
  void addEvent(const std::string& name, const pv::mp::Client::EventFields& fields) {
    // Once 256 events wait, newer ones are dropped until takeEvents empties the list.
    constexpr std::size_t most = 256;
    const std::lock_guard lock(eventMutex);
    if (events.size() < most) events.push_back({name, fields});
  }
};

MpSession::Core::Core(const Config& config)
    : clock(config.frameClock ? config.frameClock : std::function<double()>(platform::nowSeconds)),
      pumped(config.frameClock != nullptr) {
  constexpr int mostSynthetic = 64;
  const PostToClient toClient = [this](Task call) { post(std::move(call)); };
  pv::mp::ClientConfig settings = config.client;
  if (config.syntheticRiders > 0) {
    transport = std::make_unique<FakeRoom>(toClient, std::min(config.syntheticRiders, mostSynthetic));
    settings.sessionToken = [] { return std::string("fake"); };
  } else {
    transport = std::make_unique<SocketTransport>(toClient);
  }
  client = std::make_unique<pv::mp::Client>(std::move(settings), *transport, clock,
                                            [this] { return 0.6 * pv::nextUnit(random); });
  client->eventSink = [this](const std::string& name, const auto& fields) { addEvent(name, fields); };
  // Set before the start task is even queued, so the client has its state when it starts.
  client->setLocalState(config.local);
  post([](pv::mp::Client& c) { c.start(); });
}

void MpSession::Core::run() {
  while (true) {
    runTasks();
    while (client->runDueTimer()) {
    }
    std::unique_lock lock(mutex);
    // A task that came while the timers ran goes first, so stopping takes effect only with an
    // empty queue.
    if (!tasks.empty()) continue;
    if (stopping) break;
    // A deadline already past still waits 1 ms, and one 12 s away is looked at again after 0.5 s.
    const double seconds = std::clamp(client->nextDeadline() - clock(), 0.001, 0.5);
    // The condition need not look at stopping, since that is set by a task on this same thread.
    wake.wait_for(lock, std::chrono::duration<double>(seconds), [this] { return !tasks.empty(); });
  }
  client.reset();
  transport.reset();  // waits for the good-byes of its sockets, which is why it ends here
}

MpSession::MpSession() = default;

MpSession::~MpSession() {
  stop();
}

bool MpSession::start(const Config& config) {
  stop();
  // A time long past makes this a mere look: threads that have ended are dropped, the others stay.
  std::erase_if(leaving_, [](const auto& core) { return core->thread.joinUntil(0); });
  core_ = std::make_unique<Core>(config);
  if (core_->pumped) {
    pump();
  } else if (!core_->thread.start([core = core_.get()] { core->run(); })) {
    core_.reset();
    return false;
  }
  return true;
}

void MpSession::stop() {
  if (!core_) return;
  core_->post([core = core_.get()](pv::mp::Client& client) {
    client.stop();
    const std::lock_guard lock(core->mutex);
    core->stopping = true;
  });
  // One round is enough here, because it takes all that is queued, the stop task included, before
  // the core is destroyed.
  if (core_->pumped)
    core_->runTasks();
  else
    leaving_.push_back(std::move(core_));
  core_.reset();
}

bool MpSession::joinUntil(double nowSeconds) {
  return std::ranges::all_of(leaving_, [&](const auto& core) { return core->thread.joinUntil(nowSeconds); });
}

void MpSession::pump() {
  if (!core_ || !core_->pumped) return;
  // Tasks that keep posting new tasks get at most 64 rounds a frame; the rest waits for the next
  // pump.
  constexpr int mostRounds = 64;
  for (int i = 0; i < mostRounds; i++) {
    core_->runTasks();
    while (core_->client->runDueTimer()) {
    }
    if (core_->idle()) return;
  }
}

void MpSession::setLocalState(const pv::mp::LocalState& state) {
  if (core_) core_->client->setLocalState(state);
}

void MpSession::sampleRiders(float dt, std::vector<pv::mp::Rider>& riders) {
  riders.clear();
  if (core_) core_->client->sampleRiders(dt, riders);
}

pv::mp::Client::Status MpSession::status() const {
  return core_ ? core_->client->status() : pv::mp::Client::Status();
}

std::vector<RoomEvent> MpSession::takeEvents() {
  if (!core_) return {};
  const std::lock_guard lock(core_->eventMutex);
  return std::exchange(core_->events, {});
}

}  // namespace pvw
