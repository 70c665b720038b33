#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// Small texts that many screens write.
namespace pvw {

std::string plural(std::int64_t count, std::string_view one,
                   std::string_view many = {});  // "1 road", "1,200 roads"
// The parts that are not empty, with a dot between them: " · " or "  ·  ".
std::string joinDots(std::initializer_list<std::string_view> parts, std::string_view separator = " · ");
// For figures: 0 for what is no number and for what lies beyond 32 bits.
double shownNumber(double value);
std::string wholeText(double value);            // "205", rounded
std::int32_t controlId(std::string_view text);  // a slider's id, never negative

}  // namespace pvw
