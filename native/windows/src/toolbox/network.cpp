#include "toolbox/network.h"

#include <atomic>

#include "platform/clock.h"
#include "pv/base/version.h"

namespace pvw {
namespace {

constexpr double backoffSeconds = 60;
std::atomic<double> offlineUntil = 0;  // seconds

}  // namespace

std::string serviceAgent() {
  return std::string("Pelvantir-Windows/") + pv::appVersion;
}

bool networkBackoffActive() {
  return platform::nowSeconds() < offlineUntil;
}

void noteNetwork(Answered answered) {
  offlineUntil = answered == Answered::yes ? 0 : platform::nowSeconds() + backoffSeconds;
}

}  // namespace pvw
