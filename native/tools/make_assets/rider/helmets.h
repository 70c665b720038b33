#pragma once
#include <string>

namespace rider {

// Helmets of other shapes than the model's own, a file each. All show parts of one picture.
void writeHelmets(const std::string& folder);

}  // namespace rider
