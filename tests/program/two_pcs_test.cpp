// Two PCs of one rider do what comes to their minds while the server fails in every way. Once it is well again they must
// agree with each other, and nothing may be lost or back from the dead.
#include <cstdlib>
#include <map>
#include <optional>
#include <random>
#include <set>

#include "pv/base/text.h"
#include "pv/route/road_library.h"
#include "pv/route/road_share.h"
#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "rider/plan_starts.h"
#include "rider_pc.h"
#include "roads/known_roads.h"
#include "roads/road_sharing.h"
#include "roads/your_roads.h"
#include "social/social_hub.h"
#include "toolbox/client_log.h"
#include "workouts/workouts.h"
#include "worlds/worlds.h"

namespace {

using pvw::RideDeletion;

// With the communities, where its roads are shared.
struct Pc : support::RiderPc {
  Pc(const support::StandIn& server, const std::string& where, platform::ClockByHand& time)
      : RiderPc(server, where, time), roads(where + "/routes") {
    hub.start({.socialBase = server.url(), .studioUrl = "", .dataFolder = where});
    roads.reload();
  }
  // Until all that it has asked the communities is answered.
  void hear() {
    if (std::exchange(user, whose.id()) != whose.id()) hub.forgetRider();
    hub.pump(mayAskAgain);
    bool last = false;
    hub.postBehind([&last](pvw::SocialClient&) { return [&last](pvw::Ui&) { last = true; }; });
    ASSERT_TRUE(support::within([&] { return hub.pump(mayAskAgain), last; }));
  }

  std::string user;
  pvw::ClientLog log;
  pvw::Worlds worlds;
  pvw::YourRoads roads;
  pvw::KnownRoads knownRoads{worlds, roads};
  pvw::Workouts workouts{whose, rider.ui, dialogs};
  pvw::RideChoice choice;
  pvw::RaceCast cast{log};
  pvw::SocialHub hub{whose, rider.ui, worlds, knownRoads, roads, workouts, choice, cast, log};
};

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
    R"([{"for":"PUT","status":413,"body":"{\"message\":\"Too large.\"}"}])",
};

class TwoPcs {
 public:
  explicit TwoPcs(unsigned seed) : random_(seed) {
    for (std::size_t i = 0; i < 2; ++i) {
      start(i);
      pcs_[i]->signIn("ada");
    }
    pvw::AccountError error;
    EXPECT_TRUE(phone_->signIn("ada@example.org", "long enough", error)) << error.message;
  }

  void step() {
    const std::size_t which = pick(2);
    act(which);
    pcs_[which]->hear();
  }

  void settle() {
    server_.forgetQueue();
    for (std::size_t i = 0; i < 2; ++i) start(i);
    for (int round = 0; round < 5; ++round) {
      for (auto& pc : pcs_) {
        if (!pc->account->isSignedIn()) signIn(*pc);
        pc->exchange();
        pc->hear();
        pc->after(31);
        pc->hear();
      }
    }
  }

  void check() const {
    const std::string rides = ridesOf(*pcs_[0]), numbers = numbersOf(*pcs_[0]), roads = sharedRoads();
    EXPECT_EQ(rides, ridesOf(*pcs_[1])) << trail_;
    EXPECT_EQ(numbers, numbersOf(*pcs_[1])) << trail_;
    for (const auto& [id, isThere] : rides_)
      EXPECT_EQ(rides.find(" " + id + " ") != std::string::npos, isThere) << id << trail_;
    for (const auto& [id, isFollowed] : plans_)
      EXPECT_EQ(pvw::planStartDay(pcs_[0]->whose.settings().planStart, id) >= 0, isFollowed) << id << trail_;
    for (const auto& [id, isShared] : roads_)
      EXPECT_EQ(roads.find(id) != std::string::npos, isShared) << id << trail_;
  }

 private:
  static constexpr const char* names[] = {"one", "two"};

  std::size_t pick(std::size_t count) { return random_() % count; }
  void note(const std::string& what) { trail_ += what; }
  std::string next(const char* kind) { return kind + std::to_string(++number_); }

  void act(std::size_t which) {
    Pc& pc = *pcs_[which];
    const bool in = pc.account->isSignedIn();
    trail_ += "\n  " + std::string(names[which]) + (in ? ": " : ", signed out: ");
    switch (pick(23)) {
      case 0:
      case 1:
        return saveRide(pc);
      case 2:
        note("imports");
        return pc.import(1.6e9 + 1e5 * ++number_);
      case 3:
      case 4:
        return deleteRide(pc);
      case 5:
        return ridesElsewhere();
      case 6:
        note("starts the program anew");
        return start(which);
      case 7:
        return in ? signOut(pc) : signIn(pc);
      case 8:
      case 9:
        return startPlan(pc);
      case 10:
        return stopPlan(pc);
      case 11:
        note("steps the FTP");
        return pc.whose.stepFtp(pick(2) == 0 ? 1 : -1);
      case 12:
        note("steps the resting heart rate");
        return pc.whose.changeTraining([](pvw::RiderSettings& settings) { ++settings.restHr; });
      case 13:
        note("changes the units");
        return pc.whose.chooseUnits(!pc.whose.imperial());
      case 14:
      case 15:
        note("ten minutes");
        return pc.exchange();
      case 16:
        return minute(pc);
      case 17:
      case 18: {
        const char* mood = moods[pick(std::size(moods))];
        note(mood);
        return server_.queue(mood);
      }
      case 19:
      case 20:
        return shareRoad(pc);
      case 21:
        return deleteRoad(pc);
      default:
        note("the server is well");
        return server_.forgetQueue();
    }
  }

