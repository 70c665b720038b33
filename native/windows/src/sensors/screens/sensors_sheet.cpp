#include "sensors/screens/sensors_sheet.h"

#include <algorithm>

#include "sensors/sensor_view.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr std::size_t shownAtOnce = 7;

// The rider's own devices stand first. As long as the sheet is open, a row keeps its place: what is found stands at
// the end, and nothing moves away under the pointer.
struct DeviceList {
  std::vector<std::string> order;  // ids
  ScrollState scroll;

  std::vector<const DeviceView*> rows(const Ui::Impl& impl, std::span<const DeviceView> devices) {
    const bool justOpened = impl.interactive && impl.lastIdCount == 0;
    if (justOpened) *this = {};
    for (const bool own : {true, false})
      for (const DeviceView& device : devices)
        if (device.wanted == own && std::ranges::find(order, device.id) == order.end())
          order.push_back(device.id);
    std::vector<const DeviceView*> list;
    for (const std::string& id : order)
      if (const auto found = std::ranges::find(devices, id, &DeviceView::id); found != devices.end())
        list.push_back(&*found);
    return list;
  }
};

// Answers the y below the box.
float noTrainerHint(Ui::Impl& impl, float x, float y, float width) {
  const float s = impl.scale;
  impl.fillRoundRect({x, y, width, 102 * s}, 14 * s, faded(secondaryText, 0.1f));
  impl.label("No trainer?", x + 20 * s, y + 12 * s, {.size = 18 * s, .weight = 600}, ink);
  impl.paragraph(
      "You can still ride every road. Pelvantir simulates your power, and you set it with Up / Down or the "
      "power slider in the ride. A ride on simulated power is not saved or added to your training log.",
      x + 20 * s, y + 40 * s, width - 40 * s, 15.5f * s, faded(ink, 0.75f));
  return y + 110 * s;
}

void deviceRow(Ui& ui, Ui::Impl& impl, const DeviceView& device, bool hasTrainer, UiRect rect) {
  const float s = impl.scale;
  const UiRect forget{rect.x + rect.w - 130 * s, rect.y, 130 * s, rect.h};
  if (device.wanted) rect.w -= 140 * s;
  const bool offered = !hasTrainer && device.status == LinkStatus::found && isTrainer(device);
  const std::string state = offered ? "Click your trainer to ride with it" : deviceState(device);
  if (impl.button(deviceLabel(device), rect, ButtonStyle::Row, {.detail = state}))
    ui.post({.kind = device.status == LinkStatus::connected ? Action::UseSensor : Action::ConnectSensor,
             .id = device.id});
  if (device.wanted && impl.button("Forget", forget, ButtonStyle::Secondary, {.once = true}))
    ui.post({.kind = Action::ForgetSensor, .id = device.id});
}

void sensorsSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float pitch = 68, others = 432;  // units
  const float s = impl.scale;
  if (!frame.sensors) return ui.leaveSheet();  // nothing is behind it
  const SensorsView& view = *frame.sensors;
  DeviceList& list = impl.state<DeviceList>();
  const std::vector<const DeviceView*> devices = list.rows(impl, view.devices);
  const float status = view.status.empty() ? 0 : 34;
  const auto rows = static_cast<float>(std::clamp<std::size_t>(devices.size(), 1, shownAtOnce));
  const Dialog dialog = dialogFrame(impl, "Trainer and sensors", 860, rows * pitch + others + status,
                                    {.inset = 32, .titleSize = 30});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, w = dialog.content.w;
  const float room = std::min(rows * pitch * s, panel.h - (others + status) * s);

  float y = panel.y + 88 * s;
  impl.label(view.status, x, y, {.size = 16 * s, .maxWidth = w}, accent);
  y += status * s;
  if (devices.empty()) {
    y = noTrainerHint(impl, x, y, w);
    impl.label(
        view.searching ? "Looking for trainers, power meters and heart-rate straps…" : "Nothing found yet.",
        x, y + 16 * s, {.size = 18 * s, .maxWidth = w}, faded(ink, 0.7f));
    y += room;
  } else {
    {
      const float ring = 8 * s;  // round the focused row
      const ScrollView scrolled(impl, list.scroll, pitch * s * static_cast<float>(devices.size()),
                                {x - 2 * ring, y, w + 4 * ring, room});
      UiRect row{x, scrolled.top() + 4 * s, w, 56 * s};
      for (const DeviceView* device : devices) {
        deviceRow(ui, impl, *device, view.hasTrainer, row);
        row.y += pitch * s;
      }
    }
    y = noTrainerHint(impl, x, y + room + 2 * s, w);
  }

  if (impl.button("Power shown and recorded", {x, y + 4 * s, w, 56 * s}, ButtonStyle::Row,
                  {.detail = view.averagePower ? "3 s average" : "Instant"}))
    ui.post(Action::PowerSmoothing, view.averagePower ? 0 : 1);
  impl.paragraph(
      "Click a device marked “Not used” to ride with it instead. Forget stops a device reconnecting by "
      "itself (another trainer in the room).",
      x, y + 70 * s, w, 15 * s, faded(ink, 0.55f));

  const float buttons = panel.y + panel.h - 78 * s;
  if (impl.button(view.searching ? "Searching…" : "Search again", {x, buttons, 200 * s, 52 * s},
                  ButtonStyle::Secondary) &&
      !view.searching)
    ui.post(Action::SearchAgain);
  if (impl.button("Done", {x + w - 200 * s, buttons, 200 * s, 52 * s}, ButtonStyle::Primary)) ui.leaveSheet();
}

}  // namespace

std::string deviceLabel(const DeviceView& device) {
  return joinDots({nameOf(device), device.kinds}, "  ·  ");
}

std::string deviceState(const DeviceView& device) {
  if (device.status == LinkStatus::connecting)
    return isAntId(device.id) ? "Waiting for it (ANT+)" : "Connecting…";
  if (device.status == LinkStatus::lost) return "Waiting for it to come back";
  if (device.status != LinkStatus::connected) return "Found";
  if (!device.use.empty()) return device.use;
  return device.control.empty() ? "Connected" : device.control;
}

ScreenFamily sensorsSheets() {
  return {.sheets = {{.number = Sheet::Sensors, .draw = sensorsSheet, .backspaceLeaves = true}}};
}

}  // namespace pvw
