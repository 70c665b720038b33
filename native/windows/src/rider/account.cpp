/*
 * Implements the requests of an account without a service: each ignores what it is given, sends
 * nothing and fails at once with the same message. Callers can therefore use an AccountClient
 * without asking first whether there is a service behind it.
 */
#include "rider/account.h"

namespace pvw {
namespace {

// status stays 0 and reply stays silent, the same values as when a server did not answer.
AccountError noService() {
  return {.message = "There is no account service."};
}

}  // namespace

bool AccountClient::signIn(const std::string&, const std::string&, AccountError& error) {
  error = noService();
  return false;
}

bool AccountClient::signUp(const std::string&, const std::string&, const std::string&, AccountError& error) {
  error = noService();
  return false;
}

bool AccountClient::requestPasswordReset(const std::string&, AccountError& error) {
  error = noService();
  return false;
}

bool AccountClient::deleteAccount(const std::string&, AccountError& error) {
  error = noService();
  return false;
}

ProfileSaveResult AccountClient::saveProfile(const pv::Json&, double) {
  // saved and conflict keep their default of false and profile stays null, so there is no server
  // version to take over.
  return {.error = noService()};
}

std::optional<ActivitySyncPage> AccountClient::syncActivities(double, AccountError& error) {
  error = noService();
  // No page at all, rather than an empty one, which would read as a finished sync with nothing
  // new.
  return {};
}

std::optional<std::vector<pv::Json>> AccountClient::postActivityBatch(const std::vector<pv::Json>&,
                                                                      const std::string&,
                                                                      AccountError& error) {
  error = noService();
  return {};
}

bool AccountClient::uploadRide(pv::RideStore&, const pv::Json&, AccountError& error) {
  // Neither the store nor the record is touched, so the ride stays as it was.
  error = noService();
  return false;
}

bool AccountClient::putActivityStream(const std::string&, const pv::Bytes&, AccountError& error) {
  error = noService();
  return false;
}

std::optional<pv::Bytes> AccountClient::getActivityStream(const std::string&, AccountError& error) {
  error = noService();
  return {};
}

std::optional<pv::Bytes> AccountClient::getActivityFit(const std::string&, AccountError& error) {
  error = noService();
  return {};
}

std::optional<pv::Json> AccountClient::getContinue(const std::string&, AccountError& error) {
  error = noService();
  return {};
}

bool AccountClient::postReferral(const pv::Json&, AccountError& error) {
  error = noService();
  return false;
}

std::optional<pv::Json> AccountClient::getJson(const std::string&, AccountError& error) {
  error = noService();
  return {};
}

}  // namespace pvw
