#pragma once
#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pv/sensors/ant/message.h"
#include "pv/sensors/ant/pages.h"
#include "pv/sensors/event_queue.h"
#include "pv/sensors/primary_choice.h"

namespace pv::ant {

enum DeviceType : std::uint8_t {
  powerMeter = 11,
  fitnessTrainer = 17,  // FE-C
  heartRateMonitor = 120,
  speedAndCadence = 121,
  cadenceSensor = 122,
};

// "ant:TYPE:NUMBER", 1 to 127 and 1 to 65535.
std::string deviceId(std::uint8_t type, std::uint16_t number);
struct DeviceKey {
  std::uint8_t type;
  std::uint16_t number;
};
std::optional<DeviceKey> parseDeviceId(const std::string& id);

const char* deviceName(std::uint8_t type);      // "Heart rate"
const char* deviceMeasures(std::uint8_t type);  // words: "trainer power cadence"

inline constexpr double longAgo = -1e9;  // seconds

// The figures of the paired devices that the ride uses.
struct AntReading {
  bool hasPower = false, hasCadence = false, hasHeartRate = false;
  bool powerStale = false;      // the source has given power and fell silent
  bool trainerPresent = false;  // and can be steered
  double power = 0, cadence = 0, heartRate = 0;
  PowerSource powerSource = PowerSource::none;
};

// Everything that is said to and by one ANT stick: sets it up, keeps a channel open for each kind of device,
// and steers the trainer. A plain object: its owner hands it the time in seconds and the bytes that came, and
// writes the messages that takeOutgoing gives. One device of a kind is paired at a time.
class DeviceManager {
 public:
  struct Config {
    double staleSeconds = 4;       // an older value is none
    double responseTimeout = 0.5;  // of the stick
    double startupTimeout = 1;
    // The key that ANT+ gives its adopters. With a wrong one every device stays silent, without an error.
    std::array<std::uint8_t, 8> networkKey = {0x3C, 0x07, 0xE6, 0x91, 0x5A, 0xD4, 0x28, 0x7F};
  };

  struct Device {
    std::string id;
    std::uint8_t type = 0;
    std::uint16_t number = 0;
    std::uint8_t transmissionType = 0;
    bool connected = false;  // paired
    bool seen = false;       // since the stick was set up
    double lastSeen = longAgo;
    std::uint64_t pages = 0, pagesReported = 0;
    Page lastPage{};

    // A value stays until the next one; its time says how old it is.
    std::optional<double> power, cadence, wheelKmh, heartRate;
    double powerTime = longAgo, cadenceTime = longAgo, heartRateTime = longAgo;
    double pedalledTime = longAgo;  // its last power above 0, or turn of the crank
    PowerState powerState;
    CadenceState cadenceState;

    int controlSent = 0, controlFailed = 0, controlOk = 0, controlRejected = 0;
  };

  explicit DeviceManager(Config config);
  DeviceManager() : DeviceManager(Config{}) {}

  // --- the stick ---
  void reset(double now);  // a stick was plugged in
  void stop();             // it is gone; devices and pairs stay
  void tick(double now);   // at every turn of the owner's loop
  void feed(std::span<const std::uint8_t> bytes, double now);
  std::vector<Bytes> takeOutgoing();  // framed, in order

  // --- the rider's devices; an id that is none changes nothing ---
  bool connect(const std::string& id);
  bool disconnect(const std::string& id);
  void restorePaired(const std::vector<std::string>& ids);
  std::vector<std::string> pairedIds() const;
  void searchAgain(double now);  // also for others of a kind whose paired device is silent
  const std::map<std::string, Device>& devices() const { return devices_; }

  // --- the ride ---
  AntReading snapshot(double now) const;
  void dismissPowerLoss();  // the rider goes on without the source that fell silent
  void setGrade(double grade, double massKg, double now);  // percent; rider and bicycle
  void flatten(double now);  // a flat road, repeated for a while until the trainer takes it
  bool flattening(double now) const;

  void emitData(double now);
  std::vector<std::string> takeEvents() { return events_.take(); }

 private:
  enum class State { Idle, Resetting, Configuring, Running };
  struct Channel {
    std::uint8_t number;
    std::uint8_t deviceType;
    std::uint16_t period;  // 1/32768 s
    bool open = false, closing = false;
    bool forAnyone = false;  // it opens next for others than the paired device, too
    std::string heardId{};   // whose pages come on it
  };
  struct Command {
    Bytes bytes;
    std::uint8_t id;
    int channel;
  };
  enum class Pending { none, user, grade };

  // device_manager.cpp
  void configure();
  const Device* pairedDevice(std::uint8_t type) const;  // null: none
  void openChannel(Channel& channel);
  void closeChannel(Channel& channel);
  void queue(std::uint8_t id, std::initializer_list<std::uint8_t> payload);
  void send(std::uint8_t id, std::span<const std::uint8_t> payload);  // past the queue
  Channel* channelAt(int number);
  Device& device(std::uint8_t type, std::uint16_t number, std::uint8_t transmissionType);
  void pushEvent(const char* event, Json more);

  // messages.cpp
  void onMessage(const Message& message, double now);
  void onResponse(Channel* channel, std::uint8_t id, std::uint8_t code, int number, double now);
  void onChannelEvent(Channel& channel, std::uint8_t code);
  void onPage(Channel& channel, const Message& message, double now);
  void readPage(Device& device, const Page& page, double now);

  // trainer_control.cpp
  void controlTrainers(double now);
  void controlTrainer(Device& device, double now);
  void sendControlPage(Device& device, const Channel& channel, const Page& page, Pending kind, double now);
  void onControlTaken(const Channel& channel);
  void onControlFailed(const Channel& channel);
  void onControlRejected(Channel& channel, std::uint8_t code, double now);
  void forgetPending(const Channel& channel);

  Config config_;
  State state_ = State::Idle;
  double resetTime_ = 0;
  std::deque<Command> queue_;
  std::optional<Command> awaited_;  // the one command that the stick has not answered
  double awaitedTime_ = 0;
  std::vector<Bytes> outgoing_;
  Reader reader_;
  std::array<Channel, 5> channels_;
  std::map<std::string, Device> devices_;
  std::set<std::string> paired_;
  EventQueue events_{400};
  std::map<int, double> idRequests_;  // by channel
  bool lowPrioritySearch_ = true;     // until a stick refuses it

  double grade_ = 0, massKg_ = 75;
  bool hasGrade_ = false, forceGrade_ = false;
  bool userSent_ = false;  // the trainer knows the rider's mass
  double gradeAcked_ = 1e9;
  double lastGradeTime_ = longAgo;
  double flattenUntil_ = longAgo;
  Pending pending_ = Pending::none;
  double pendingTime_ = longAgo, pendingGrade_ = 0;
  int pendingChannel_ = -1;
  int refusedStreak_ = 0;
  double lastStuckReopen_ = longAgo;
  double powerCutoff_ = longAgo;  // power until then is no loss
};

}  // namespace pv::ant
