#include <algorithm>

#include "pv/base/file_problem.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/rides/places.h"
#include "pv/rides/store.h"
#include "rider/http_account.h"

namespace pvw {
namespace {

const AccountError noId = {"The ride has no id.", 400, Reply::refused};

std::string ridePath(const std::string& id) {
  return "/api/activities/" + id;
}

// Files have arrived with 200 alone.
AccountError fileError(const AccountResponse& response) {
  AccountError error = errorFor(response);
  if (response.good()) error.reply = Reply::failed;
  return error;
}

std::string_view textOf(const pv::Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

bool HttpAccount::uploadRide(pv::RideStore& rides, const pv::Json& record, AccountError& error) {
  const std::string id = pv::rideId(record);
  const std::optional<AccountUser> user = isSignedIn() ? currentUser() : std::nullopt;
  if (!pv::isValidRideId(id) || !user) {
    error = user ? noId : AccountError{"Sign in first.", 401, Reply::signedOut};
    return false;
  }
  const std::optional<pv::Bytes> fit = rides.loadFit(id);
  if (!fit && !pv::isAbsent(rides.fitPath(id))) {
    error = {"Its file can’t be read at the moment.", 0, Reply::failed};
    return false;
  }
  const AccountResponse put = requestJson("PUT", ridePath(id), pv::withoutLocalKeys(record));
  if (!put.good()) {
    error = errorFor(put);
    return false;
  }
  if (fit && !fit->empty()) {
    const AccountResponse file =
        request("PUT", ridePath(id) + "/fit", {"application/vnd.ant.fit", textOf(*fit)});
    if (file.status != 200) {
      error = fileError(file);
      if (file.status != 0 && !file.json["message"].asString() && !file.json["error"].asString())
        error.message = pv::formatString("The ride file did not upload (%d).", file.status);
      return false;
    }
  }
  if (rides.markTaken(id, user->id)) return true;
  error = {"The ride was sent but could not be marked on disk.", 200, Reply::failed};
  return false;
}

std::optional<ActivitySyncPage> HttpAccount::syncActivities(double since, AccountError& error) {
  const AccountResponse response =
      request("GET", "/api/activities/sync?since=" + std::to_string(pv::toInt64(since)) + "&limit=200");
  if (!response.good() || response.json.type() != pv::Json::Object) {
    error = errorFor(response);
    return std::nullopt;
  }
  ActivitySyncPage page;
  for (const pv::Json& ride : response.json["activities"].items())
    if (ride["id"].asString()) page.activities.push_back(ride);
  page.cursor = response.json["cursor"].asNumber().value_or(since);
  page.more = response.json["more"].asBool().value_or(false);
  page.batch = std::clamp(pv::toInt32(response.json["limits"]["batch"].asNumber().value_or(40)), 1, 100);
  return page;
}

std::optional<std::vector<pv::Json>> HttpAccount::postActivityBatch(const std::vector<pv::Json>& rides,
                                                                    const std::string& device,
                                                                    AccountError& error) {
  pv::Json list = pv::Json::array();
  for (const pv::Json& ride : rides) list.push(ride);
  const AccountResponse response = requestJson(
      "POST", "/api/activities/batch", pv::Json::object().set("device", device).set("activities", list));
  if (response.good()) return response.json["results"].items();
  error = errorFor(response);
  return std::nullopt;
}

bool HttpAccount::putActivityStream(const std::string& id, const pv::Bytes& stream, AccountError& error) {
  if (!pv::isValidRideId(id)) {
    error = noId;
    return false;
  }
  const AccountResponse response =
      request("PUT", ridePath(id) + "/stream", {"application/octet-stream", textOf(stream)});
  if (response.status == 200) return true;
  error = fileError(response);
  if (response.status == 507)
    error.message = "Your account's storage is full.";
  else if (response.status != 0)
    error.message = pv::formatString("The ride's stream did not upload (%d).", response.status);
  return false;
}

std::optional<pv::Bytes> HttpAccount::getFile(const std::string& id, const char* kind, const char* missing,
                                              AccountError& error) {
  constexpr std::size_t emptyFile = 12;  // its header alone
  if (!pv::isValidRideId(id)) {
    error = noId;
    return std::nullopt;
  }
  const AccountResponse response = request("GET", ridePath(id) + kind);
  if (response.status == 200 && response.body.size() > emptyFile)
    return pv::Bytes(response.body.begin(), response.body.end());
  error = fileError(response);
  if (response.status != 0) error.message = missing;
  return std::nullopt;
}

std::optional<pv::Bytes> HttpAccount::getActivityFit(const std::string& id, AccountError& error) {
  return getFile(id, "/fit", "This ride has no file to export.", error);
}

std::optional<pv::Bytes> HttpAccount::getActivityStream(const std::string& id, AccountError& error) {
  return getFile(id, "/stream", "This ride has no stream on the account.", error);
}

}  // namespace pvw
