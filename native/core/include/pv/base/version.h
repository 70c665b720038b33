#pragma once

namespace pv {

// The only place that states the program's version.
inline constexpr const char* appVersion = "0.1.127";

// Where newer versions are looked for. Empty: a developer's build, which looks for none, registers nothing with
// the desktop and sends no diagnostics by itself.
inline constexpr const char* defaultUpdateFeed = "";

}  // namespace pv
