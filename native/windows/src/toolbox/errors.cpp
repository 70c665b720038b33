/*
 * Prints lines at once and collects the run's errors under a lock; readers get copies.
 */
#include "toolbox/errors.h"

#include <cstdio>

namespace pvw {

void say(const std::string& line) {
  std::fprintf(stdout, "%s\n", line.c_str());
  std::fflush(stdout);
}

void printErrorLine(const std::string& line) {
  std::fprintf(stderr, "%s\n", line.c_str());
  std::fflush(stderr);
}

bool Errors::fail(const std::string& text) {
  const std::lock_guard lock(lock_);
  texts_.push_back(text);
  // Printed while the lock is held, so lines from several threads appear in the order in which the
  // list keeps them.
  printErrorLine("error: " + text);
  return false;
}

std::vector<std::string> Errors::all() const {
  const std::lock_guard lock(lock_);
  return texts_;
}

std::string Errors::last() const {
  const std::lock_guard lock(lock_);
  return texts_.empty() ? "" : texts_.back();
}

bool Errors::empty() const {
  const std::lock_guard lock(lock_);
  return texts_.empty();
}

void Errors::clear() {
  const std::lock_guard lock(lock_);
  texts_.clear();
}

}  // namespace pvw
