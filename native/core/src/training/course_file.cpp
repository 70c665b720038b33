/*
 * Converts course files to workouts and back. parseCourseFile sorts the lines by their bracketed
 * section into header values, points and a count of texts; readCourseFile then makes a step of
 * each pair of neighbouring points, with powers as fractions of FTP. writeCourseFile goes the
 * other way with two points a step. Fewer than two points, or watts without a plausible FTP, end
 * in a thrown Failure.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/training/workout_files.h"
#include "pv/training/workout_text.h"
#include "workout_readers.h"

// ERG and MRC: a header of "KEY = value", then points of minutes and a target in watts or percent.
namespace pv {
namespace {

// A target at a time since the start; inWatts tells whether the value is watts or percent.
struct Point {
  double minutes = 0, value = 0;
};

// "12,5<tab>208" with a point: some programs write numbers as their rider's country does.
std::string withDecimalPoints(std::string line) {
  const auto isDigit = [&](std::size_t at) { return at < line.size() && line[at] >= '0' && line[at] <= '9'; };
  // Only a comma directly between two digits changes, so "12, 5" stays two numbers. Starting at 1
  // keeps i - 1 within the line.
  for (std::size_t i = 1; i < line.size(); ++i)
    if (line[i] == ',' && isDigit(i - 1) && isDigit(i + 1)) line[i] = '.';
  return line;
}

// Words that are not numbers are passed over, not refused.
std::vector<double> numbersIn(std::string line) {
  for (char& c : line)
    if (c == '\t' || c == ',' || c == ';') c = ' ';
  std::vector<double> numbers;
  for (const std::string& word : splitText(line, ' '))
    if (const auto number = parseNumber(word)) numbers.push_back(*number);
  return numbers;
}

struct CourseFile {
  std::map<std::string, std::string> header;  // by upper-case key
  std::optional<bool> watts;                  // what the line "MINUTES …" says
  std::vector<Point> points;
  int texts = 0;

  // A key that comes twice keeps its last value.
  void readHeaderLine(const std::string& line) {
    const std::size_t equals = line.find('=');
    if (equals != std::string::npos) {
      header[toUpper(trimText(line.substr(0, equals), Trim::Blanks))] =
          trimText(line.substr(equals + 1), Trim::Blanks);
      return;
    }
    const std::string words = toUpper(line);
    const auto has = [&](const char* word) { return words.find(word) != std::string::npos; };
    if (!words.starts_with("MINUTES")) return;
    // The last such line decides, and one that names no unit leaves the choice to inWatts.
    watts.reset();
    if (has("WATT"))
      watts = true;
    else if (has("PERCENT") || has("%"))
      watts = false;
  }

  void readDataLine(const std::string& line) {
    constexpr std::size_t mostPoints = 6003;  // two a step, and a few too many
    // "12,5<tab>208" gives 12.5 and 208 at once. "0,100" turns into the single number 0.100, so
    // the untouched line is read again and gives 0 and 100.
    std::vector<double> numbers = numbersIn(withDecimalPoints(line));
    if (numbers.size() < 2) numbers = numbersIn(line);  // "0,100": there the comma is what parts them
    if (numbers.size() >= 2 && std::isfinite(numbers[0]) && std::isfinite(numbers[1]) &&
        points.size() < mostPoints)
      points.push_back({numbers[0], numbers[1]});
  }

  // Without a declared unit the values decide: one point above 400 makes the whole file watts.
  bool inWatts() const {
    constexpr double noPercentage = 400;
    return watts.value_or(std::any_of(points.begin(), points.end(),
                                      [](const Point& point) { return point.value > noPercentage; }));
  }

  std::string value(const std::string& key) const {  // empty when it has none
    const auto found = header.find(key);
    return found == header.end() ? "" : found->second;
  }
};

// Each bracketed line replaces the section, closing ones included. "[END COURSE HEADER]" matches
// no branch, so what follows it is ignored until the next known section.
CourseFile parseCourseFile(std::string_view text) {
  CourseFile course;
  std::string section;
  for (const std::string& raw : splitText(replaceAll(std::string(text), "\r", ""), '\n')) {
    const std::string line = trimText(raw, Trim::Blanks);
    if (line.starts_with('['))
      section = toUpper(line);
    else if (section == "[COURSE HEADER]" && !line.empty())
      course.readHeaderLine(line);
    else if (section == "[COURSE DATA]")
      course.readDataLine(line);
    else if (section == "[COURSE TEXT]")
      course.texts += !line.empty();
  }
  return course;
}

}  // namespace

Workout readCourseFile(std::string_view text) {
  const CourseFile course = parseCourseFile(text);
  if (course.points.size() < 2) throw Failure{"This workout has no steps."};
  Workout workout;
  double scale = 0.01;
  if (course.inWatts()) {
    const std::string written = course.value("FTP");
    // A missing or unreadable FTP becomes 0 and fails the range below. The range also keeps the
    // division by ftp sound.
    const double ftp = parseNumber(written).value_or(0);
    if (!(ftp >= 50 && ftp <= 600))
      throw Failure{
          "This ERG file gives watts without the FTP they were written for, so its targets cannot be scaled "
          "to you."};
    // 208 W written for an FTP of 260 becomes 0.8. Percentages use the 0.01 set above, so 80
    // becomes 0.8 as well.
    scale = 1 / ftp;
    workout.notes.push_back("Written in watts for an FTP of " + written +
                            " W; kept as percentages so it scales to yours.");
  }
  for (std::size_t i = 1; i < course.points.size(); ++i) {
    // Points at 0, 0.125 and 0.25 minutes lie at 0, 7.5 and 15 s and round to 0, 8 and 15. The
    // steps get 8 and 7 s, and their sum stays 15.
    const Point &from = course.points[i - 1], &to = course.points[i];
    // Not the step is rounded, or 40 steps of 7.5 s would last 20 s too long.
    const double seconds = std::round(to.minutes * 60) - std::round(from.minutes * 60);
    // A point that goes back in time gives a negative length and makes no step either.
    if (seconds >= 1)  // two points at one minute are a jump
      workout.steps.push_back(
          {.seconds = seconds, .startPower = scale * from.value, .endPower = scale * to.value});
  }
  if (const int count = course.texts)
    workout.notes.push_back(formatString("%d text%s left out: Pelvantir reads cues from ZWO files only.",
                                         count, count == 1 ? " was" : "s were"));
  workout.title = course.value("DESCRIPTION");
  if (workout.title.empty()) workout.title = course.value("FILE NAME");
  return workout;
}

std::string writeCourseFile(const Workout& workout, std::optional<double> ftp) {
  // A line break in the title would otherwise start another header line.
  const std::string title = replaceAll(workout.title, "\n", " ");
  std::string text = "[COURSE HEADER]\nVERSION = 2\nUNITS = ENGLISH\nDESCRIPTION = " + title +
                     "\nFILE NAME = " + title + "\n";
  text += ftp ? formatString("FTP = %d\nMINUTES WATTS\n", toInt32(*ftp)) : "MINUTES PERCENT\n";
  text += "[END COURSE HEADER]\n[COURSE DATA]\n";
  // A target of 0.8 is written as 208 with an FTP of 260, and as 80 without one.
  const double factor = ftp.value_or(100);
  double elapsed = 0;
  // Writes at the current elapsed time, so a step's seconds are added between its two calls. The
  // end of one step and the start of the next then share a minute, which readCourseFile takes as a
  // jump.
  const auto point = [&](double target) {
    text += formatString("%.2f\t%.0f\n", elapsed / 60, factor * target);
  };
  for (const WorkoutStep& step : workout.steps) {
    constexpr double freeTarget = 0.5;  // these formats know no free riding
    point(step.free ? freeTarget : step.startPower);
    elapsed += step.seconds;
    point(step.free ? freeTarget : step.endPower);
  }
  return text + "[END COURSE DATA]\n";
}

}  // namespace pv
