/*
 * Turns a drag along the chart into a start in metres and captions the result. The caller keeps
 * the place between frames by passing the answer back in, while the drag itself is held in
 * Ui::Impl.
 */
#include "ui/kit/start_picker.h"

#include <algorithm>

#include "pv/base/format.h"

namespace pvw {

double startPicker(Ui::Impl& impl, const UiRect& chart, double lengthM, double startM, bool imperial) {
  constexpr double beginningM = 150;  // a start so close to it means the beginning
  constexpr double shortestRideM = 300;
  // The press must fall on the chart, but the drag then goes on outside it, with the share
  // clamped.
  if (impl.interactive && impl.pointerPressed && contains(chart, impl.pressX, impl.pressY))
    impl.sliderDrag = true;
  if (impl.sliderDrag && lengthM > 0) {
    const double share = std::clamp((impl.pointerX - chart.x) / std::max(chart.w, 1.0f), 0.0f, 1.0f);
    // On 10 km, a share of 0.01 is 100 m and becomes 0; 0.99 is held at 9700 m.
    startM =
        share * lengthM < beginningM ? 0 : std::min(std::max(lengthM - shortestRideM, 0.0), share * lengthM);
  }
  // Cleared after the place is taken, so the frame of the release still counts.
  if (!impl.pointerDown) impl.sliderDrag = false;

  const std::string caption = startM > 0    ? "Start at " + pv::distanceText(startM, imperial, 1)
                              : startM == 0 ? "Start from the beginning"
                                            : "Drag on the profile to start anywhere";
  const bool chosen = startM >= 0;
  impl.label(caption, chart.x, chart.y + chart.h + 3 * impl.scale,
             {.size = 14 * impl.scale, .weight = chosen ? 600 : 400}, chosen ? accent : faded(ink, 0.5f));
  return startM;
}

}  // namespace pvw
