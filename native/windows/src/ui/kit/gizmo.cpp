/*
 * Draws the handles of a selected object from positions the caller has already worked out in
 * pixels. It only draws; sizes follow impl.scale, with a least width for the lines so that they
 * stay visible when it is small.
 */
#include "ui/kit/gizmo.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/ui_impl.h"

namespace pvw {

void drawGizmo(Ui::Impl& impl, const Gizmo& gizmo) {
  constexpr int segments = 40;
  const float s = impl.scale, width = std::max(2.5f * s, 1.5f);
  const Point centre = gizmo.centre, a = gizmo.turnHandle, b = gizmo.liftHandle;

  std::vector<Point> ring;
  // Runs to 40 inclusive: the 41st point falls on the first and closes the ring.
  for (int i = 0; i <= segments; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / segments;
    ring.push_back({centre.x + std::cos(angle) * gizmo.radii.x, centre.y + std::sin(angle) * gizmo.radii.y});
  }
  impl.polyline(ring, faded(accent, 0.9f), width);
  impl.canvas->line(centre, b, width, faded(secondaryText, 0.9f));

  impl.circle(a.x, a.y, 9 * s, accent);
  impl.circle(a.x, a.y, 4 * s, inkOnAccent);
  impl.circle(b.x, b.y, 9 * s, secondaryText);
  // The tip is 4 units above the centre and the feet 2 below it, which makes an arrow pointing up.
  const Point tip{b.x, b.y - 4 * s};
  for (const float side : {-5.0f, 5.0f})
    impl.canvas->line({b.x + side * s, b.y + 2 * s}, tip, std::max(2 * s, 1.0f), panelColour);
  impl.circle(centre.x, centre.y, 4 * s, ink);
}

}  // namespace pvw
