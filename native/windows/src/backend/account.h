#pragma once
#include <memory>
#include <optional>
#include <string>

#include "pv/base/file.h"
#include "pv/base/json.h"

namespace pv {
class RideStore;
}

namespace pvw {

struct AccountError {
  std::string message = {};  // for the rider
  int status = 0;            // the server's; 0 when it did not answer
};

struct AccountUser {
  std::string id = {};
  std::string email = {};
  std::string name = {};  // may be empty
};

// The rider's account at the program's own server. Requests block: call them from jobs, never from the main
// thread. What only reads the stored session may be called from any thread.
class AccountClient {
 public:
  virtual ~AccountClient() = default;

  // --- the stored session ---
  virtual bool isSignedIn() const = 0;
  virtual std::optional<AccountUser> currentUser() const = 0;

  // --- requests; what fails leaves a text for the rider in error, or none ---
  virtual bool getSession() = 0;      // renews the session
  virtual pv::Json getProfile() = 0;  // null without an answer
  // stamp grows with every write of this run, so that a late request can't undo a newer one.
  virtual pv::Json saveProfile(const pv::Json& changes, double stamp, std::string& error) = 0;
  virtual bool signUp(const std::string& email, const std::string& password, const std::string& name,
                      std::string& error) = 0;
  virtual bool requestPasswordReset(const std::string& email, std::string& error) = 0;
  virtual void signOut() = 0;

  struct Uploaded {
    int sent = 0;
    int waiting = 0;
  };
  virtual Uploaded uploadPendingRides(pv::RideStore& rides) = 0;
  virtual std::optional<pv::Bytes> getActivityStream(const std::string&, AccountError&) { return {}; }
  virtual std::optional<pv::Bytes> getActivityFit(const std::string&, AccountError&) { return {}; }
};

// For programs without an account service: always signed out, and every request fails.
std::unique_ptr<AccountClient> makeSignedOutAccount();

}  // namespace pvw
