#pragma once
#include <memory>
#include <string>
#include <thread>

#include "platform/ble.h"
#include "pv/base/json.h"

namespace platform::ble {

// A radio with sensors that a script describes, for machines without Bluetooth and for tests. Its sensors
// speak as real ones do. Callbacks come on the thread that moves the time.
class ScriptedRadio : public Radio {
 public:
  explicit ScriptedRadio(const pv::Json& script);
  ~ScriptedRadio() override;

  void advance(double seconds);
  double seconds() const;  // since the script began
  void playInRealTime();   // instead of advance

  RadioState state() override;
  void listen(std::function<void(const Advertisement&)> heard,
              std::function<void(int error)> stopped) override;
  void startScan() override;
  void stopScan() override;
  ScanStatus scanStatus() override;
  std::shared_ptr<Device> open(std::uint64_t address, int addressType, std::function<void()> lost) override;

  struct Air;  // what the radio shares with the devices that were opened

 private:
  std::shared_ptr<Air> air_;
  std::jthread player_;
};

// The script of a list of presets ("trainer:250,strap:150"), or of the file when the text ends in ".json".
// Null, and an error's text, when there is no such preset or file.
pv::Json radioScript(const std::string& text, std::string& error);

}  // namespace platform::ble
