#pragma once
#include <string>
#include <string_view>

#include "pv/training/workout.h"

// One reader for each format. They keep durations, powers and texts as the file has them, and leave the id,
// the hash and every limit to the import.
namespace pv {

// Thrown where a file can't become a workout.
struct Failure {
  std::string message;  // for the rider
};

Workout readZwo(std::string_view text);
Workout readCourseFile(std::string_view text);

}  // namespace pv
