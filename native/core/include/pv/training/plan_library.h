#pragma once
#include <vector>

#include "pv/training/program.h"

namespace pv {

// The training plans that every rider has. Made once, safe from any thread, never changed.
const std::vector<Program>& libraryPlans();

}  // namespace pv
