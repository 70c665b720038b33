// Two riders do what comes to their minds on the two PCs of their home, while the server fails in every way. Once it is
// well again both PCs must agree about each of them, and nothing may be lost, back from the dead or the other one's.
#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <random>
#include <set>

#include "pv/base/text.h"
#include "pv/route/road_library.h"
#include "pv/route/road_share.h"
#include "pv/tiles/land_noise.h"
#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "rider/plan_starts.h"
#include "rider_pc.h"
#include "roads/known_roads.h"
#include "roads/road_actions.h"
#include "roads/road_sharing.h"
#include "roads/your_roads.h"
#include "shortage.h"
#include "social/social_hub.h"
#include "studio/kept_edits.h"
#include "studio/kept_lands.h"
#include "studio/land_editor.h"
#include "toolbox/client_log.h"
#include "toolbox/options.h"
#include "workouts/workouts.h"
#include "worlds/storage.h"
#include "worlds/worlds.h"

namespace {

namespace tile = pv::tile;
using pvw::RideDeletion;

// With the communities, where its roads are shared, and the studio, where lands and worlds are made.
struct Pc : support::RiderPc {
  // The base sets up the PC for rides, and the rest is added here on the same folder. The clicks
  // of the hub and of the roads join those of the base, so that one call of clicks.act() reaches
  // each of them.
  Pc(const support::StandIn& server, const std::string& where, platform::ClockByHand& time)
      : RiderPc(server, where, time), roads(where + "/routes") {
    hub.start({.socialBase = server.url(), .studioUrl = "", .dataFolder = where});
    lands.start({.folder = where + "/tiles", .socialBase = server.url()});
    edits.start({.socialBase = server.url(), .draftsFolder = where + "/drafts"});
    roads.showTo(whose.lastId());
    clicks.add(hub.clicks());
    clicks.add(roadActions.clicks());
  }
  // The lands are written out before the PC goes. A PC started later on the same folder has to
  // find them there.
  ~Pc() {
    edits.close();
    EXPECT_TRUE(lands.files().writeAll());
  }
  // Until all that it has asked the communities is answered.
  void hear() {
    // Remembers for whom it was last called. When the rider has changed, signing out included, the
    // world is closed and the hub and the lands forget him before anything more is asked, so that
    // answers meant for one rider don't end up with the next.
    if (std::exchange(user, whose.id()) != whose.id()) {
      edits.close();
      hub.forgetRider();
      lands.forgetRider();
      roads.showTo(whose.lastId());
    }
    hub.pump(mayAskAgain);
    bool last = false;
    // This goes in behind the requests that are already waiting. Once its own answer has arrived,
    // those before it have been answered too, so no count of open requests is needed.
    hub.postBehind([&last](pvw::SocialClient&) { return [&last](pvw::Ui&) { last = true; }; });
    ASSERT_TRUE(support::within([&] { return hub.pump(mayAskAgain), last; }));
  }
  // A click on a page of the communities, until all that came of it is done.
  void click(const pvw::UiAction& action) {
    rider.ui.post(action);
    // What an action brings about may post further actions, so they are taken again on each pass.
    // It is over only when no action is left and neither sharing, opening nor building is busy.
    ASSERT_TRUE(support::within([&] {
      for (const pvw::UiAction& next : rider.ui.takeActions()) clicks.act(next);
      hub.pump(mayAskAgain);
      return rider.ui.actions.empty() && !hub.state.share.busy && !hub.state.opened.busy &&
             !hub.state.library.buildBusy;
    }));
    hear();
  }
  // The Studio page is looked at until nothing moves there any more.
  void seeLands() {
    constexpr int longestWay = 6;  // list, land, file, copy, the way back and its answer
    lands.update(platform::nowSeconds());
    lands.pullWhenDue();
    // Each pass sends one marker through the service and one through the work on files, and waits
    // for both. An answer may start the next step, so one pass isn't enough; six cover the longest
    // chain named above.
    for (int i = 0; i < longestWay; ++i) {
      bool heard = false, written = false;
      lands.askService([&](pvw::SocialClient&) { return [&] { heard = true; }; });
      lands.work([&] { return [&] { written = true; }; });
      ASSERT_TRUE(support::within([&] {
        lands.update(platform::nowSeconds());
        return heard && written;
      }));
    }
  }
  // The time of change is set here, so callers let the clock go on first. Then the land is kept in
  // memory, written to the disk and sent, in this order, and seeLands() waits for what follows.
  void sendLand(tile::TileDoc land, std::shared_ptr<const tile::Heights> heights = nullptr) {
    land.updatedAt = platform::wallSeconds();
    lands.files().put(land, std::move(heights));
    lands.write(land.id);
    lands.push(land.id);
    seeLands();
  }
  // The results have to be taken before the view is filled, since the view's saving flag is what
  // is asked here. It returns false when the time runs out.
  bool editsRest() {
    return support::within([&] {
      edits.takeResults();
      edits.fillView(editorView);
      return edits.state() != pvw::KeptEdits::State::opening && !editorView.saving;
    });
  }
  // The rider's own world, for its editor.
  pv::edits::EditDoc* world(const std::string& id) {
    // A world that is open is returned without a look at its id. It therefore has to be closed
    // before another rider's world is wanted, which signOut(), trySigningIn() and hear() see to.
    if (edits.state() == pvw::KeptEdits::State::open) return edits.document();
    edits.open({.id = id, .title = id});
    EXPECT_TRUE(editsRest());
    return edits.document();
  }

