/*
 * Builds a Workout from the XML events of one file. Outside "workout", ZwoReader keeps the texts
 * of a few elements; inside it, each direct child may become one or more steps, and a text event
 * goes to the step ridden at its offset. depth_ tells direct children from deeper ones, and
 * firstOfElement_ ties a cue to the steps that its element has just added. readZwo runs the
 * reader, throws for files it can't use and turns the reader's counts into notes.
 */
#include <algorithm>
#include <optional>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/base/xml_events.h"
#include "pv/training/workout_text.h"
#include "workout_readers.h"

namespace pv {
namespace {

// The attributes of one element by their lower-case names: writers of these files disagree about the case.
class StepAttributes {
 public:
  explicit StepAttributes(const XmlAttributes& attributes) : attributes_(attributes) {}

  // The key must be given in lower case. When two names differ only in case, the later one wins.
  // Line breaks and tabs become spaces, which is why number needs to trim blanks only.
  std::optional<std::string> text(std::string_view key) const {
    std::optional<std::string> found;
    for (const auto& [name, value] : attributes_)
      if (toLower(name) == key) found = value;
    if (found)
      std::ranges::replace_if(
          *found, [](char c) { return c == '\t' || c == '\n' || c == '\r'; }, ' ');
    return found;
  }

  std::optional<double> number(std::string_view key) const {
    const auto value = text(key);
    return value ? parseNumber(trimText(*value, Trim::Blanks)) : std::nullopt;
  }

  std::optional<std::int32_t> cadence(std::string_view key) const {
    const auto value = number(key);
    return value ? std::optional(toInt32(*value)) : std::nullopt;
  }

  // None unless both are there, so that firstOf goes on to its next candidate.
  std::optional<double> mean(std::string_view first, std::string_view second) const {
    const auto a = number(first), b = number(second);
    return a && b ? std::optional((*a + *b) / 2) : std::nullopt;
  }

 private:
  // Only a reference, so an object of this class must not outlive the event call that made it.
  const XmlAttributes& attributes_;
};

// The order of the values is the order of preference.
double firstOf(std::initializer_list<std::optional<double>> values, double fallback) {
  for (const auto& value : values)
    if (value) return *value;
  return fallback;
}

WorkoutStep steadyStep(double seconds, double power, std::optional<std::int32_t> cadence) {
  return {.seconds = seconds, .startPower = power, .endPower = power, .cadence = cadence};
}

class ZwoReader final : public XmlHandler {
 public:
  std::string name, description, author, sportType;
  WorkoutSteps steps;
  int unlistedSteps = 0, cuesLeftOut = 0;
  bool complete = false;  // the workout's end was found where it belongs

  void startElement(std::string_view written, const XmlAttributes& attributes) override {
    // Only text after the latest start tag counts: a tag inside "name" drops what stood before it.
    buffer_.clear();
    const std::string element = toLower(written);
    if (element == "workout") {
      inWorkout_ = true;
    } else if (inWorkout_ && element == "textevent") {
      addCue(StepAttributes(attributes));
    } else if (inWorkout_ && depth_++ == 0) {
      // Taken before the steps are added, so it points at the element's first step, or past the
      // end when the element adds none.
      firstOfElement_ = steps.size();
      addSteps(element, StepAttributes(attributes));
    }
  }

  void characters(std::string_view text) override {
    constexpr std::size_t enough = 16000;  // bytes of 4000 characters: more than any text that is kept
    // Checked before the append, so the buffer can pass the limit by one piece but then stops
    // growing.
    if (buffer_.size() < enough) buffer_ += text;
  }

  void endElement(std::string_view written) override {
    const std::string element = toLower(written);
    if (element == "workout") {
      inWorkout_ = false;
      complete = depth_ == 0;
    } else if (inWorkout_) {
      // Cues were not counted on the way in, so they must not be counted down here. At depth 0
      // there is nothing to close.
      if (element == "textevent" || depth_ == 0) return;
      // The first half is false when the element added no step; otherwise a "maxeffort" without a
      // duration would name the step before it. A cue's text also takes precedence over the
      // default name.
      const bool unnamed = firstOfElement_ < steps.size() && !steps.back().text;
      if (--depth_ == 0 && element == "maxeffort" && unnamed) steps.back().text = "Max effort";
    } else if (element == "name") {
      name = buffer_;
    } else if (element == "description") {
      description = buffer_;
    } else if (element == "author") {
      author = buffer_;
    } else if (element == "sporttype") {
      sportType = toLower(buffer_);
    }
  }

 private:
  // At the step that is ridden then, which shows only one: an element of intervals has many.
  void addCue(const StepAttributes& attributes) {
    const std::string message = attributes.text("message").value_or("");
    if (trimText(message, Trim::BlanksAndLineBreaks).empty()) return;
    // A cue must stand directly in a step's element. The check for no steps also keeps size() - 1
    // below from wrapping around.
    if (depth_ != 1 || steps.empty()) {
      ++cuesLeftOut;
      return;
    }
    double offset = attributes.number("timeoffset").value_or(0);
    // Walks on from the element's first step. With 60 seconds on and 30 off, a cue at 100 passes
    // both, leaving 10, and lands on the second "on". An offset beyond the end stays at the last
    // step.
    std::size_t step = std::min(firstOfElement_, steps.size() - 1);
    while (step + 1 < steps.size() && offset >= steps[step].seconds) offset -= steps[step++].seconds;
    if (steps[step].text)
      ++cuesLeftOut;
    else
      steps[step].text = message;
  }