  void start(std::size_t which) {
    pcs_[which].reset();
    pcs_[which] = std::make_unique<Pc>(server_, home_.file(names[which]), clock_);
    pcs_[which]->turn();
  }
  void signIn(Pc& pc) {
    note("signs in");
    pvw::AccountError error;
    pc.account->signIn("ada@example.org", "long enough", error);
    pc.turn();
  }
  void signOut(Pc& pc) {
    note("signs out");
    pc.whose.signOut();
    pc.turn();
  }
  void saveRide(Pc& pc) {
    const std::string id = next("ride");
    note("saves " + id);
    pc.save(id);
    rides_[id] = true;
  }
  void deleteRide(Pc& pc) {
    const auto& rows = pc.history.log.rideRows;
    if (rows.empty() || !pc.account->isSignedIn()) return;
    const pvw::RideRow ride = rows[pick(rows.size())];
    if (!ride.places.inAccount()) return;
    note("deletes " + ride.id);
    pc.history.deleteRide(ride.id, ride.imported ? RideDeletion::imported : RideDeletion::everywhere);
    rides_[ride.id] = false;
    pc.turn();
  }
  void ridesElsewhere() {
    const std::string id = next("phone");
    note("or rather the phone rides " + id);
    const pv::Json ride =
        pv::Json::object().set("id", id).set("name", id).set("started_at", 1.5e12 + 1e7 * number_);
    std::string problem;
    ASSERT_TRUE(phonesRides_.save(ride, tools::fitRide({1.5e9, 600}), problem)) << problem;
    pvw::AccountError error;
    if (phone_->uploadRide(phonesRides_, ride, error)) rides_[id] = true;
  }
  void startPlan(Pc& pc) {
    const std::string id = next("plan");
    note("follows " + id);
    pc.whose.changeTraining([&](pvw::RiderSettings& settings) {
      settings.planStart = pvw::withPlanStarted(settings.planStart, id, number_);
    });
    plans_[id] = true;
  }
  void stopPlan(Pc& pc) {
    const std::string text = pc.whose.settings().planStart, id = text.substr(0, text.find('='));
    if (id.empty()) return;
    note("stops " + id);
    pc.whose.changeTraining([&](pvw::RiderSettings& settings) {
      settings.planStart = pvw::withPlanStopped(settings.planStart, id);
    });
    plans_[id] = false;
  }
  void shareRoad(Pc& pc) {
    if (!pc.whose.signedIn()) return;
    const std::string road = pv::importRouteFile(pc.roads.folder(), support::fixture("hill.gpx"), 1).id;
    pvw::SocialClient client(server_.url());
    const pvw::SharedRoad shared =
        publishRoad(client, pc.whose.sessionToken(), shelfOf(pc.roads, pc.whose), road);
    note("shares its road: " + (shared.id.empty() ? shared.error : shared.id));
    if (!shared.id.empty()) roads_[shared.id] = true;
    pc.roads.reload();
  }
  void deleteRoad(Pc& pc) {
    if (pc.roads.all().empty()) return;
    const std::string road = pc.roads.all().front().id;
    const pv::ShareRecord shared = pv::readShareRecord(pc.roads.folder(), road);
    note("deletes its road " + shared.shareId);
    ASSERT_TRUE(pv::deleteRoute(pc.roads.folder(), road));
    pc.hub.withdrawals.add(shared.shareId, shared.rider);
    pc.roads.reload();
    if (!shared.shareId.empty()) roads_[shared.shareId] = false;
  }
  void minute(Pc& pc) {
    note("a minute");
    server_.takeLog();
    for (int i = 0; i < 12; ++i) {
      pc.after(5);
      pc.hear();
    }
    EXPECT_LT(server_.takeLog().size(), 50u) << trail_;
  }

  std::string sharedRoads() const {
    pvw::SocialClient client(server_.url());
    return client.requestJson("GET", "/creations", {}, phone_->sessionToken()).body.dump();
  }
  static std::string ridesOf(const Pc& pc) {
    std::set<std::string> ids;
    for (const pvw::RideRow& row : pc.history.log.rideRows)
      ids.insert(row.id + (row.places.inAccount() ? "" : " (not in the account)"));
    std::string text = " ";
    for (const std::string& id : ids) text += id + " ";
    return text;
  }
  static std::string numbersOf(const Pc& pc) {
    const pvw::RiderSettings& settings = pc.whose.settings();
    return pv::formatString("%.0f W, %.0f bpm, %s, %s", settings.ftpW, settings.restHr,
                            settings.units.c_str(), settings.planStart.c_str());
  }

  const support::TemporaryHome home_;
  support::StandIn server_{home_.path()};
  platform::ClockByHand clock_{1'800'000'000'000};
  std::mt19937 random_;
  std::unique_ptr<Pc> pcs_[2];
  std::unique_ptr<pvw::AccountClient> phone_ = pvw::makeHttpAccount({server_.url(), home_.file("phone")});
  pv::RideStore phonesRides_{home_.file("phone/rides")};
  std::string trail_;
  int number_ = 0;
  std::map<std::string, bool> rides_, plans_, roads_;  // by their ids; false: deleted, stopped
};

// PELVANTIR_SEEDS=100 tries the hundred seeds behind these.
TEST(two_pcs, agreeInTheEnd) {
  constexpr unsigned everyDay = 4;
  constexpr int steps = 60;
  const char* more = std::getenv("PELVANTIR_SEEDS");
  const unsigned first = more ? everyDay + 1 : 1, count = more ? std::strtoul(more, nullptr, 10) : everyDay;
  for (unsigned seed = first; seed < first + count && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    TwoPcs pcs(seed);
    for (int i = 0; i < steps; ++i) pcs.step();
    pcs.settle();
    pcs.check();
  }
}

}  // namespace