  // Many of these are built from references to members above them, such as hub from knownRoads and
  // lands from hub and openLand. Moving one up would hand out references to things that don't
  // exist yet.
  std::string user;
  pvw::ClientLog log;
  pvw::Worlds worlds;
  pvw::YourRoads roads;
  pvw::KnownRoads knownRoads{worlds, roads};
  pvw::Workouts workouts{whose, rider.ui, dialogs};
  pvw::RideChoice choice;
  pvw::RaceCast cast{log};
  pvw::SocialHub hub{whose, rider.ui, worlds, knownRoads, roads, workouts, choice, cast, log};
  pvw::RoadActions roadActions{roads, rider.ui, dialogs, log};
  pvw::Options options;
  pvw::JobQueue loader{pvw::JobQueue::AtStop::drop};
  pvw::Storage storage{options, worlds, loader, log};
  pvw::TileStudioView landView;
  pvw::TileView unseen;
  pvw::LandEditor openLand{landView, unseen, log};
  pvw::KeptLands lands{whose, rider.ui, worlds, knownRoads, storage, hub, log, openLand};
  pvw::EditorView editorView;
  pvw::KeptEdits edits{whose, log};
};

// What the server can be told to do wrong, as JSON for its queue. Some of it looks like success,
// such as a status of 200 with a hotel's HTML page, which must not pass for an answer of the
// service.
constexpr const char* moods[] = {
    R"([{"status":500,"times":2}])",
    R"([{"status":503,"times":3}])",
    R"([{"drop":true}])",
    R"([{"drop":true,"times":6}])",
    R"([{"status":200,"body":"<html>Welcome to the hotel</html>","times":2}])",
    R"([{"status":404,"body":"<!doctype html>Not here","times":3}])",
    R"([{"for":"PUT","drop":true}])",
    R"([{"for":"POST","status":429,"times":2}])",
    R"([{"for":"GET","cut":20,"times":2}])",
    R"([{"for":"POST","cut":0}])",
    R"([{"for":"PUT","status":413,"body":"{\"message\":\"Too large.\"}"}])",
};

// Plays random deeds on two PCs and notes beside them what ought to exist and whose it is. Those
// notes, the maps at the end of the class, are what check() holds against the PCs and the server.
// Each deed also goes into trail_, which is printed with a failure, so that the way there can be
// read.
class TwoPcs {
 public:
  explicit TwoPcs(unsigned seed) : random_(seed) {
    pvw::AccountError error;
    for (const char* name : riders) {
      EXPECT_TRUE(phone_->signUp(addressOf(name), "long enough", name, error)) << error.message;
      ids_[name] = phone_->currentUser()->id;
    }
    // Signing up leaves the phone with the last rider, bo. It goes back to ada because
    // ridesElsewhere() notes its rides as hers.
    EXPECT_TRUE(phone_->signIn(addressOf("ada"), "long enough", error)) << error.message;
    for (std::size_t i = 0; i < 2; ++i) {
      start(i);
      signIn(i, "ada");
    }
  }

  void step() {
    const std::size_t which = pick(2), deed = pick(35);
    // What an exchange can't write on a full disk is there later. Who saves or imports something is told at once.
    constexpr std::size_t needRoom[] = {0, 1, 2, 5, 6, 7, 8, 20, 21, 22, 31, 32, 33};
    std::optional<support::Shortage> fullDisk;
    // A limit of 0 bytes keeps files from growing. The shortage lasts to the end of step(), so it
    // covers the deed and the answers that hear() waits for. Exchanging, deed 15, can meet it,
    // while saving a ride, deed 0, never does.
    if (pick(3) == 0 && !std::ranges::count(needRoom, deed)) fullDisk.emplace(RLIMIT_FSIZE, 0);
    act(which, deed, fullDisk ? ", its disk full: " : ": ");
    pcs_[which]->hear();
  }

  void settle() {
    trail_ += "\nIn the end: ";
    server_.forgetQueue();
    // Starting both anew throws away what was only in memory. What is compared later has to come
    // from the folders and the server.
    for (std::size_t i = 0; i < 2; ++i) start(i);
  }

  void check(const std::string& name) {
    const std::string id = ids_[name];
    SCOPED_TRACE(name);
    // One PC's change needs several turns to arrive: it is sent by the first, fetched by the
    // second, and an answer may go back. The 31 s let things come due that wait between attempts.
    for (int round = 0; round < 5; ++round) {
      for (std::size_t i = 0; i < 2; ++i) {
        Pc& pc = *pcs_[i];
        if (pc.whose.id() != id) {
          signOut(pc);
          signIn(i, name);
          pc.hear();
        }
        pc.exchange();
        pc.hear();
        pc.after(31);
        pc.hear();
        pc.seeLands();
        // Worlds are sent in the first three rounds only. The last two bring no new edits, so both
        // PCs can come to rest before they are compared.
        if (round < 3) publish(pc);
      }
    }
    const std::string rides = ridesOf(*pcs_[0]), numbers = numbersOf(*pcs_[0]), roads = sharedRoads(*pcs_[0]);
    EXPECT_EQ(rides, ridesOf(*pcs_[1])) << trail_;
    EXPECT_EQ(numbers, numbersOf(*pcs_[1])) << trail_;
    // Checks both directions at once. A thing must be there exactly if it wasn't removed and
    // belongs to this rider; so bo's ride on ada's PC fails just as a lost ride of hers does.
    const auto agrees = [&](const Things& things, const auto& isThere) {
      for (const auto& [thing, state] : things)
        EXPECT_EQ(isThere(thing), state.isThere && state.rider == id) << thing << trail_;
    };
    // The spaces around the id keep ride1 from being found in ride12. ridesOf() puts a space on
    // both sides of each id for this.
    agrees(rides_,
           [&](const std::string& ride) { return rides.find(" " + ride + " ") != std::string::npos; });
    agrees(plans_, [&](const std::string& plan) {
      return pvw::planStartDay(pcs_[0]->whose.settings().planStart, plan) >= 0;
    });
    agrees(roads_, [&](const std::string& road) { return roads.find(road) != std::string::npos; });
    const pv::Json placed = objectsOf(*pcs_[0]);
    agrees(objects_, [&](const std::string& object) { return bool(placed[object.c_str()]); });
    // A multiset, so that a land which is there twice in the same version isn't taken for one.
    std::multiset<std::string> lands;
    for (const auto& [land, state] : lands_)
      if (state.isThere && state.rider == id) lands.insert(land);
    for (const auto& pc : pcs_) EXPECT_EQ(landsOf(*pc), lands) << trail_;
  }

