#pragma once
#include <string>

#include "rider/rider.h"

namespace pvw {

// Signs somebody in who doesn't exist, at an account that answers nothing: for pictures and tests. Nothing is kept.
struct SampleAccount {
  std::string name = "Sample Rider", email = "sample.rider@example.com";
  std::string token = {};  // "" makes no request that needs one
};
void signInSample(Rider& rider, const SampleAccount& account = {});

}  // namespace pvw