  void addSteps(const std::string& element, const StepAttributes& attributes) {
    // Goes first because intervals carry two durations of their own and would fail the check for
    // "duration".
    if (element == "intervalst") return addIntervals(attributes);
    const auto seconds = attributes.number("duration");
    if (!seconds) return;
    const auto power = attributes.number("power"), low = attributes.number("powerlow"),
               high = attributes.number("powerhigh");
    const auto cadence = attributes.cadence("cadence");
    if (element == "steadystate") {
      // A single power wins, then the middle of a range: 0.6 and 0.8 give 0.7. One end alone is
      // taken as it is.
      const double target = firstOf({power, attributes.mean("powerlow", "powerhigh"), low, high}, 0.5);
      steps.push_back(steadyStep(*seconds, target, cadence));
    } else if (element == "warmup" || element == "cooldown" || element == "ramp") {
      // Starts flat and becomes a ramp only when both ends are given; these then replace a single
      // power too.
      WorkoutStep step = steadyStep(*seconds, firstOf({power, low, high}, 0.5), cadence);
      if (low && high) {
        step.startPower = *low;
        step.endPower = *high;
      }
      // Programs disagree about which of the two is a cool-down's start.
      if (element == "cooldown" && step.startPower < step.endPower) std::swap(step.startPower, step.endPower);
      steps.push_back(step);
    } else if (element == "freeride") {
      steps.push_back({.seconds = *seconds, .free = true, .cadence = cadence});
    } else {
      // An unknown element that has a duration keeps its time as free riding, so the length of the
      // workout still holds. "maxeffort" is known and therefore not counted.
      steps.push_back({.seconds = *seconds, .free = true});
      unlistedSteps += element != "maxeffort";
    }
  }

  void addIntervals(const StepAttributes& attributes) {
    // A missing count means 1, and 0 or less is raised to 1.
    const int repeats = std::clamp(toInt32(attributes.number("repeat").value_or(1)), 1, 200);
    const WorkoutStep on =
        steadyStep(attributes.number("onduration").value_or(0),
                   firstOf({attributes.number("onpower"), attributes.mean("poweronlow", "poweronhigh"),
                            attributes.number("poweronhigh"), attributes.number("poweronlow")},
                           1.0),
                   attributes.cadence("cadence"));
    const WorkoutStep off =
        steadyStep(attributes.number("offduration").value_or(0),
                   firstOf({attributes.number("offpower"), attributes.mean("powerofflow", "poweroffhigh"),
                            attributes.number("poweroffhigh"), attributes.number("powerofflow")},
                           0.5),
                   attributes.cadence("cadenceresting"));
    // One step too many is enough for the import to refuse the file.
    for (int i = 0; i < repeats && steps.size() <= mostWorkoutSteps; ++i) {
      // A half without a duration is left out, so three repeats of "on" alone give three steps in
      // a row.
      if (on.seconds > 0) steps.push_back(on);
      if (off.seconds > 0) steps.push_back(off);
    }
  }

  std::string buffer_;  // the text since the last start tag
  bool inWorkout_ = false;
  int depth_ = 0;  // below "workout", cues not counted
  std::size_t firstOfElement_ = 0;
};

}  // namespace

Workout readZwo(std::string_view text) {
  ZwoReader reader;
  const bool whole = readXml(text, reader);
  // Comes before the check for damage, so a running file is named as one even when it breaks off
  // early.
  if (trimText(reader.sportType, Trim::BlanksAndLineBreaks) == "run")
    throw Failure{"This is a running workout. Pelvantir reads cycling workouts."};
  // A file that was read to its end but has no steps is not refused here.
  if (reader.steps.empty() && !whole) throw Failure{"This file is damaged before its first step."};
  Workout workout = {.id = {},
                     .title = std::move(reader.name),
                     .about = std::move(reader.description),
                     .author = std::move(reader.author),
                     .steps = std::move(reader.steps),
                     .notes = {},
                     .hash = {}};
  if (const int count = reader.unlistedSteps)
    workout.notes.push_back(
        formatString("%d step%s of a kind Pelvantir does not know %s kept as free riding.", count,
                     count == 1 ? "" : "s", count == 1 ? "was" : "were"));
  if (const int count = reader.cuesLeftOut)
    workout.notes.push_back(
        formatString("%d cue%s left out: a step shows only one.", count, count == 1 ? " was" : "s were"));
  // Also true of a file in which no "workout" was closed. The count comes from the workout, as the
  // reader's steps have been moved out.
  if (!reader.complete)
    workout.notes.push_back(formatString("The file is damaged after step %zu; the steps before it were kept.",
                                         workout.steps.size()));
  return workout;
}

}  // namespace pv