  static constexpr const char* riders[] = {"ada", "bo"};

 private:
  // rider: the id of whose it is. What is made signed out goes to the next who signs in there.
  struct State {
    bool isThere = false;
    std::string rider;
  };
  using Things = std::map<std::string, State>;

  static constexpr const char* names[] = {"one", "two"};

  static std::string addressOf(const std::string& name) { return name + "@example.org"; }
  // A plain remainder of the generator's number, so that a seed gives the same picks with any
  // standard library. The count must not be 0, which is why callers look for an empty list first.
  std::size_t pick(std::size_t count) { return random_() % count; }
  void note(const std::string& what) { trail_ += what; }
  // One counter serves all kinds, so ride1 may be followed by plan2. Lands rely on number_ still
  // being the number of the name just given.
  std::string next(const char* kind) { return kind + std::to_string(++number_); }
  // Now, or as soon as it is known who has done it.
  void soon(std::size_t which, std::function<void(const std::string& rider)> what) {
    // Signed in, the note is made at once. Signed out there is no rider yet, so it waits in the
    // PC's list until signIn() runs that list with his id.
    if (const std::string& rider = pcs_[which]->whose.id(); !rider.empty()) return what(rider);
    waiting_[which].push_back(std::move(what));
  }
  void made(std::size_t which, Things& things, const std::string& id) {
    soon(which, [&things, id](const std::string& rider) { things[id] = {true, rider}; });
  }

  // Carries out one deed, and the numbers weigh them: a deed with two cases comes twice as often.
  // Some do nothing when the PC isn't in a fitting state, such as deleting from an empty list.
  // What has no case of its own makes the server well again.
  void act(std::size_t which, std::size_t deed, const char* how) {
    Pc& pc = *pcs_[which];
    const bool in = pc.account->isSignedIn();
    trail_ += "\n  " + std::string(names[which]) + ", " + (in ? pc.whose.name() : "signed out") + how;
    switch (deed) {
      case 0:
      case 1:
        return saveRide(which);
      case 2:
        return import(which);
      case 3:
      case 4:
        return deleteRide(which);
      case 5:
        return ridesElsewhere();
      case 6:
        note("starts the program anew");
        return start(which);
      case 7:
      case 8:
        return in ? signOut(pc) : signIn(which, riders[pick(2)]);
      case 9:
      case 10:
        return startPlan(which);
      case 11:
        return stopPlan(which);
      case 12:
        note("steps the FTP");
        pc.whose.stepFtp(pick(2) == 0 ? 1 : -1);
        return pc.whose.numbersChosen();
      case 13:
        note("steps the resting heart rate");
        return pc.whose.changeTraining([](pvw::RiderSettings& settings) { ++settings.restHr; });
      case 14:
        note("changes the units");
        return pc.whose.chooseUnits(!pc.whose.imperial());
      case 15:
      case 16:
        note("ten minutes");
        return pc.exchange();
      case 17:
        return minute(pc);
      case 18:
      case 19: {
        const char* mood = moods[pick(std::size(moods))];
        note(mood);
        return server_.queue(mood);
      }
      case 20:
      case 21:
        return shareRoad(pc);
      case 22:
        return deleteRoad(pc);
      case 23:
        return makeLand(which);
      case 24:
        return changeLand(which);
      case 25:
      case 26:
      case 27:
        return placeObject(pc);
      case 28:
        return removeObject(pc);
      case 29:
        note("saves its world");
        pc.edits.save();
        EXPECT_TRUE(pc.editsRest());
        return;
      case 30:
        note("leaves its world");
        return pc.edits.close();
      case 31:
      case 32:
        return trySigningIn(which, riders[pick(2)]);
      case 33:
        return removeImports(which);
      default:
        note("the server is well");
        return server_.forgetQueue();
    }
  }

