/*
 * Runs prepare on a thread and turns its answer, or an exception, into the state loaded or failed.
 * Texts for the page travel separately, under a mutex.
 */
#include "app/world_load.h"

#include <exception>

namespace pvw {
namespace {

bool prepared(Errors& errors, const WorldLoad::Prepare& prepare, const std::stop_token& stop) {
  try {
    return prepare(stop);
  } catch (const std::exception& error) {
    return errors.fail(std::string("loading the world: ") + error.what());
  } catch (...) {
    return errors.fail("loading the world failed");
  }
}

}  // namespace

bool WorldLoad::start(Errors& errors, Prepare prepare) {
  if (started()) return false;
  // A stop source that was used stays stopped, so each load gets a new one.
  stop_ = std::stop_source();
  // Set before the thread starts; afterwards it could overwrite the thread's result.
  state_ = WorldLoadState::loading;
  const bool running = thread_.start([this, &errors, prepare = std::move(prepare), stop = stop_.get_token()] {
    state_ = prepared(errors, prepare, stop) ? WorldLoadState::loaded : WorldLoadState::failed;
  });
  if (running) return true;
  errors.fail("loading the world: the system gives no thread");
  // Without a thread the load still counts as started, so the caller meets this like any other
  // failure, through the state.
  state_ = WorldLoadState::failed;
  return true;
}

WorldLoad::Status WorldLoad::status() const {
  const std::lock_guard lock(lock_);
  return status_;
}

void WorldLoad::setStatus(const std::string& text, double fraction) {
  const std::lock_guard lock(lock_);
  status_.text = text;
  status_.fraction = fraction;
}

void WorldLoad::setError(const std::string& text) {
  const std::lock_guard lock(lock_);
  status_.error = text;
}

}  // namespace pvw
