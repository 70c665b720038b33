// Races on the service: who enters which category, and how they came in.
#include "social/races.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "pv/base/format.h"
#include "pv/base/number.h"
#include "pv/social/rider_text.h"
#include "ride/race_cast.h"
#include "ride/ride_choice.h"
#include "rider/rider.h"
#include "social/ridden_results.h"
#include "social/social_area.h"
#include "social/social_ui.h"
#include "ui/ui_numbers.h"
#include "worlds/world_page.h"
#include "worlds/worlds.h"

namespace pvw {

std::optional<std::string> riderCategory(const SocialHub& hub) {
  if (!hub.rider.ftpKnown()) return {};
  return pv::social::raceCategoryFor(hub.rider.ftpW(), hub.rider.kg());
}

double serviceClock(const SocialState& state) {
  return platform::wallMs() + state.races.clockBehindMs;
}

const ListedRace* SocialRaces::find(const std::string& id) const {
  const auto found = std::ranges::find(list, id, &ListedRace::id);
  return found == list.end() || id.empty() ? nullptr : &*found;
}

namespace {

constexpr std::size_t mostRows = 1000;  // of any list in an answer

struct RiderNumbers {
  double ftpW = 0, massKg = 0;  // an FTP of 0: unknown
};
RiderNumbers riderNumbers(const SocialHub& hub) {
  return {hub.rider.ftpKnown() ? hub.rider.ftpW() : 0, hub.rider.kg()};
}

pv::races::RaceField fieldOf(const pv::social::RaceCategory& category) {
  return {.seed = category.seed, .category = category.id, .count = category.bots};
}

void drawSimulated(SocialHub& hub) {
  SocialRaces& races = hub.state.races;
  races.simulated.clear();
  const ListedRace* race = races.open();
  const pv::social::RaceCategory* category = race ? findCategory(*race, races.category) : nullptr;
  if (category) races.simulated = hub.cast.field(fieldOf(*category));
}

std::string categoryAtFirst(const SocialRaces& races, const std::string& entered) {
  return !entered.empty() ? entered : !races.riderCategory.empty() ? races.riderCategory : "C";
}

// --- the list ---

// Nobody rides a race twice because the service didn't take the result at once.
void countWaitingResults(SocialHub& hub) {
  for (ListedRace& race : hub.state.races.list)
    if (!race.result && !race.entered.empty()) race.result = waitingResult(hub, race.id);
}

void takeRaceList(SocialHub& hub, const pv::Json& answer) {
  SocialRaces& races = hub.state.races;
  const ListedRace* shown = races.open();
  const std::optional<std::string> entered = shown ? std::optional(shown->entered) : std::nullopt;
  races.list.clear();
  races.anyCategory = answer["you"]["anyCategory"].asBool().value_or(false);
  for (const pv::Json& item : answer["races"].items())
    if (auto race = pv::social::readRace(item); race && races.list.size() < mostRows)
      races.list.push_back({std::move(*race)});
  shown = races.open();
  if (shown && entered && shown->entered != *entered) hub.state.message.clear();  // that it had failed
  countWaitingResults(hub);
  drawSimulated(hub);
}

// The rider may set FTP and weight with a race's page open, and who has just signed in opens it before his numbers and
// entries are there.
void followNumbers(SocialHub& hub) {
  SocialRaces& races = hub.state.races;
  const auto [ftpW, massKg] = riderNumbers(hub);
  races.riderWkg = pv::social::roundedWkg(ftpW, massKg).value_or(0);
  races.riderCategory = pv::social::raceCategoryFor(ftpW, massKg).value_or("");
  const ListedRace* race = races.open();
  if (races.picked || !race) return;
  const std::string category = categoryAtFirst(races, race->entered);
  if (std::exchange(races.category, category) == category) return;
  races.persona = -1;
  drawSimulated(hub);
}

void followJoinedRace(SocialHub& hub) {
  const RaceJoin* joined = hub.choice.joinedRace();
  if (!joined) return;
  const std::string why = whyRaceEnded(hub, *joined);
  if (why.empty()) {
    if (auto now = enteredRace(hub, joined->id)) hub.choice.renewRace(std::move(*now));
    return;
  }
  hub.choice.end(std::string(joined->id));
  hub.ui.tell(why, Ui::Told::OverSheetsToo);
}

void fetchRaces(SocialHub& hub) {
  SocialRaces& races = hub.state.races;
  const auto [ftpW, massKg] = riderNumbers(hub);
  constexpr double usualFtpW = 200;
  const std::string path = "/races?days=28&ftp=" + std::to_string(pv::toInt32(ftpW > 0 ? ftpW : usualFtpW)) +
                           "&kg=" + pv::formatNumber("%.1f", massKg);
  const std::uint32_t generation = hub.beginFetch(races.fetch);
  hub.postBehind([&hub, path, generation, token = hub.session()](SocialClient& client) {
    return [&hub, generation, signedIn = !token.empty(),
            result = client.requestJson("GET", path, {}, token)](Ui&) {
      SocialResult answer = result;
      if (answer.absent()) {  // a service without races
        answer.reply = Reply::taken;
        answer.body = {};
      }
      if (!SocialHub::takeAnswer(hub.state.races.fetch, generation, answer)) return;
      hub.state.races.clockBehindMs = answer.clockBehindMs;
      takeRaceList(hub, answer.body);
      hub.state.races.entriesKnown = signedIn && answer.body["races"].type() == pv::Json::Array;
      followJoinedRace(hub);
    };
  });
}

// --- the open race ---

void takeRace(SocialRaces& races, const pv::Json& answer) {
  races.entrants.clear();
  races.finishers.clear();
  const auto entrant = [](const pv::Json& rider, const std::string& category) {
    return RaceEntrant{pv::social::riderText(rider["name"], pv::social::longestName, "Rider"), category,
                       rider["you"].asBool().value_or(false)};
  };
  for (const pv::Json& rider : answer["entrants"].items()) {
    if (races.entrants.size() == mostRows) break;
    races.entrants.push_back(entrant(rider, pv::jsonStringOr(rider["category"], "")));
  }
  for (const pv::Json& group : answer["results"].items()) {
    for (const pv::Json& rider : group["riders"].items()) {
      if (races.finishers.size() == mostRows) return;
      RaceFinisher finisher;
      static_cast<RaceEntrant&>(finisher) = entrant(rider, pv::jsonStringOr(group["category"], ""));
      const auto number = [&](const char* name) {
        return pv::social::numberOrNumericString(rider[name]).value_or(0);
      };
      finisher.rank = pv::toInt32(number("rank"));
      finisher.result = {.timeS = number("timeS"), .place = pv::toInt32(number("place")), .field = {}};
      races.finishers.push_back(std::move(finisher));
    }
  }
}

void fetchRace(SocialHub& hub, const std::string& id) {
  hub.post([&hub, id, token = hub.session()](SocialClient& client) {
    return [&hub, id, result = client.requestJson("GET", idPath("/races/", id), {}, token)](Ui&) {
      SocialRaces& races = hub.state.races;
      if (result.ok() && races.openId == id) takeRace(races, result.body);
    };
  });
}

void refresh(SocialHub& hub, const std::string& id) {
  fetchRaces(hub);
  fetchRace(hub, id);
}

// Its page may stay open while others enter, and until they have finished.
void refreshAll(SocialHub& hub) {
  fetchRaces(hub);
  if (hub.state.races.open() && std::ranges::count(hub.ui.sheets, Sheet::RaceDetail) > 0)
    fetchRace(hub, hub.state.races.openId);
}

void beginWith(SocialHub& hub, const std::string& id) {
  SocialRaces& races = hub.state.races;
  races.openId = id;
  races.persona = -1;
  races.entrants.clear();
  races.finishers.clear();
  const ListedRace* race = races.open();
  races.category = categoryAtFirst(races, race ? race->entered : "");
  races.picked = false;
  drawSimulated(hub);
}

void openRace(SocialHub& hub, const std::string& id) {
  hub.state.message.clear();
  beginWith(hub, id);
  refresh(hub, id);  // the list too: it counts who is in each category
  hub.log("screen", pv::Json::object().set("race", id));
}

// --- entries ---

void enter(SocialHub& hub, const std::string& id, const std::string& category, SocialResultHandler then) {
  const auto [ftpW, massKg] = riderNumbers(hub);
  pv::Json body = pv::Json::object().set("category", category);
  if (ftpW > 0) body.set("ftpW", ftpW);
  body.set("kg", massKg);
  hub.send("Race: enter " + category, "POST", idPath("/races/", id, "/entry"), body, std::move(then));
}

std::string enteredText(const SocialResult& result) {
  return "You are in category " + pv::jsonStringOr(result.body["category"], "") + ".";
}

// On the race's page. Who has opened another one meanwhile would take it for that.
void say(SocialHub& hub, const std::string& id, const std::string& text) {
  if (hub.state.races.openId == id) hub.state.message = text;
}

// The service has said so: it holds also when the list doesn't come through now.
void noteEntry(SocialRaces& races, const std::string& id, const std::string& category) {
  const auto race = std::ranges::find(races.list, id, &ListedRace::id);
  if (race != races.list.end()) race->entered = category;
}

void enterOpenRace(SocialHub& hub, const ListedRace& race) {
  enter(hub, race.id, hub.state.races.category, [&hub, id = race.id](Ui&, const SocialResult& result) {
    if (!result.ok()) return;
    hub.choice.end(id);  // another category has another room and another field
    noteEntry(hub.state.races, id, pv::jsonStringOr(result.body["category"], ""));
    say(hub, id, enteredText(result));
    hub.log("race-entered", pv::Json::object().set("race", id));
    refresh(hub, id);
  });
}

void withdraw(SocialHub& hub, const ListedRace& race) {
  hub.send("Race: withdraw", "DELETE", idPath("/races/", race.id, "/entry"), {},
           [&hub, id = race.id](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             hub.choice.end(id);
             noteEntry(hub.state.races, id, "");
             say(hub, id, "Withdrawn.");
             refresh(hub, id);
           });
}

// --- races that riders schedule ---

void cancelById(SocialHub& hub, const std::string& id) {
  hub.send("Race: cancel", "DELETE", idPath("/races/", id), {}, [&hub, id](Ui&, const SocialResult& result) {
    if (!result.ok()) return;
    hub.choice.end(id);
    hub.state.message = "Race cancelled.";
    if (hub.state.races.openId == id) hub.state.races.openId.clear();
    fetchRaces(hub);
  });
}

void cancel(SocialHub& hub, const ListedRace& race) {
  cancelById(hub, race.id);
}

void scheduled(SocialHub& hub, const std::string& id, bool enteredAlready) {
  beginWith(hub, id);
  hub.state.message = "Race scheduled.";
  hub.log("race-scheduled", pv::Json::object().set("race", id));
  const std::string category = hub.state.races.riderCategory;
  if (category.empty() || enteredAlready) return refresh(hub, id);
  enter(hub, id, category, [&hub, id, category](Ui&, const SocialResult& entry) {
    if (entry.ok()) {
      noteEntry(hub.state.races, id, category);
      say(hub, id, "Race scheduled. " + enteredText(entry));
    }
    refresh(hub, id);
  });
}

void schedule(SocialHub& hub, const UiAction& action) {
  const std::string& group = action.text2;
  const double start = std::floor(action.value);
  pv::Json body =
      pv::Json::object().set("startsAt", start).set("key", pv::formatNumber("%.0f", start) + "|" + group);
  if (!group.empty()) body.set("group", group);
  hub.send("Race: schedule", "POST", "/races", body,
           [&hub, request = action.request](Ui& ui, const SocialResult& result) {
             if (!result.ok()) return;
             const std::string id = pv::jsonStringOr(result.body["id"], "");
             if (closesDialog(ui, request))
               return scheduled(hub, id, !pv::jsonStringOr(result.body["race"]["entered"], "").empty());
             // The rider has cancelled meanwhile. Asked for twice, a race is the one that was there before: it stays.
             if (!hub.state.races.find(id)) cancelById(hub, id);
           });
}

// Its start by this PC's clock: with a wrong one the rider would set off before or behind the others.
RaceJoin joinOf(const SocialRaces& races, const ListedRace& race, const pv::social::RaceCategory& category) {
  return {race.id, race.title, fieldOf(category), race.startsAt - races.clockBehindMs, category.field};
}

void join(SocialHub& hub, const ListedRace& race) {
  const pv::social::RaceCategory* category = findCategory(race, race.entered);
  if (!category || !hub.worlds.list.find(race.world)) return;
  hub.log("race-ride",
          pv::Json::object().set("race", race.id).set("category", category->id).set("bots", category->bots));
  hub.tapped("Race: join");
  hub.choice.join({.world = race.world,
                   .room = {.world = race.world,
                            .instance = category->instance,
                            .title = race.title + " · " + category->id,
                            .code = {}},
                   .race = joinOf(hub.state.races, race, *category)});
  hub.log("race-open",
          pv::Json::object().set("race", race.id).set("category", category->id).set("bots", category->bots));
  openWorldPage(hub.worlds, hub.ui, race.world);
}

// --- the hub's side ---

void chooseCategory(SocialHub& hub, const UiAction& action) {
  const std::int32_t place = action.index;
  const ListedRace* race = hub.state.races.open();
  if (!race || place < 0 || static_cast<std::size_t>(place) >= race->categories.size()) return;
  hub.state.races.category = race->categories[static_cast<std::size_t>(place)].id;
  hub.state.races.picked = true;
  hub.state.races.persona = -1;
  drawSimulated(hub);
}

void chooseSimulated(SocialHub& hub, const UiAction& action) {
  hub.state.races.persona = action.index;
  hub.tapped("Race: persona");
}

// It may have gone from the list since it was drawn.
template <void (*act)(SocialHub& hub, const ListedRace& race)>
void withRace(SocialHub& hub, const UiAction& action) {
  if (const ListedRace* race = hub.state.races.find(action.text2)) act(hub, *race);
}

// text2: the race, or for "schedule" the group; index: a category or a simulated rider.
std::vector<SocialClick> clicks() {
  return {
      {Action::Race, "open", [](SocialHub& hub, const UiAction& action) { openRace(hub, action.text2); }},
      {Action::Race, "category", chooseCategory},
      {Action::Race, "persona", chooseSimulated},
      {Action::Race, "schedule", schedule},
      {Action::Race, "enter", withRace<enterOpenRace>},
      {Action::Race, "withdraw", withRace<withdraw>},
      {Action::Race, "cancel", withRace<cancel>},
      {Action::Race, "join", withRace<join>},
  };
}

// Entries and results, and the races of closed groups.
void forget(SocialHub& hub) {
  SocialRaces& races = hub.state.races;
  races.list.clear();
  races.entrants.clear();
  races.finishers.clear();
  races.anyCategory = races.entriesKnown = false;
}

void step(SocialHub& hub) {
  if (!hub.state.sampleData) followNumbers(hub);
  for (ListedRace& race : hub.state.races.list)
    race.installed = race.installed || hub.worlds.list.find(race.world);
}

}  // namespace

void showRaces(SocialHub& hub, const pv::Json& answer) {
  takeRaceList(hub, answer);
}

void showRace(SocialHub& hub, const std::string& id, const pv::Json& answer) {
  beginWith(hub, id);
  takeRace(hub.state.races, answer);
}

std::string whyRaceEnded(const SocialHub& hub, const RaceJoin& joined) {
  const SocialRaces& races = hub.state.races;
  if (!races.entriesKnown || joined.startsAtMs <= platform::wallMs()) return "";
  const ListedRace* race = races.find(joined.id);
  if (!race) return joined.title + " was cancelled, or is not open to you any more.";
  if (race->entered == joined.field.category) return "";
  if (race->entered.empty()) return "You are not entered in " + joined.title + " any more.";
  return "You are in category " + race->entered + " of " + joined.title +
         " now. Join it again from its page.";
}

std::optional<RaceJoin> enteredRace(const SocialHub& hub, const std::string& id) {
  const ListedRace* race = hub.state.races.find(id);
  const auto* category = race ? findCategory(*race, race->entered) : nullptr;
  return category ? std::optional(joinOf(hub.state.races, *race, *category)) : std::nullopt;
}

void postRaceResult(SocialHub& hub, const std::string& raceId, const pv::social::RaceResult& result) {
  pv::Json body = pv::Json::object().set("timeS", result.timeS);
  if (result.place.value_or(0) > 0) body.set("place", *result.place);
  if (result.field.value_or(0) > 0) body.set("field", *result.field);
  keepResult(hub, "race", raceId, body);
  countWaitingResults(hub);
}

SocialArea raceArea() {
  return {.list = SocialList::Races, .fetch = refreshAll, .forget = forget, .step = step, .clicks = clicks()};
}

}  // namespace pvw
