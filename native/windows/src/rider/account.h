#pragma once
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "toolbox/reply.h"

namespace pv {
class RideStore;
}

namespace pvw {

struct AccountUser {
  std::string id = {};
  std::string email = {};
  std::string name = {};  // may be empty
};

struct AccountError {
  std::string message = {};  // for the rider
  int status = 0;            // the server's; 0 when it did not answer
  Reply reply = Reply::silent;
};

struct ProfileSaveResult {
  bool saved = false;
  bool conflict = false;  // it had been changed elsewhere; profile is that version
  pv::Json profile = {};  // as the server has it now, else null
  AccountError error = {};
};

// What changed among the account's rides since a cursor.
struct ActivitySyncPage {
  std::vector<pv::Json> activities = {};  // each with an id
  double cursor = 0;
  bool more = false;
  int batch = 40;  // how many rides the server takes at once
};

// The rider's account at the program's own server. Requests block: call them from jobs, never from the main
// thread. What only reads the stored session may be called from any thread.
//
// This class itself is the account of a program without an account service: always signed out, and every
// request fails. makeHttpAccount makes the real one.
class AccountClient {
 public:
  virtual ~AccountClient() = default;

  // --- the stored session ---
  virtual bool isSignedIn() const { return false; }
  // Whose things this PC keeps: also when the account has ended the session, until the rider signs out.
  virtual std::optional<AccountUser> currentUser() const { return {}; }
  // What the other backends know the rider by, in their header "x-pelvantir-session"; "" when signed out. A
  // secret: never log it, and send it to the program's own servers only.
  virtual std::string sessionToken() const { return {}; }
  virtual std::string cookieHeader() const {
    return {};
  }  // the same for the rooms' server, with every cookie

  virtual void forgetStored() {}  // the next start finds nobody signed in, whatever is still on its way

  // --- signing in; what fails says why in error ---
  virtual bool getSession() { return false; }  // renews the session; false when nobody is signed in
  virtual bool signIn(const std::string& email, const std::string& password, AccountError& error);
  virtual bool signUp(const std::string& email, const std::string& password, const std::string& name,
                      AccountError& error);
  virtual bool requestPasswordReset(const std::string& email, AccountError& error);
  virtual void signOut() {}
  virtual bool deleteAccount(const std::string& password, AccountError& error);

  // --- the profile ---
  virtual pv::Json getProfile() { return {}; }  // null without an answer
  // stamp grows with every write of this run, so that a late request can't undo a newer one.
  virtual ProfileSaveResult saveProfile(const pv::Json& changes, double stamp);

  // --- rides ---
  // A ride recorded on this PC, with its file. Once the account holds both, the record says so and whose it
  // is.
  virtual bool uploadRide(pv::RideStore& rides, const pv::Json& record, AccountError& error);
  virtual std::optional<ActivitySyncPage> syncActivities(double since, AccountError& error);
  // One result a ride; none without an answer.
  virtual std::optional<std::vector<pv::Json>> postActivityBatch(const std::vector<pv::Json>& rides,
                                                                 const std::string& device,
                                                                 AccountError& error);
  virtual bool putActivityStream(const std::string& id, const pv::Bytes& stream, AccountError& error);
  virtual std::optional<pv::Bytes> getActivityStream(const std::string& id, AccountError& error);
  virtual std::optional<pv::Bytes> getActivityFit(const std::string& id, AccountError& error);

  // --- links ---
  virtual void openPartnerLink(const std::string&) {}
  virtual std::optional<pv::Json> getContinue(const std::string& code, AccountError& error);
  virtual bool postReferral(const pv::Json& referral, AccountError& error);

  // Any document of the account's server.
  virtual std::optional<pv::Json> getJson(const std::string& path, AccountError& error);
};

// The account at a server, with the session that was kept in the folder. Offline no request is sent, but the
// rider stays signed in. A request for the stop ends the requests.
struct AccountPlace {
  std::string base;
  std::string folder;
  bool offline = false;
  std::stop_token stop = {};
};
std::unique_ptr<AccountClient> makeHttpAccount(const AccountPlace& place);

}  // namespace pvw
