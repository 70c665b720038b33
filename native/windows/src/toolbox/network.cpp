/*
 * Keeps one picture of the network for the whole process in atomics, so that any thread may report
 * a request's result or ask for the state without a lock.
 */
#include "toolbox/network.h"

#include <atomic>

#include "platform/clock.h"
#include "pv/base/version.h"

namespace pvw {
namespace {

constexpr double backoffSeconds = 60;
std::atomic<double> offlineUntil = 0;  // seconds
std::atomic<bool> missing = false;     // the last request had no answer
std::atomic<std::uint32_t> returns = 0;

}  // namespace

std::string serviceAgent() {
  return std::string("Pelvantir-Windows/") + pv::appVersion;
}

bool networkBackoffActive() {
  return platform::nowSeconds() < offlineUntil;
}

std::uint32_t networkReturns() {
  return returns;
}

void noteNetwork(Answered answered) {
  const bool here = answered == Answered::yes;
  if (here) offlineUntil = 0;
  if (answered == Answered::no) offlineUntil = platform::nowSeconds() + backoffSeconds;
  // Counts only the change: no, no, yes, yes adds 1. notByThisOne arms it too, but starts no
  // backoff.
  if (missing.exchange(!here) && here) ++returns;
}

}  // namespace pvw
