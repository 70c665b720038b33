#pragma once
#include <string>
#include <vector>

#include "ride/ride_hud.h"
#include "ui/ui_impl.h"

namespace pvw {

enum class PauseItem {
  Resume,
  Finish,
  Sensors,
  Camera,
  Units,
  Light,
  Others,
  FullScreen,
  StreamKey,
  GoLive,
  StopStream,
  Settings,
  Shortcuts,
  Report,
  Quit,
};
struct PauseRow {
  PauseItem item;
  std::string label, detail;
};
// The menu as this frame allows it: nothing that leads nowhere.
std::vector<PauseRow> pauseRows(const Ui& ui, const UiFrame& frame);

// Where "Finish ride" leads.
Sheet sheetAtFinish(const RideSummary& summary);

// "A ride shorter than 200 m is not saved."
std::string tooShortText(bool imperial);

}  // namespace pvw
