/*
 * Runs one check for a newer release: it asks the feed, compares versions, fetches when told to,
 * and writes each step to a status that other threads read as a copy. The check runs either on its
 * own thread or on the caller's, and ends in one of the states that the status names. A release
 * can be put in place only once its check has reached ready. The script entry at the end does
 * check and apply in a row and prints the result as one line.
 */
#include "toolbox/updater.h"

#include "pv/base/json.h"
#include "pv/base/version.h"
#include "toolbox/errors.h"

namespace pvw {

const char* updateStateName(UpdateStatus::State state) {
  // The order must follow the enum State, whose value is the index: upToDate is 3 and gives
  // "up-to-date". A state added in one place needs its name at the same position here.
  constexpr const char* names[] = {"disabled",    "idle",  "checking", "up-to-date",
                                   "downloading", "ready", "failed"};
  return names[state];
}

template <typename Change>
void Updater::change(Change make) {
  // make runs with the mutex held, so it must not call status() or change() itself.
  const std::lock_guard lock(mutex_);
  make(status_);
}

UpdateStatus Updater::status() const {
  const std::lock_guard lock(mutex_);
  return status_;
}

void Updater::check(const std::string& feed, Download download) {
  const std::optional<platform::Installation> copy = platform::Installation::ofThisProgram();
  const auto fail = [&](UpdateStatus::State state, const std::string& error) {
    change([&](UpdateStatus& status) { status.state = state, status.error = error; });
  };
  // Replaces the whole status, so that version, error and percent of an earlier check do not
  // linger.
  change([&](UpdateStatus& status) {
    status = {.state = UpdateStatus::checking, .current = pv::appVersion, .installed = copy.has_value()};
  });
  if (feed.empty()) return fail(UpdateStatus::disabled, "no update feed");
  if (!copy) return fail(UpdateStatus::disabled, "this copy was not installed");

  std::string error;
  const std::optional<platform::Release> release = copy->newestRelease(feed, error, stop_.get_token());
  if (!release) return fail(UpdateStatus::failed, error);
  if (!platform::isNewerVersion(release->version, pv::appVersion))
    return change([](UpdateStatus& status) { status.state = UpdateStatus::upToDate; });
  // Without a download the state goes back to idle, and available alone tells that there is
  // something newer.
  change([&](UpdateStatus& status) {
    status.available = release->version;
    status.state = download == Download::Yes ? UpdateStatus::downloading : UpdateStatus::idle;
  });
  if (download == Download::No) return;

  const auto progress = [this](int percent) {
    change([&](UpdateStatus& status) { status.percent = percent; });
  };
  if (!copy->fetch(feed, *release, progress, error, stop_.get_token()))
    return fail(UpdateStatus::failed, error);
  // Set before the state turns to ready: apply() reads release_ without the lock and relies on
  // that order.
  release_ = release;
  change([](UpdateStatus& status) { status.state = UpdateStatus::ready, status.percent = 100; });
}

UpdateStatus Updater::checkNow(const std::string& feed, Download download) {
  // Waits for a check that was started in the background, so that two never write release_ at
  // once.
  thread_.join();
  check(feed, download);
  return status();
}

void Updater::startCheck(const std::string& feed) {
  if (thread_.started()) return;
  (void)thread_.start([this, feed] { check(feed, Download::Yes); });
}

bool Updater::apply() {
  if (status().state != UpdateStatus::ready) return false;
  std::string error;
  if (platform::Installation::ofThisProgram()->use(*release_, error)) return true;
  change([&](UpdateStatus& status) { status.state = UpdateStatus::failed, status.error = error; });
  return false;
}

int runUpdateCheck(const std::string& feed, Updater::Download download) {
  Updater updater;
  const UpdateStatus status = updater.checkNow(feed, download);
  const bool applied = download == Updater::Download::Yes && updater.apply();
  const pv::Json line = pv::Json::object()
                            .set("current", status.current)
                            .set("available", status.available)
                            .set("state", updateStateName(status.state))
                            .set("installed", status.installed)
                            .set("applied", applied)
                            .set("feed", feed)
                            .set("error", status.error);
  say(line.dump() + "\n");
  // A copy that is disabled or up to date gives 0 as well; only a failed check gives 1.
  return status.state == UpdateStatus::failed ? 1 : 0;
}

}  // namespace pvw
