#pragma once
#include <memory>

#include "pv/base/json.h"

// A message bus of the test's own and a bluetoothd on it that knows what a scripted radio plays, in real
// time. While it lives the program takes this bus for the system's.
//
// It is as rude as real ones can be: its first radio is off, it knows no device until that is heard, tells of
// each but once in a scan, and answers "Connect" without a signal that says "Connected".
class PlayedBluetoothd {
 public:
  explicit PlayedBluetoothd(const pv::Json& script);
  ~PlayedBluetoothd();
  void switchOff();           // the radio, as from the desktop's settings
  bool holdsADevice() const;  // which nobody else finds meanwhile

 private:
  struct Daemon;
  std::unique_ptr<Daemon> daemon_;
};
