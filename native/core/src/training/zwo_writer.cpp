/*
 * Writes a workout as XML that readZwo can read, whose names match these in lower case. writeZwo
 * goes through the steps once: alternating steady pairs are folded into one IntervalsT element,
 * and each other step goes through singleStep as an element of its own. Powers keep three decimals
 * at most, and durations are written as whole numbers.
 */
#include <algorithm>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/training/workout_files.h"
#include "pv/training/workout_text.h"

namespace pv {
namespace {

constexpr const char* stepIndent = "        ";

// Without the control characters that no XML file may hold, not even escaped.
std::string escapeXml(std::string text) {
  text = validUtf8(text);
  // Where char is signed, the bytes of characters beyond ASCII are negative; the first test keeps
  // them.
  std::erase_if(text, [](char c) { return c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r'; });
  // The ampersand must go first, or the "&" of "&lt;" would be escaped again to "&amp;lt;".
  text = replaceAll(std::move(text), "&", "&amp;");
  text = replaceAll(std::move(text), "<", "&lt;");
  text = replaceAll(std::move(text), ">", "&gt;");
  return replaceAll(std::move(text), "\"", "&quot;");
}

// Puts the value in as it is, so free text has to pass through escapeXml before.
std::string attribute(const char* name, const std::string& value) {
  return std::string(" ") + name + "=\"" + value + "\"";
}
std::string attribute(const char* name, double wholeNumber) {
  return attribute(name, std::to_string(toInt64(wholeNumber)));
}
std::string cadence(const char* name, const WorkoutStep& step) {
  // Nothing is written for a step without a cadence, so it is read back without one.
  return step.cadence ? attribute(name, *step.cadence) : "";
}

// Both steps must be steady and without text: only their start powers are written, and the element
// has no place for a cue.
std::string intervals(const WorkoutStep& on, const WorkoutStep& off, std::size_t repeats) {
  return stepIndent + ("<IntervalsT" + attribute("Repeat", std::to_string(repeats))) +
         attribute("OnDuration", on.seconds) + attribute("OffDuration", off.seconds) +
         attribute("OnPower", formatFraction(on.startPower)) +
         attribute("OffPower", formatFraction(off.startPower)) + cadence("Cadence", on) +
         cadence("CadenceResting", off) + "/>\n";
}

std::string rampName(const WorkoutSteps& steps, std::size_t i) {
  const bool rises = steps[i].endPower > steps[i].startPower;
  // Only a rise at the very start is a Warmup and only a fall at the very end a Cooldown. A rising
  // last step must stay a Ramp, since the reader swaps the powers of a rising cool-down.
  if (i == 0 && rises) return "Warmup";
  return i + 1 == steps.size() && !rises ? "Cooldown" : "Ramp";
}

std::string singleStep(const WorkoutSteps& steps, std::size_t i) {
  const WorkoutStep& step = steps[i];
  std::string name = "SteadyState", power = attribute("Power", formatFraction(step.startPower));
  if (step.free) {
    name = "FreeRide";
    power.clear();
  } else if (!step.steady()) {
    name = rampName(steps, i);
    power = attribute("PowerLow", formatFraction(step.startPower)) +  // the start's, also of a falling ramp
            attribute("PowerHigh", formatFraction(step.endPower));
  }
  std::string line =
      stepIndent + ("<" + name) + attribute("Duration", step.seconds) + power + cadence("Cadence", step);
  if (!step.text) return line + "/>\n";
  // A step's text goes into a child element at offset 0, which the reader gives back to this step.
  return line + ">\n" + stepIndent + "    <textevent timeoffset=\"0\"" +
         attribute("message", escapeXml(*step.text)) + "/>\n" + stepIndent + "</" + name + ">\n";
}

}  // namespace

std::string writeZwo(const Workout& workout) {
  std::string text = "<workout_file>\n    <author>" + escapeXml(workout.author) + "</author>\n    <name>" +
                     escapeXml(workout.title) + "</name>\n    <description>" + escapeXml(workout.about) +
                     "</description>\n    <sportType>bike</sportType>\n    <tags/>\n    <workout>\n";
  const WorkoutSteps& steps = workout.steps;
  // The loop has no step of its own: the body moves i on by one step or by all the pairs it wrote.
  for (std::size_t i = 0; i < steps.size();) {
    // Steps with a text stay single so that the text is not lost, and two equal powers make no
    // interval.
    const bool interval = i + 1 < steps.size() && steps[i].steady() && steps[i + 1].steady() &&
                          !steps[i].text && !steps[i + 1].text &&
                          steps[i].startPower != steps[i + 1].startPower;
    constexpr std::size_t mostRepeats = 200;  // more of them in one block are not read back
    // A run of 450 equal pairs becomes blocks of 200, 200 and 50. A single pair is written as
    // separate steps.
    const std::size_t repeats = interval ? std::min(countPairs(steps, i, sameStep), mostRepeats) : 0;
    if (repeats >= 2) {
      text += intervals(steps[i], steps[i + 1], repeats);
      i += 2 * repeats;
    } else {
      text += singleStep(steps, i++);
    }
  }
  return text + "    </workout>\n</workout_file>\n";
}

}  // namespace pv
