#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "pv/training/workout.h"

// Workouts as other programs keep them: ZWO, ERG and MRC files.
namespace pv {

inline constexpr std::size_t largestWorkoutFile = 1'000'000;  // bytes
std::string tooLargeText(std::size_t bytes);                  // why a larger one is refused

// The format is told by the content. What had to be changed stands in the workout's notes. None when the file
// is refused; error then says why. fallbackTitle serves a file that names none.
[[nodiscard]] std::optional<Workout> importWorkoutFile(std::string_view bytes,
                                                       const std::string& fallbackTitle, RandomSource random,
                                                       std::string& error);

std::string writeZwo(const Workout& workout);

// With an FTP an ERG file in watts, without one an MRC file in percent.
std::string writeCourseFile(const Workout& workout, std::optional<double> ftp);

}  // namespace pv