  void start(std::size_t which) {
    // The old PC has to be gone before the new one is made on the same folder. Assigning alone
    // would build the new one first, while the old one hasn't written its lands yet.
    pcs_[which].reset();
    pcs_[which] = std::make_unique<Pc>(server_, home_.file(names[which]), clock_);
    pcs_[which]->turn();
  }
  // What was made signed out is his from then on, whatever else his account answers.
  void signIn(std::size_t which, const std::string& name) {
    Pc& pc = *pcs_[which];
    note("signs in as " + name);
    pvw::AccountError error;
    // The first attempt meets the server in whatever mood it is. If that fails the queue is
    // cleared, because from here on the rider must be signed in for the notes to be right.
    if (!pc.account->signIn(addressOf(name), "long enough", error)) {
      note(" once the server is well");
      server_.forgetQueue();
      ASSERT_TRUE(pc.account->signIn(addressOf(name), "long enough", error)) << error.message;
    }
    pc.turn();
    // Run in the order in which they were made, so a ride that was saved and then deleted while
    // signed out ends as deleted. The list is emptied first, so nothing is counted for the next
    // rider again.
    for (const auto& what : std::exchange(waiting_[which], {})) what(pc.whose.id());
  }
  // When the server doesn't let him in, whoever was there still is.
  void trySigningIn(std::size_t which, const std::string& name) {
    note("tries to sign in as " + name + ", ");
    pcs_[which]->edits.close();
    pvw::AccountError error;
    // On success signIn() signs in once more and does the bookkeeping, above all the waiting
    // notes. After a failure none of them may be handed out.
    if (pcs_[which]->account->signIn(addressOf(name), "long enough", error)) signIn(which, name);
  }
  void signOut(Pc& pc) {
    note("signs out");
    pc.edits.close();
    pc.whose.signOut();
    pc.turn();
  }
  void saveRide(std::size_t which) {
    const std::string id = next("ride");
    note("saves " + id);
    made(which, rides_, id);
    pcs_[which]->save(id);
  }
  void import(std::size_t which) {
    // The start makes the id: with number 7 it is 1600700000, so the ride is imp-1600700000-1200.
    // The steps of 100000 s keep rides of 1200 s from overlapping.
    const double startS = 1.6e9 + 1e5 * ++number_;
    const std::string id = pv::formatString("imp-%.0f-1200", startS);
    note("imports " + id);
    made(which, rides_, id);
    pcs_[which]->import(startS);
  }
  void deleteRide(std::size_t which) {
    Pc& pc = *pcs_[which];
    const auto& rows = pc.history.log.rideRows;
    if (rows.empty()) return;
    // A copy, because deleting changes the list that the row comes from, and gone() still needs
    // its id and owner.
    const pvw::RideRow ride = rows[pick(rows.size())];
    const bool in = pc.account->isSignedIn();
    // Signed in, only rides that the account has are deleted; signed out, only those that it
    // hasn't. In the other cases the deed is skipped.
    if (ride.places.inAccount() != in) return;
    note("deletes " + ride.id);
    pc.history.deleteRide(ride.id, !in             ? RideDeletion::forGood
                                   : ride.imported ? RideDeletion::imported
                                                   : RideDeletion::everywhere);
    gone(which, ride);
    pc.turn();
  }
  void gone(std::size_t which, const pvw::RideRow& ride) {
    const auto isGone = [this, id = ride.id](const std::string&) { rides_[id].isThere = false; };
    // A ride without an owner belongs to whoever signs in next, so its removal waits behind the
    // note that it was made. Noted at once, it would be overwritten by that older note and
    // expected back.
    ride.places.owner.empty() ? soon(which, isGone) : isGone("");
  }
  // Signed out it takes what no account has; whether one has it is unsure while that waits.
  void removeImports(std::size_t which) {
    Pc& pc = *pcs_[which];
    std::vector<pvw::RideRow> imports = pc.history.log.rideRows;
    std::erase_if(imports, [](const pvw::RideRow& ride) { return !ride.imported; });
    if (!pc.account->isSignedIn()) {
      std::erase_if(imports, [](const pvw::RideRow& ride) { return ride.places.inAccount(); });
      for (const pvw::RideRow& ride : imports)
        if (!ride.places.owner.empty()) return;
    }
    note("removes all imports");
    for (const pvw::RideRow& ride : imports) gone(which, ride);
    pc.clicks.act({.kind = pvw::Action::Workout, .text = "import-remove-all"});
    pc.turn();
  }
  void ridesElsewhere() {
    const std::string id = next("phone");
    note("or rather ada's phone rides " + id);
    const pv::Json ride =
        pv::Json::object().set("id", id).set("name", id).set("started_at", 1.5e12 + 1e7 * number_);
    std::string problem;
    ASSERT_TRUE(phonesRides_.save(ride, tools::fitRide({1.5e9, 600}), problem)) << problem;
    pvw::AccountError error;
    // The ride counts only when the upload succeeded. The test doesn't send it again, so after a
    // failure neither PC can ever hear of it.
    if (phone_->uploadRide(phonesRides_, ride, error)) rides_[id] = {true, ids_["ada"]};
  }
  void startPlan(std::size_t which) {
    const std::string id = next("plan");
    note("follows " + id);
    pcs_[which]->whose.changeTraining([&](pvw::RiderSettings& settings) {
      // The running number serves as the day on which the plan starts. It is above 0, and check()
      // takes a day of 0 or more as a sign that the plan is followed.
      settings.planStart = pvw::withPlanStarted(settings.planStart, id, number_);
    });
    made(which, plans_, id);
  }
  void stopPlan(std::size_t which) {
    Pc& pc = *pcs_[which];
    // Takes the first plan, whose id goes up to the equals sign. An empty text means that no plan
    // is followed.
    const std::string text = pc.whose.settings().planStart, id = text.substr(0, text.find('='));
    if (id.empty()) return;
    note("stops " + id);
    pc.whose.changeTraining([&](pvw::RiderSettings& settings) {
      settings.planStart = pvw::withPlanStopped(settings.planStart, id);
    });
    soon(which, [this, id](const std::string& rider) {
      // A plan stopped while signed out may have been another rider's than the one who signs in
      // next. His account still has it, so it is noted as gone only if the two are the same.
      if (plans_[id].rider == rider) plans_[id].isThere = false;
    });
  }
  void shareRoad(Pc& pc) {
    if (!pc.whose.signedIn()) return;
    const std::string road = pv::importRouteFile(pc.roads.folder(), support::fixture("hill.gpx"), 1).id;
    pvw::SocialClient client(server_.url());
    const pvw::SharedRoad shared =
        publishRoad(client, pc.whose.sessionToken(), shelfOf(pc.roads, pc.whose), road);
    note("shares its road: " + (shared.id.empty() ? shared.error : shared.id));
    // One that the other PC has deleted, and still has to withdraw, stays deleted.
    if (!shared.id.empty()) roads_.try_emplace(shared.id, State{true, pc.whose.id()});
    pc.roads.reload();
  }
  void deleteRoad(Pc& pc) {
    if (pc.roads.all().empty()) return;
    const std::string road = pc.roads.all().front().id;
    // Read before the click, since deleting the road may take its record along. Only a share made
    // from here counts as withdrawn by this deed.
    const pv::ShareRecord shared = pv::readShareRecord(pc.roads.folder(), road, pc.roads.rider());
    note("deletes its road " + shared.shareId);
    if (shared.fromHere()) roads_[shared.shareId].isThere = false;
    pc.click({.kind = pvw::Action::DeleteRoad, .id = road});
  }
  void minute(Pc& pc) {
    note("a minute");
    // Empties the log, so that only this minute's requests are counted below. Twelve steps of 5 s
    // with fewer than 50 requests show that a PC doesn't keep asking a failing server without a
    // pause.
    server_.takeLog();
    for (int i = 0; i < 12; ++i) {
      pc.after(5);
      pc.hear();
    }
    EXPECT_LT(server_.takeLog().size(), 50u) << trail_;
  }

