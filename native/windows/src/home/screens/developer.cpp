#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "home/developer_settings.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// Switches for trying and measuring, in test builds only.
namespace pvw {
namespace {

struct DeveloperRow {
  std::string_view label;
  std::string detail;
  const char* command;
  int next;  // the value that a click asks for
};

DeveloperRow ridersRow(int riders) {
  constexpr std::array counts = {0, 8, 16, 25, 40, 0};
  const auto now = std::find(counts.begin(), counts.end() - 1, riders);
  return {"Simulated test riders", riders == 0 ? "Off" : std::to_string(riders) + " riders, marked SIM",
          "dev-sim-riders", now == counts.end() - 1 ? 0 : *(now + 1)};
}

DeveloperRow animationRow(const std::string& name) {
  constexpr int v1 = 1, baseline = 2, v2 = 0;
  if (name == "v1") return {"Rider animation", "Stage 1", "dev-rider-anim", baseline};
  if (name == "baseline") return {"Rider animation", "Baseline", "dev-rider-anim", v2};
  return {"Rider animation", "Stage 2", "dev-rider-anim", v1};
}

DeveloperRow tierRow(const std::string& tier) {
  constexpr int high = 1, low = 2, automatic = 0;
  if (tier == "high") return {"Quality tier", "High (desktop plans)", "dev-tier", low};
  if (tier == "low") return {"Quality tier", "Low (the phone's plans)", "dev-tier", automatic};
  return {"Quality tier", "Automatic", "dev-tier", high};
}

DeveloperRow switchRow(std::string_view label, bool on, const char* command) {
  return {label, on ? "On" : "Off", command, !on};
}
// The setting leaves something out.
DeveloperRow withoutRow(std::string_view label, bool without, const char* off, const char* command) {
  return {label, without ? off : "On", command, !without};
}

void drawDeveloper(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float head = 136, foot = 118, pitch = 60;  // units
  const float s = impl.scale;
  const DeveloperSettings& settings = *frame.developer;
  const std::vector<DeveloperRow> rows = {
      ridersRow(settings.simRiders),
      switchRow("Performance line in the ride", settings.perfLine, "dev-perf"),
      switchRow("Sensor data lines", settings.sensorLines, "dev-sensor-lines"),
      animationRow(settings.riderAnim),
      tierRow(settings.tier),
      withoutRow("Shadows", settings.noShadows, "Off (diagnosis)", "dev-no-shadows"),
      withoutRow("Photoscanned models", settings.noModels, "Off (diagnosis)", "dev-no-models"),
      withoutRow("Texture compression (BC7 / BC5)", settings.noBc, "Off (RGBA8, A/B)", "dev-no-bc")};
  const auto count = static_cast<float>(rows.size());
  const Dialog dialog = dialogFrame(impl, "Developer settings", 820, head + foot + pitch * count,
                                    {.inset = 32, .titleSize = 30});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, w = dialog.content.w;
  impl.paragraph(
      "Test builds only (this build and the internal channel). They apply from the next ride; a switch on "
      "the command line still wins.",
      x, panel.y + 76 * s, w, 15 * s, faded(ink, 0.6f));
  const float step = std::min(pitch, (panel.h / s - head - foot) / count);
  RowList list(impl, x, panel.y + head * s, w, step * 52 / pitch, step * 8 / pitch);
  for (const DeveloperRow& row : rows)
    if (list.row(row.label, row.detail))
      ui.post({.kind = Action::Choice, .text = row.command, .value = static_cast<double>(row.next)});
  const std::string device = settings.installId.empty() ? "" : "device " + settings.installId;
  impl.label(joinDots({settings.versionLabel, settings.channelLabel, device}, "  ·  "), x,
             list.bottom() + 4 * s, {.size = 13 * s, .maxWidth = w}, faded(ink, 0.5f));
  closeButton(impl, panel, "Done", 200, 52, 72);
}

}  // namespace

ScreenFamily developerSheet() {
  return {.sheets = {{.number = Sheet::Developer,
                      .draw = drawDeveloper,
                      .shownWhen = [](const UiFrame& frame) { return frame.developer != nullptr; },
                      .otherwise = Otherwise::Leave}}};
}

}  // namespace pvw
