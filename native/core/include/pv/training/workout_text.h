#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Texts out of workout files, and figures of workouts as the rider reads them.
namespace pv {

enum class Trim { Blanks, BlanksAndLineBreaks };
std::string trimText(std::string_view text, Trim trim);  // knows the blanks of every script

// Without carriage returns and blanks around it, and at most so many characters long.
std::string cleanText(std::string_view text, std::size_t limit);

std::string formatFraction(double value);  // at most three decimals: "0.75", "1"

std::string targetText(std::optional<double> ftp, double fraction);  // "188 W", without an FTP "75 %"
std::string shortDurationText(double seconds);                       // "10 min", "1:30", "45 s"
std::string zoneName(double fraction);                               // "sweet spot"

}  // namespace pv
