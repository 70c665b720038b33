/*
 * An account client that keeps nothing and contacts no server, so callers need no special case for
 * a missing service. Requests give false, null or nothing, and leave the error text as it was.
 */
#include "backend/account.h"

namespace pvw {
namespace {

class SignedOutAccount : public AccountClient {
 public:
  bool isSignedIn() const override { return false; }
  std::optional<AccountUser> currentUser() const override { return std::nullopt; }
  bool getSession() override { return false; }
  pv::Json getProfile() override { return {}; }
  pv::Json saveProfile(const pv::Json&, double, std::string&) override { return {}; }
  bool signUp(const std::string&, const std::string&, const std::string&, std::string&) override {
    return false;
  }
  bool requestPasswordReset(const std::string&, std::string&) override { return false; }
  void signOut() override {}
  // Reports 0 waiting even when the store holds rides, which stay untouched.
  Uploaded uploadPendingRides(pv::RideStore&) override { return {}; }
};

}  // namespace

std::unique_ptr<AccountClient> makeSignedOutAccount() {
  return std::make_unique<SignedOutAccount>();
}

}  // namespace pvw