  // --- lands: each version has a name of its own, the height of its road on the map ---

  static void drawRoad(tile::TileDoc& land, int version) {
    // The version is hidden in the road itself, so it travels with the land's contents. Version 7
    // is drawn at a height of 1007, from which versionOf() gets land7 again.
    land.road.points = {{2000, 1000.0 + version}, {8000, 1000.0 + version}};
  }
  static std::string versionOf(const tile::TileDoc& land) {
    return "land" + std::to_string(std::lround(land.road.points.at(0).y) - 1000);
  }
  void makeLand(std::size_t which) {
    static const auto flat = std::make_shared<const tile::Heights>(tile::startHeights("flat", 1));
    const std::string id = next("land");
    note("makes " + id);
    // Lets the time go on before sendLand() stamps the land, so that a later version has a later
    // time than the one it replaces.
    clock_.pass(2);
    tile::TileDoc land =
        pcs_[which]->lands.named(tile::newTileDoc(id, "Hills", "temperate", "flat", platform::wallSeconds()));
    drawRoad(land, number_);
    made(which, lands_, id);
    pcs_[which]->sendLand(land, flat);
  }
  void changeLand(std::size_t which) {
    Pc& pc = *pcs_[which];
    // Fetches what is new first, so the change builds on the latest version that this PC can get.
    pc.seeLands();
    const std::vector<tile::TileDoc> lands = pc.lands.list();
    if (lands.empty()) return;
    tile::TileDoc land = lands[pick(lands.size())];
    const std::string before = versionOf(land), id = next("land");
    note("changes " + before + " to " + id);
    clock_.pass(2);
    drawRoad(land, number_);
    // The land itself says whose it is. With an owner the old version is replaced by the new one
    // in the notes at once; without one that waits for the next rider, as his land was noted as
    // made in the same way.
    const std::string owner = pv::jsonStringOr(land.extra[pvw::tiles::rider], "");
    const auto change = [this, before, id](const std::string& rider) {
      lands_[before].isThere = false;
      lands_[id] = {true, rider};
    };
    owner.empty() ? soon(which, change) : change(owner);
    pc.sendLand(land);
  }
  static std::multiset<std::string> landsOf(const Pc& pc) {
    std::multiset<std::string> lands;
    for (const tile::TileDoc& land : pc.lands.list()) lands.insert(versionOf(land));
    return lands;
  }

  // --- a world that each rider has built ---

