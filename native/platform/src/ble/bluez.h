#pragma once
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "ble/bluez_objects.h"

namespace platform::ble {

// The connection to bluetoothd and a copy of its objects, kept up to date by its signals.
//
// Every call is sent without waiting inside the D-Bus library: a waiting one would hold back all signals, and
// one strap that is slow to connect would freeze the trainer's power. Signals come on the library's thread,
// which holds the library's lock: so nothing is sent while lock is held.
class Bluez {
 public:
  using Seconds = std::chrono::duration<double>;
  using Lock = std::unique_lock<std::mutex>;

  Bluez();  // throws sdbus::Error when there is no system bus
  ~Bluez();

  std::mutex lock;  // guards what follows
  BluezObjects objects;
  std::function<void(const Advertisement&)> heard;
  std::function<void(int error)> stopped;
  ScanStatus scan = ScanStatus::created;
  int connecting = 0;  // the scan rests meanwhile: some adapters can't do both

  // Devices that are open, and whom to tell about them.
  struct Listener {
    std::string path;
    std::function<void()> lost;
    bool established = false;  // lost is told once, for a link that was there
    std::map<std::string, std::function<void(const Bytes&)>> received;  // by the characteristic's path
  };
  std::set<std::shared_ptr<Listener>> listeners;

  // Waits with the lock until ready answers true; it is asked whenever anything has changed.
  bool waitFor(Lock& guard, Seconds longest, const std::function<bool()>& ready);
  void wake() { changed_.notify_all(); }

  struct Reply {
    bool arrived = false;
    std::string error, text;  // empty when all went well
  };
  // Ends early, as unreachable, when giveUp answers true. The lock must not be held.
  template <typename... Arguments>
  Reply call(const std::string& path, const char* interface, const char* method, Seconds longest,
             const std::function<bool()>& giveUp, const Arguments&... arguments) {
    const auto proxy = sdbus::createProxy(*connection_, "org.bluez", path);
    const auto reply = std::make_shared<Reply>();
    proxy->callMethodAsync(method)
        .onInterface(interface)
        .withTimeout(longest)
        .withArguments(arguments...)
        .uponReplyInvoke([this, reply, path, method](const sdbus::Error* error) {
          const std::lock_guard guard(lock);
          if (!error) onDone(path, method);
          reply->arrived = true;
          if (error) reply->error = error->getName(), reply->text = error->getMessage();
          wake();
        });
    Lock guard(lock);
    const bool answered = waitFor(guard, longest, [&] { return reply->arrived || (giveUp && giveUp()); });
    if (!answered || !reply->arrived) return {false, "org.bluez.Error.Failed", "no answer"};
    return *reply;
  }
  void tell(const std::string& path, const char* interface,
            const char* method);  // nobody waits for the answer

  // The path of the radio that is used: of several the first that is on and can look for devices. It stays the
  // one while it can. Empty when there is none. With the lock.
  std::string adapter();

 private:
  using Calls = std::vector<std::function<void()>>;

  void askForObjects();
  void onObjects(sdbus::Message& signal);
  void onProperties(sdbus::Message& signal);
  void onOwner(sdbus::Message& signal);
  void onDone(const std::string& path, std::string_view method);
  void loseBelow(const std::string& path, Calls& calls);
  void endScan(const std::string& adapter, Calls& calls);
  void finish(Lock& guard, const Calls& calls);

  std::unique_ptr<sdbus::IConnection> connection_;
  std::unique_ptr<sdbus::IProxy> root_;
  std::condition_variable changed_;
  std::string adapter_;
  bool listed_ = false;  // the first list of objects has come, or never will
};

}  // namespace platform::ble
