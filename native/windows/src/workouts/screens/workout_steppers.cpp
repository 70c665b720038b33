/*
 * Draws the rows of buttons with which one block of a workout is changed, and writes each click
 * straight into the block. blockSteppers picks the rows by the block's kind; a Steppers object
 * draws them one below the other, keeping the y of the next. Texts are made before the click is
 * known, so a changed value shows its new text when the rows are drawn again.
 */
#include "workouts/screens/workout_steppers.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pv/base/text.h"
#include "pv/training/workout_text.h"
#include "workouts/workout_chart.h"

namespace pvw {
namespace {

constexpr float rowHeight = 40, buttonWidth = 46, buttonGap = 6;

// What was opened beyond the bounds stays there until the rider leads it back.
template <typename Number>
Number stepped(Number value, Number step, Number least, Number most) {
  // The bounds widen to take in the present value. With 80 repeats and a most of 60, a step up
  // stays at 80 and a step down gives 79, not 60.
  return std::clamp(value + step, std::min(value, least), std::max(value, most));
}

struct Value {
  std::string text;
  Colour colour = accent;
  std::string note = {};
};

class Steppers {
 public:
  Steppers(Ui::Impl& impl, double ftp, float x, float y, float width)
      : impl_(impl), ftp_(ftp), x_(x), y_(y), width_(width) {}

  void duration(const char* label, double& seconds, double least = leastBlockS) {
    const std::string text = seconds < 1 ? "none" : pv::shortDurationText(std::round(seconds));
    // Written only on a click, so a time with fractions is not rounded by merely being shown.
    if (const int step = row(label, {text}, false)) seconds = steppedDuration(seconds, step, least);
  }
  void power(const char* label, double& share) {
    const double percent = std::round(share * 100);
    const std::string note = pv::targetText(ftp_, share) + " · " + pv::zoneName(share);
    const int step = row(label, {pv::formatString("%.0f %%", percent), effortColour(share), note}, true);
    // Steps count in whole percent from the rounded value: a share of 0.883 shows as 88 %, and +5
    // makes it 0.93.
    if (step) share = stepped(percent, static_cast<double>(step), 30.0, 100 * pv::highestTarget) / 100;
  }
  void repeats(std::int32_t& count) {
    // Without a click the step is 0, and stepped then gives the count back unchanged, even one out
    // of bounds.
    count = stepped(count, row("Repeats", {pv::formatString("%d ×", count)}, false), 1, 60);
  }
  // Below the slowest the rider is free again.
  void cadence(std::optional<std::int32_t>& rpm) {
    constexpr std::int32_t slowest = 45, fastest = 130;
    const Value value = rpm ? Value{pv::formatString("%d rpm", *rpm), ink} : Value{"free", faded(ink, 0.5f)};
    const int step = row("Cadence", value, false);
    if (!step) return;
    if (!rpm)
      rpm = step > 0 ? 85 : 90;
    else
      rpm = stepped(*rpm, 5 * step, 0, fastest);
    if (*rpm < slowest) rpm.reset();
  }
  void text(const char* words) {
    impl_.paragraph(words, x_, y_ + 4 * impl_.scale, width_, 14 * impl_.scale, faded(ink, 0.6f));
    y_ += 32 * impl_.scale;
  }
  float bottom() const { return y_; }

 private:
  // Answers the clicked step: -5, -1, 1, 5, or 0.
  int row(const char* label, const Value& value, bool coarse) {
    const float s = impl_.scale, middle = y_ + rowHeight * s / 2;
    struct Step {
      const char* label;
      int by;
    };
    constexpr std::array<Step, 4> steps = {{{"−5", -5}, {"−", -1}, {"+", 1}, {"+5", 5}}};
    impl_.drawMiddle(impl_.text(label, {.size = 17 * s}), x_, middle, faded(ink, 0.8f));
    const int count = coarse ? 4 : 2;
    // The gap after the last button is taken off again: four buttons take 4 * 52 - 6 = 202 units,
    // two take 98. Note and value are then set leftwards from there.
    float left = x_ + width_ - (static_cast<float>(count) * (buttonWidth + buttonGap) - buttonGap) * s;
    float right = left - 14 * s;
    if (!value.note.empty()) {
      const TextEntry& note = impl_.text(value.note, {.size = 14 * s});
      impl_.drawMiddle(note, right, middle, faded(ink, 0.6f), Align::Right);
      right -= note.width + 12 * s;
    }
    impl_.drawMiddle(impl_.text(value.text, {.size = 19 * s, .weight = 600}), right, middle, value.colour,
                     Align::Right);
    int clicked = 0;
    for (const Step& step : steps) {
      if (!coarse && std::abs(step.by) > 1) continue;
      const UiRect button{left, y_ + 2 * s, buttonWidth * s, (rowHeight - 6) * s};
      if (impl_.button(step.label, button, ButtonStyle::Quiet)) clicked = step.by;
      left += (buttonWidth + buttonGap) * s;
    }
    y_ += rowHeight * s;
    return clicked;
  }

  Ui::Impl& impl_;
  double ftp_;
  float x_, y_, width_;
};

}  // namespace

// Going up adds the step of the present length: 55 s becomes 60, then 75. Going down takes the
// step of the stretch just below, so 60 goes back to 55, and lands on a multiple of it: 67 becomes
// 60, 1210 becomes 1200. A direction of 0 would count as down, so call it only after a click.
double steppedDuration(double seconds, int direction, double least) {
  const auto stepAt = [](double value) {
    return value < 60 ? 5 : value < 300 ? 15 : value < 1200 ? 60 : 300;
  };
  if (direction > 0) return std::min(seconds + stepAt(seconds), std::max(seconds, longestBlockS));
  const double step = stepAt(seconds - 1);
  return std::max(std::ceil((seconds - step) / step) * step, least);
}

float blockSteppers(Ui::Impl& impl, pv::WorkoutBlock& block, double ftp, float x, float y, float width) {
  Steppers rows(impl, ftp, x, y, width);
  switch (block.kind) {
    case pv::BlockKind::FreeRide:
      rows.duration("Time", block.seconds);
      rows.text("No target: ride as you like, or all out if the note says so.");
      return rows.bottom();
    case pv::BlockKind::Steady:
      rows.duration("Time", block.seconds);
      rows.power("Power", block.startPower);
      // A steady block has one power, so the end follows the start at every drawing, not only
      // after a click.
      block.endPower = block.startPower;
      break;
    case pv::BlockKind::Intervals:
      rows.repeats(block.repeats);
      rows.duration("Work", block.seconds);
      rows.power("Work power", block.startPower);
      rows.duration("Rest", block.offSeconds, 0);
      // For intervals endPower is the power of the rest. Its row goes as soon as the rest falls
      // below one second, the same limit at which the time reads "none"; the power itself is kept.
      if (block.offSeconds >= 1) rows.power("Rest power", block.endPower);
      break;
    default:
      rows.duration("Time", block.seconds);
      rows.power("From", block.startPower);
      rows.power("To", block.endPower);
  }
  rows.cadence(block.cadence);
  return rows.bottom();
}

}  // namespace pvw