  std::string worldOf(const Pc& pc) const { return "gen-" + pc.whose.name(); }
  void placeObject(Pc& pc) {
    if (!pc.whose.signedIn()) return;
    pv::edits::EditDoc* world = pc.world(worldOf(pc));
    if (!world) return note("its world doesn't open");
    const std::string id = next("object");
    note("places " + id);
    world->add({.asset = "cube", .lat = 34.7, .lon = -83.9}, id);
    // Three of four objects are meant to stay. The fourth is saved and then undone, so it must
    // vanish from the service again even though that has already had it.
    objects_[id] = {pick(4) != 0, pc.whose.id()};
    if (objects_[id].isThere) return;
    note(", saves it and takes it back");
    pc.edits.save();
    EXPECT_TRUE(pc.editsRest());
    pc.edits.document()->undo();
  }
  void removeObject(Pc& pc) {
    if (!pc.whose.signedIn()) return;
    pv::edits::EditDoc* world = pc.world(worldOf(pc));
    if (!world || world->objectCount() == 0) return;
    // The id is copied, because the object that holds it goes with the next call. pick() is safe
    // from a count of 0 by the check above.
    const std::string id = world->objects()[pick(world->objectCount())].id;
    note("removes " + id);
    world->remove(id);
    objects_[id].isThere = false;
  }
  // Opens the rider's world if need be, so that edits kept from an earlier run are sent as well.
  // mayClose() has to hold before it is closed, or something would still be unsaved.
  void publish(Pc& pc) {
    ASSERT_TRUE(pc.world(worldOf(pc))) << pc.edits.error();
    pc.edits.saveAndClose();
    EXPECT_TRUE(pc.editsRest());
    EXPECT_TRUE(pc.edits.mayClose()) << pc.editorView.statusLine;
    pc.edits.close();
  }
  // Asks the server directly instead of the PC, so an edit that a PC shows but never sent is
  // noticed.
  pv::Json objectsOf(const Pc& pc) const {
    pvw::SocialClient client(server_.url());
    return client.requestJson("GET", "/worlds/" + worldOf(pc) + "/edits", {}, pc.whose.sessionToken())
        .body["doc"]["objects"];
  }

  std::string sharedRoads(const Pc& pc) const {
    pvw::SocialClient client(server_.url());
    return client.requestJson("GET", "/creations", {}, pc.whose.sessionToken()).body.dump();
  }
  static std::string ridesOf(const Pc& pc) {
    // The set sorts the ids, so two PCs that list the same rides in a different order give the
    // same text. The load is rounded to one decimal, which leaves out tiny differences.
    std::set<std::string> ids;
    for (const pvw::RideRow& row : pc.history.log.rideRows) {
      const bool fromPhone = row.id.starts_with("phone");  // each PC rates it by the FTP of when it came
      ids.insert(row.id + (row.places.inAccount() ? "" : " (not in the account)") +
                 (fromPhone ? "" : pv::formatString(" load %.1f", row.load)));
    }
    std::string text = " ";
    for (const std::string& id : ids) text += id + " ";
    return text;
  }
  static std::string numbersOf(const Pc& pc) {
    const pvw::RiderSettings& settings = pc.whose.settings();
    return pv::formatString("%.0f W, %.0f bpm, %s, %s", settings.ftpW, settings.restHr,
                            settings.units.c_str(), settings.planStart.c_str());
  }

  // The folder comes first and so is removed last. The server and the clock stand above the PCs,
  // which hold on to them until they are gone themselves.
  const support::TemporaryHome home_;
  support::StandIn server_{home_.path()};
  platform::ClockByHand clock_{1'800'000'000'000};
  std::mt19937 random_;
  std::unique_ptr<Pc> pcs_[2];
  std::unique_ptr<pvw::AccountClient> phone_ = pvw::makeHttpAccount({server_.url(), home_.file("phone")});
  pv::RideStore phonesRides_{home_.file("phone/rides")};
  std::string trail_;
  int number_ = 0;
  std::map<std::string, std::string> ids_;  // of the riders' accounts, by name
  std::vector<std::function<void(const std::string& rider)>> waiting_[2];
  Things rides_, plans_, roads_, lands_, objects_;  // by their ids
};

TEST(two_pcs, agreeInTheEnd) {
  constexpr int steps = 80;
  // Each seed is a run of its own with new accounts and folders. It stops at the first one that
  // fails, because its trail is what matters then.
  for (const unsigned seed : support::seeds(4)) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    TwoPcs pcs(seed);
    for (int i = 0; i < steps; ++i) pcs.step();
    pcs.settle();
    for (const char* rider : TwoPcs::riders) pcs.check(rider);
    if (testing::Test::HasFailure()) return;
  }
}

// A road goes from rider to rider, and from PC to PC. Whoever shares it has it at the service once, with one world; it
// leaves its groups only by his own deed, and each PC knows what the service has.
class OneRoad {
 public:
  // The sessions of both riders are kept, so the test can ask the server on behalf of either,
  // whoever is signed in on the PCs. The first rider makes the group and the second joins it, so a
  // road shared there can be taken by the other one.
  explicit OneRoad(unsigned seed) : random_(seed) {
    pvw::AccountError error;
    for (Person& person : people_) {
      auto phone = pvw::makeHttpAccount({server_.url(), home_.file(person.name)});
      EXPECT_TRUE(phone->signUp(addressOf(person), "long enough", person.name, error)) << error.message;
      person.id = phone->currentUser()->id;
      person.session = phone->sessionToken();
    }
    const pv::Json group = pv::Json::object().set("name", "Chain gang").set("visibility", "public");
    group_ = pv::jsonStringOr(ask("POST", "/groups", people_[0], group)["group"]["id"], "");
    ask("POST", "/groups/" + group_ + "/join", people_[1]);
    for (std::size_t i = 0; i < 2; ++i) start(i);
  }

  void step() {
    const std::size_t which = random_() % 2;
    Pc& pc = *pcs_[which];
    // What each rider shares is noted before the deed, as check() compares it with what is there
    // afterwards. It has to be asked before the server gets its mood.
    for (Person& person : people_) person.shares = sharesOf(person);
    const bool unwell = random_() % 3 == 0;
    note("\n  " + std::string(which ? "two, " : "one, ") +
         (pc.whose.signedIn() ? pc.whose.name() : "signed out") + ": ");
    if (unwell) {
      const char* mood = moods[random_() % std::size(moods)];
      server_.queue(mood);
      note(std::string(mood) + " ");
    }
    act(which);
    // Clears what is left of the mood, so that the questions in check() are answered truly and a
    // failed answer isn't taken for a lost share.
    server_.forgetQueue();
    for (const Person& person : people_) check(which, person);
    if (pcs_[which]->whose.signedIn() && random_() % 3 == 0) checkPage(which);
  }

