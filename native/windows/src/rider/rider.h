#pragma once
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>

#include "rider/account.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"
#include "toolbox/due.h"
#include "ui/outcomes.h"

namespace pvw {

class JobQueue;
struct ProfileForm;

// Who rides: the session at the account, the name, FTP, weight and height, and all that was chosen on this PC
// (settings.json). App owns one; everybody else asks. Main thread, but for the session's token.
class Rider {
 public:
  // Given for this run alone, on the command line.
  struct ThisRun {
    std::optional<double> kg = {};
    std::optional<bool> imperial = {};
  };
  struct Setup {
    std::string folder = {};                      // of settings.json; "": nothing is kept
    std::unique_ptr<AccountClient> account = {};  // null: there is no account service
    JobQueue* worker = nullptr;                   // makes the requests; null: none is made
    ThisRun thisRun = {};
  };
  Rider();
  ~Rider();
  Rider(const Rider&) = delete;
  Rider& operator=(const Rider&) = delete;

  void open(Setup setup);  // before anything is sent, and before another thread asks for the token
  void update(bool mayAskAgain = true);  // once a frame; else what isn't urgent waits
  bool takeChange();      // true once after somebody has signed in, or nobody is there any more
  bool takeLeaving();     // true once after a rider has gone; who only has to sign in again hasn't
  bool takeSessionEnd();  // true once after the account has ended the session

  const RiderView& view() const { return view_.emplace(*this); }  // until the next call

  // --- the account ---
  bool hasAccountService() const { return hasService_; }
  AccountClient& account() const { return *account_; }  // its requests block: for workers
  std::string sessionToken() const {
    return account_->sessionToken();
  }  // "" when signed out; from any thread
  bool signedIn() const { return signedIn_; }
  // He has to sign in again. Until then, or until he signs out, all that this PC keeps of him stays his.
  bool sessionEnded() const { return !signedIn_ && !user_.id.empty(); }
  const std::string& id() const { return user_.id; }  // "" when nobody is there
  // Whose choices this PC keeps: who is there, or was last.
  const std::string& lastId() const { return user_.id.empty() ? settings_.ownOf : user_.id; }
  const std::string& email() const { return user_.email; }
  const std::string& name() const { return user_.name; }  // who has none is called by the e-mail address
  std::string profileName() const;                        // "" for who has none
  bool profileKnown() const { return profileKnown_; }     // the account has told it in this run
  bool profileLoading() const { return numbersDue_.wanted() || numbersDue_.running(); }

  // --- what forms ask for: answered once, on the main thread ---
  using Answered = std::function<void(Outcome outcome)>;
  void signIn(const std::string& email, const std::string& password, Answered then);
  void signUp(const std::string& email, const std::string& password, const std::string& name, Answered then);
  void requestPasswordReset(const std::string& email, Answered then);
  void saveProfile(const ProfileForm& form, Answered then);
  // A request after which somebody else may be signed in, or nobody: it answers why it failed, or "". Then
  // hears of its end before anybody hears of the change.
  using SessionRequest = std::function<std::string(AccountClient& account)>;
  void changeSession(SessionRequest request, const char* failed, Answered then);
  void signOut();
  void readProfile();                                                     // soon
  void takeProfile(const pv::Json& profile, const std::string& ofRider);  // as the account has it now
  double nextWriteStamp();  // for a change of the account: milliseconds since 1970, always growing

  // --- the numbers: the rider's, else usual ones ---
  double ftpW() const;
  bool ftpKnown() const { return settings_.ftpW > 0; }
  // Rides are read by the first one once: each click on the way to it is another, and so may be the account's.
  bool ftpChosen() const;
  double kg() const;
  double bicycleKg() const { return settings_.bikeKg; }
  double systemKg() const { return kg() + bicycleKg(); }  // what the physics move
  double heightCm() const;
  bool imperial() const;

  void stepFtp(double steps);                     // 0: the one that is shown is his
  void numbersChosen() { choosingFtp_ = false; }  // he is done with them
  void stepWeight(double steps);
  void stepBicycleWeight(double steps);
  void stepHeight(double steps);
  void chooseUnits(bool imperial);

  // --- all other settings ---
  const RiderSettings& settings() const { return settings_; }
  enum class Keep { now, later };  // later: the rider still moves a slider, and a last change follows
  template <typename Change>
  void change(Change change, Keep keep = Keep::now) {
    change(settings_);
    settingsChanged(keep);
  }
  // Heart rates and plans, which the rider's other devices take over.
  void changeTraining(const std::function<void(RiderSettings& settings)>& change);
  std::function<void(const RiderSettings& settings)>
      onSettings;  // when they were read, and after each change

 private:
  mutable std::optional<RiderView> view_;
  void settingsChanged(Keep keep);
  void choose(std::initializer_list<ProfileField> chosen,
              const std::function<void(RiderSettings& settings)>& change);
  void followSession();
  void exchangeNumbers(bool mayAskAgain);
  void sendUnsent();

  std::string folder_, written_;
  std::unique_ptr<AccountClient> account_;
  JobQueue* worker_ = nullptr;
  bool hasService_ = false, systemImperial_ = false;
  ThisRun thisRun_;
  RiderSettings settings_;

  AccountUser user_;
  std::string displayName_;  // of the profile
  bool signedIn_ = false;
  bool changed_ = false, gone_ = false, ended_ = false;  // and nobody has been told
  bool profileKnown_ = false;
  int sessionRequests_ = 0;  // on their way
  Due numbersDue_{numbersPause};
  bool choosingFtp_ = false;  // his first one
  double chosenAt_ = 0;       // seconds; the last step of the numbers
  double lastStamp_ = 0;      // milliseconds since 1970
};

}  // namespace pvw
