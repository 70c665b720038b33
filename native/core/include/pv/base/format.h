#pragma once
#include <cstdint>
#include <string>

// Figures as the rider reads them, the same on every screen. A number that is not finite reads as 0.
namespace pv {

std::string clockText(double seconds);         // "0:07", "59:59", "1:00:00"; parts of a second are cut off
std::string clockTextRounded(double seconds);  // the same, rounded

std::string distanceText(double metres, bool imperial, int decimals);  // "12.3 km", "7.7 mi"
std::string heightText(double metres, bool imperial);                  // "1,234 m", "4,049 ft"
std::string heightTextPlain(double metres, bool imperial);             // "1234 m"

enum class Decimals { None, One };
std::string signedText(double value, Decimals decimals);  // "+1.3", "−1.3"; around 0 without a sign

// A printf format for one double, such as "%.1f". At most 63 bytes.
std::string formatNumber(const char* format, double value);
std::string groupThousands(std::int64_t number);  // "12,345,678"

}  // namespace pv