  void settle() {
    note("\nIn the end: ");
    for (std::size_t which = 0; which < 2; ++which)
      for (const Person& person : people_) {
        // Both riders sign in on both PCs, since a withdrawal can wait on the one PC where the
        // road was deleted, and only for its own rider. Three times 31 s give it the chance to be
        // sent.
        signIn(which, person);
        for (int i = 0; i < 3; ++i) pcs_[which]->after(31), pcs_[which]->hear();
      }
    for (const Person& person : people_)
      for (const auto& [share, state] : sharesOf(person))
        EXPECT_FALSE(deleted_.contains(share)) << person.name << " " << share << " is still shared" << trail_;
  }

 private:
  // What must not change by someone else's deed. The groups are kept as the JSON text of the
  // answer, so any difference in them makes two shares unequal.
  struct Share {
    std::string groups;
    bool hasWorld = false;
    bool operator==(const Share&) const = default;
  };
  using Shares = std::map<std::string, Share>;  // by their ids
  struct Person {
    std::string name, id = {}, session = {};
    Shares shares = {};  // at the service, before something is done
  };

  static std::string addressOf(const Person& person) { return person.name + "@example.org"; }
  void note(const std::string& what) { trail_ += what; }
  pv::Json ask(const char* how, const std::string& path, const Person& person,
               const pv::Json& body = {}) const {
    return pvw::SocialClient(server_.url()).requestJson(how, path, body, person.session).body;
  }
  Shares sharesOf(const Person& person) const {
    Shares shares;
    const pv::Json all = ask("GET", "/creations", person);
    for (const pv::Json& one : all["creations"].items()) {
      const std::string id = pv::jsonStringOr(one["id"], "");
      // Whether there is a world takes a second request for each share, because it is asked under
      // a path of its own.
      shares[id] = {one["sharedWith"].dump(),
                    bool(ask("GET", "/creations/" + id + "/generation", person)["generation"])};
    }
    return shares;
  }

  void start(std::size_t which) {
    pcs_[which].reset();
    pcs_[which] = std::make_unique<Pc>(server_, home_.file(which ? "two" : "one"), clock_);
    pcs_[which]->turn();
    pcs_[which]->hear();
  }
  void signIn(std::size_t which, const Person& person) {
    pvw::AccountError error;
    // Unlike in the other class, signing in is meant to succeed here. So the mood ends first, and
    // the rest of the step runs with a server that is well.
    server_.forgetQueue();
    pcs_[which]->whose.signOut();
    pcs_[which]->turn();
    ASSERT_TRUE(pcs_[which]->account->signIn(addressOf(person), "long enough", error)) << error.message;
    pcs_[which]->turn();
    pcs_[which]->hear();
  }
  void act(std::size_t which) {
    using pvw::Action;
    Pc& pc = *pcs_[which];
    const bool here = !pc.roads.all().empty(), in = pc.whose.signedIn();
    // A PC without a rider or a road can do little, so signing in and opening the file are
    // favoured. The rest of the time the deed is chosen as usual, which lets roads be deleted
    // while signed out.
    if (!in && random_() % 4 != 0) {
      const Person& person = people_[random_() % 2];
      note("signs in as " + person.name);
      return signIn(which, person);
    }
    if (!here && random_() % 2 == 0) {
      note("opens the file");
      return pc.roadActions.import(support::fixture("hill.gpx"));
    }
    switch (random_() % 15) {
      case 0:
      case 1: {
        const Person& person = people_[random_() % 2];
        note("signs in as " + person.name);
        return signIn(which, person);
      }
      case 2:
        note("signs out");
        pc.whose.signOut();
        pc.turn();
        return pc.hear();
      case 3:
        note("starts the program anew");
        return start(which);
      case 4:
      case 5:
        note("opens the file");
        return pc.roadActions.import(support::fixture("hill.gpx"));
      case 6:
      case 7: {
        if (!here) return;
        note("deletes the road");
        // Only a share that came from this PC is withdrawn with the road here; a copy deleted on
        // the other PC leaves it alone. lastId() is used so that deleting right after signing out
        // still counts for that rider. person.shares is the state before this step.
        for (const Person& person : people_)
          for (const auto& [share, state] : person.shares)
            if (person.id == pc.whose.lastId() && sharedFrom_[share] == which) deleted_.insert(share);
        return pc.click({.kind = Action::DeleteRoad, .id = road_});
      }
      case 8:
      case 9:
      case 10: {
        if (!here || !in) return;
        const bool withGroup = random_() % 4 != 0;
        note(withGroup ? "shares the road" : "shares it with nobody");
        // Sharing takes two clicks, as for the rider: the first opens the sheet for the road, the
        // second saves the choice. An empty group means that it is shared with nobody.
        pc.click({.kind = Action::Share, .text = "share-open", .text2 = road_, .text3 = "route\nHill"});
        return pc.click({.kind = Action::Share, .text = "share-save", .text2 = withGroup ? group_ : ""});
      }
      case 11: {
        if (!here || !in) return;
        note("has its world built");
        pc.click({.kind = Action::Share, .text = "build-open", .text2 = road_, .text3 = "Hill"});
        return pc.click({.kind = Action::Share, .text = "build-request"});
      }
      case 12: {
        if (!in) return;
        // Asked as the first rider, who made the group, whoever sits at this PC. So a rider may
        // also take a road that he has shared himself.
        const pv::Json items = ask("GET", "/groups/" + group_, people_[0])["creations"];
        if (items.size() == 0) return;
        const std::string id = pv::jsonStringOr(items.at(random_() % items.size())["id"], "");
        note("takes " + id);
        pc.click(
            {.kind = Action::Share, .text = "shared-open", .text2 = id, .text3 = group_ + "\nroute\nHill"});
        return pc.click({.kind = Action::Share, .text = "shared-keep"});
      }
      case 13: {
        if (!here || !in) return;
        note("rides it with a friend");
        pvw::SocialClient client(server_.url());
        (void)publishRoad(client, pc.whose.sessionToken(), shelfOf(pc.roads, pc.whose), road_);
        // The road was published past the PC's pages, so its list has to be read again to show the
        // new record. The result is ignored, because the server may be in a bad mood.
        return pc.roads.reload();
      }
      default:
        note("half a minute");
        pc.after(31);
        return pc.hear();
    }
  }

