#pragma once
#include <string>

#include "toolbox/options.h"

namespace pvw {

// Other servers for one run: PELVANTIR_API_BASE, PELVANTIR_SOCIAL_BASE, PELVANTIR_STUDIO_BASE,
// PELVANTIR_TERRAIN_BASE, PELVANTIR_MP_URL.
void applyEnvironmentOverrides(Options& options);

// The variable's value when it is safe to send a session to: encrypted, or this machine itself. Else "".
std::string readUrlOverride(const std::string& variable);

}  // namespace pvw
