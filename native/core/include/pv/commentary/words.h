#pragma once
#include <string>
#include <vector>

// Numbers as a commentator says them. Distances and speeds in the rider's units.
namespace pv::commentary {

std::string numberWord(int n);                                 // "no", "one" … "twenty", "21"
std::string ordinal(int n);                                    // "first" … "twentieth", "21st"
std::string joinNames(const std::vector<std::string>& names);  // "A, B and C"

std::string oneDecimal(double x);                              // 7.5; 8
std::string distanceText(double metres, bool imperial);        // "1.4 miles", "half a mile"; "9.5 kilometres"
std::string durationText(double seconds);                      // "45 seconds", "a minute 15"; without a sign
std::string percentText(double percent);                       // "7.5 percent"; without a sign
std::string rateText(double secondsPerKm, bool imperial);      // "12 seconds a kilometre"; without a sign
std::string speedText(double metresPerSecond, bool imperial);  // "40 kilometres an hour"

}  // namespace pv::commentary
