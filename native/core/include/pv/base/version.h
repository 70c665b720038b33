#pragma once

namespace pv {

// The only place that states the program's version.
inline constexpr const char* appVersion = "0.1.127";

}  // namespace pv
