#include "social/ridden_results.h"

#include <algorithm>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "rider/rider.h"
#include "social/tours.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

std::string unsentPath(const SocialHub& hub) {
  return hub.dataFolder().empty() ? "" : pv::joinPath(hub.dataFolder(), "tour-results.json");
}

pv::Json& unsent(SocialHub& hub) {
  pv::Json& waiting = hub.state.tours.unsent;
  if (waiting) return waiting;
  const std::string path = unsentPath(hub);
  if (!path.empty()) waiting = readRiderFileAt(path)["results"];
  if (waiting.type() != pv::Json::Array) waiting = pv::Json::array();
  return waiting;
}

void keepUnsent(SocialHub& hub, pv::Json waiting) {
  hub.state.tours.unsent = waiting;
  const std::string path = unsentPath(hub);
  if (!path.empty()) keepRiderFileAt(path, pv::Json::object().set("results", waiting).dump());
}

bool isRace(const pv::Json& kept) {
  return kept["race"].asString().has_value();
}

std::string pathOf(const pv::Json& kept) {
  return isRace(kept) ? idPath("/races/", *kept["race"].asString(), "/result")
                      : idPath("/tours/", pv::jsonStringOr(kept["tour"], ""), "/result");
}

// Another rider of this PC doesn't get it. The account is known offline too, the rider's id in the
// communities isn't.
bool isMine(const SocialHub& hub, const pv::Json& waiting) {
  if (const auto account = waiting["account"].asString()) return *account == hub.rider.id();
  const std::string owner =
      pv::jsonStringOr(waiting["rider"], "");  // an older program's result may have none
  return owner.empty() || owner == hub.state.myId;
}

void logAnswer(const SocialHub& hub, const pv::Json& sent, bool taken) {
  if (isRace(sent))
    return hub.log(taken ? "race-result" : "race-result-failed",
                   pv::Json::object().set("race", sent["race"]));
  hub.log(taken ? "tour-stage" : "tour-report-failed",
          pv::Json::object().set("tour", sent["tour"]).set("stage", sent["result"]["stage"]));
}

// True when it no longer waits.
bool resultSent(SocialHub& hub, const pv::Json& sent, Reply reply) {
  const bool taken = reply == Reply::taken;
  logAnswer(hub, sent, taken);
  if (reply > Reply::failed) return false;
  pv::Json left = pv::Json::array();
  for (const pv::Json& waiting : unsent(hub).items())
    if (waiting.dump() != sent.dump()) left.push(waiting);
  if (reply == Reply::failed) left.push(sent);  // behind the others
  keepUnsent(hub, left);
  return reply != Reply::failed;
}

// Those behind the last answer have not been sent.
void takeAnswers(SocialHub& hub, const std::vector<std::string>& sent, const std::vector<Reply>& answers,
                 const TurnEnd& end) {
  bool races = false, tours = false;
  for (std::size_t i = 0; i < answers.size(); ++i) {
    const pv::Json result = pv::Json::parse(sent[i]);
    if (resultSent(hub, result, answers[i])) (isRace(result) ? races : tours) = true;
  }
  hub.state.tours.resultsDue.ended(platform::nowSeconds(), end);
  if (races) hub.refresh({SocialList::Races});
  if (!tours) return;
  hub.refresh({SocialList::Tours});
  if (hub.state.tours.openId.empty()) return;
  hub.state.tours.resultsKnown = false;  // or the stage is offered once more until the answer is there
  fetchTour(hub, hub.state.tours.openId);
}

}  // namespace

void keepResult(SocialHub& hub, const std::string& event, const std::string& id, const pv::Json& result) {
  pv::Json waiting = pv::Json::array();
  for (const pv::Json& other : unsent(hub).items()) waiting.push(other);
  waiting.push(pv::Json::object()
                   .set(event, id)
                   .set("rider", hub.state.myId)
                   .set("account", hub.rider.id())
                   .set("result", result));
  keepUnsent(hub, waiting);
  hub.state.tours.resultsDue.want();
}

std::optional<pv::social::RaceResult> waitingResult(SocialHub& hub, const std::string& race) {
  for (const pv::Json& waiting : unsent(hub).items())
    if (isRace(waiting) && *waiting["race"].asString() == race && isMine(hub, waiting))
      return pv::social::readRaceResult(waiting["result"]);
  return {};
}

bool stageResultWaits(SocialHub& hub, const std::string& tour) {
  return !tour.empty() && std::ranges::any_of(unsent(hub).items(), [&](const pv::Json& waiting) {
    return waiting["tour"].asString() == tour && isMine(hub, waiting);
  });
}

void sendKeptResults(SocialHub& hub) {
  Due& due = hub.state.tours.resultsDue;
  // It must be known who is signed in.
  if (hub.state.myId.empty() || !hub.reachable() || !due.now(platform::nowSeconds())) return;
  if (!due.wanted() && !hub.mayAskAgain()) return;
  std::vector<std::string> mine;  // as text: the worker shares no document with this thread
  for (const pv::Json& waiting : unsent(hub).items())
    if (isMine(hub, waiting)) mine.push_back(waiting.dump());
  due.began();
  if (mine.empty()) return due.ended(platform::nowSeconds(), Reply::taken, true);
  hub.postBehind([&hub, mine, token = hub.session()](SocialClient& client) {
    constexpr double longestTurnS = 5;
    Turn turn(longestTurnS, [&hub] { return hub.someoneWaits(); });
    std::vector<Reply> answers;
    do {
      const pv::Json kept = pv::Json::parse(mine[answers.size()]);
      answers.push_back(client.requestJson("POST", pathOf(kept), kept["result"], token).reply);
      turn.heard(answers.back());
    } while (answers.size() < mine.size() && turn.goesOn());
    const bool settled = std::ranges::any_of(answers, [](Reply reply) { return reply <= Reply::refused; });
    return [&hub, mine, answers, end = turn.end(settled)](Ui&) { takeAnswers(hub, mine, answers, end); };
  });
}

}  // namespace pvw