  // Something was done on that PC.
  void check(std::size_t which, const Person& person) {
    // Holds the state after the deed against the one before. New shares are put down to the PC
    // that has just acted, which works only because one PC acts in each step.
    const Shares now = sharesOf(person);
    const bool own = pcs_[which]->whose.id() == person.id;
    std::size_t left = 0, worlds = 0;
    for (const auto& [share, state] : now) {
      if (!person.shares.contains(share)) {
        sharedFrom_[share] = which;
        note(" -> " + share);
      }
      // A deleted road may still be at the service while its withdrawal waits, so it isn't
      // counted. For example, one deleted and one new share are fine, two that are not deleted are
      // a failure.
      left += !deleted_.contains(share);
      worlds += state.hasWorld && !deleted_.contains(share);
    }
    EXPECT_LE(left, 1u) << person.name << " shares it twice" << trail_;
    EXPECT_LE(worlds, 1u) << trail_;
    for (const auto& [share, state] : person.shares) {
      const auto found = now.find(share);
      // A share may vanish only if its road was deleted and its own rider sits at the PC. The line
      // after this one goes further for the other rider: what he still shares must have the same
      // groups and world as before.
      EXPECT_TRUE(found != now.end() || (own && deleted_.contains(share)))
          << person.name << " lost " << share << trail_;
      EXPECT_TRUE(own || found == now.end() || found->second == state) << person.name << trail_;
    }
  }
  void checkPage(std::size_t which) {
    Pc& pc = *pcs_[which];
    if (pc.roads.all().empty()) return;
    pc.rider.ui.open(pvw::Page::Road, road_);
    // The click stands for the page being shown, and waits until its answers are in. Without it
    // the build compared below could still be that of an earlier page.
    pc.click({.kind = pvw::Action::Share, .text = "road-shown", .text2 = road_});
    const Person& person = people_[pc.whose.id() == people_[0].id ? 0 : 1];
    const pv::ShareRecord known = pv::readShareRecord(pc.roads.folder(), road_, person.id);
    const pvw::RouteEntry& shown = pc.roads.all().front();
    const Shares there = sharesOf(person);
    for (const auto& [share, state] : there) {
      // With two shares, or one that is about to go, the PCs may rightly know different things, so
      // only the plain case is compared.
      if (there.size() > 1 || deleted_.contains(share)) continue;  // only one PC knows that it goes
      EXPECT_EQ(shown.sharedBy, "") << trail_;
      EXPECT_EQ(known.shareId, share) << trail_;
      const pv::social::WorldBuild& build = pc.hub.state.library.shownBuild;
      // The page has to show a world that is built or being built exactly if the service has one
      // for this share.
      EXPECT_EQ(build.building || !build.world.empty(), state.hasWorld) << trail_;
      // Only the PC from which the road was shared may call it published; the other merely knows
      // of the share.
      EXPECT_TRUE(!shown.published || sharedFrom_[share] == which) << trail_;
    }
    pc.rider.ui.showPage(pvw::Page::TrainingLog);
  }

  const support::TemporaryHome home_;
  support::StandIn server_{home_.path()};
  platform::ClockByHand clock_{1'800'000'000'000};
  std::mt19937 random_;
  Person people_[2] = {{"ada"}, {"bo"}};
  std::unique_ptr<Pc> pcs_[2];
  // Imported once into a folder that neither PC uses, just to learn the id. The PCs open the same
  // file, and the test relies on their getting the same id for it.
  const std::string road_ = pv::importRouteFile(home_.file("other"), support::fixture("hill.gpx"), 1).id;
  std::string group_, trail_;
  std::map<std::string, std::size_t> sharedFrom_;  // which PC, by the share
  std::set<std::string> deleted_;  // the shares of roads that were deleted where they were shared
};

TEST(two_pcs, aRoadIsSharedByEachRiderOnceAndTakenFromNobody) {
  constexpr int steps = 60;
  for (const unsigned seed : support::seeds(2)) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    OneRoad road(seed);
    // Stops at the first failing step, so that the trail ends near its cause. settle() still runs
    // and adds its own part to the trail.
    for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) road.step();
    road.settle();
    if (testing::Test::HasFailure()) return;
  }
}

}  // namespace
