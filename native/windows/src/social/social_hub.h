#pragma once
#include <functional>
#include <initializer_list>
#include <stop_token>
#include <string>
#include <vector>

#include "social/social_state.h"
#include "social/share_changes.h"
#include "toolbox/due.h"
#include "toolbox/jobs.h"
#include "toolbox/social_client.h"
#include "ui/outcomes.h"

namespace pvw {

class ClientLog;
class KnownRoads;
class RaceCast;
class RideChoice;
class Rider;
class Ui;
class Workouts;
class YourRoads;
struct Click;
struct Worlds;

// Applies what a job brought, on the main thread. May be empty.
using SocialContinuation = std::function<void(Ui& ui)>;
// Runs on the worker thread with copies of all it needs, and makes as many requests as it likes.
using SocialJob = std::function<SocialContinuation(SocialClient& client)>;
using SocialResultHandler = std::function<void(Ui& ui, const SocialResult& result)>;

// The lists that can be asked for anew. Who fetches which: areas.inc.
enum class SocialList { Groups, Group, Events, Races, Tours, Creations, Blocks };

// The program's side of the communities service. Screens read state and queue actions; requests go through a
// worker, those with files through another, and what they bring is applied by pump. Main thread only.
//
// Groups, events and moderation live in files beside this one, as do races, tours and creations: see
// social_area.h.
class SocialHub {
 public:
  struct Setup {
    std::string socialBase, studioUrl;
    std::string webBase = {};  // the account service's address, with the pages about rules and help
    std::string dataFolder;    // "": nothing is kept, as in captures
    bool offline = false;      // no request is ever made
  };
  SocialHub(Rider& whose, Ui& shown, Worlds& listed, KnownRoads& known, YourRoads& own, Workouts& training,
            RideChoice& next, RaceCast& simulated, ClientLog& log)
      : rider(whose),
        worlds(listed),
        knownRoads(known),
        roads(own),
        workouts(training),
        choice(next),
        cast(simulated),
        ui(shown),
        log_(log) {}
  ~SocialHub() { askToStop(); }

  // --- what the areas work with ---
  Rider& rider;
  Worlds& worlds;
  KnownRoads& knownRoads;
  YourRoads& roads;
  Workouts& workouts;
  RideChoice& choice;
  RaceCast& cast;
  Ui& ui;

  SocialState state;
  ShareChanges shareChanges{roads};

  void start(const Setup& setup);                 // a second call does nothing
  void showWebPages(const std::string& webBase);  // those about rules and help
  void pump(bool mayAskAgain = false);  // once a frame: the network is there, and no ride is disturbed
  void forgetRider();                   // somebody else has signed in, or nobody is any more
  std::vector<Click> clicks();

  bool reachable() const { return started_ && !setup_.offline; }
  bool mayAskAgain() const { return reachable() && mayAskAgain_; }  // for what isn't urgent
  void refresh(std::initializer_list<SocialList> lists);
  void refreshLists();  // groups, events, races and tours: who joins or leaves a group changes all of them

  // --- for the areas ---

  void post(SocialJob job);        // dropped when not reachable
  void postBehind(SocialJob job);  // the same, when nobody else waits: what goes out by itself
  bool someoneWaits() const {
    return questions_.worker.someoneWaits();
  }                              // a long job ends early; from any thread
  void postFile(SocialJob job);  // the same, beside the others: it may take minutes
  const std::string& dataFolder() const { return setup_.dataFolder; }  // "": keep nothing
  std::string session() const;                                         // "" when signed out

  // GET. apply runs with a good answer, unless the same list was asked for again meanwhile.
  enum class Place { inOrder, behind };  // behind what the rider waits for
  void fetch(SocialFetch& list, const std::string& path, std::function<void(const SocialResult&)> apply,
             Place place = Place::inOrder);
  // The same for a job of several requests; its continuation must ask takeAnswer first.
  std::uint32_t beginFetch(SocialFetch& list);
  static bool takeAnswer(SocialFetch& list, std::uint32_t generation, const SocialResult& result);

  // Changes something on the service. While one such request runs others are ignored. The label names it in the log;
  // the handler runs after success and failure, with busy and message already set.
  void send(const std::string& label, const std::string& method, const std::string& path,
            const pv::Json& body, SocialResultHandler handler);
  void log(const char* name, const pv::Json& fields) const;
  void tapped(const std::string& label) const { log("tap", pv::Json::object().set("label", label)); }

  void hideFoundersCard();
  bool foundersHidden() const { return foundersHidden_; }

  // To the screen that asked: with the message, unless a dialog stays that shows it itself. send does it for its
  // request.
  void answer(RequestNumber request, Outcome::State how) const;
  RequestNumber request() const { return request_; }  // of the action that is being handled

  void askToStop();
  bool joinUntil(double nowSeconds);

 private:
  // Its client is made and used on its worker.
  struct Line {
    std::unique_ptr<SocialClient> client;
    std::stop_token stop;  // the client's
    JobQueue worker{JobQueue::AtStop::drop};
  };
  struct Try {
    std::string sent;
    std::int64_t atMs = 0;
  };
  void post(Line& line, SocialJob job, Place place);
  void refreshAfterAWhile();

  ClientLog& log_;
  Setup setup_;
  bool started_ = false, mayAskAgain_ = false, foundersHidden_ = false, dialogShown_ = false;
  std::size_t sheetsSeen_ = 0;  // how many lay on each other
  Try unanswered_;  // the first one of what was sent last, when its answer got lost: it may have arrived
  RequestNumber request_ = 0;
  Due listsDue_{listsPause};
  std::stop_source stop_;  // of all that was asked for the rider who is there
  Line questions_, files_;
};

}  // namespace pvw
