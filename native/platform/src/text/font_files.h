#pragma once
#include <fontconfig/fontconfig.h>

#include <string>

namespace platform {

// The fonts that may be used: the shipped ones and, behind them, the system's. Never coloured ones. Made
// once, on whichever thread asks first; it may then be searched from any.
FcConfig* fontConfig();

std::string patternText(const FcPattern* pattern, const char* property);

}  // namespace platform
