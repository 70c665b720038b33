#include "social/sample_social.h"

#include "platform/clock.h"
#include "social/apply_groups.h"
#include "social/races.h"

namespace pvw {
namespace {

// "@-1.5" stands for a day and a half ago, in milliseconds since 1970.
pv::Json withTimes(std::string text) {
  constexpr double dayMs = 86400000;
  const auto now = static_cast<double>(platform::nowMs() / 1000 * 1000);
  for (std::size_t at = text.find('@'); at != std::string::npos; at = text.find('@', at)) {
    std::size_t end = at + 1;
    while (end < text.size() &&
           (text[end] == '-' || text[end] == '.' || (text[end] >= '0' && text[end] <= '9')))
      ++end;
    text.replace(at, end - at, pv::Json(now + std::stod(text.substr(at + 1)) * dayMs).dump());
  }
  return pv::Json::parse(text);
}

constexpr const char* groups = R"({
  "me": {"id": "u-sample-1", "name": "Sample Rider"},
  "mine": [
    {"id": "g-sample-1", "slug": "thursday-chain-gang", "name": "Thursday chain gang",
     "about": "Thursday evenings, steady then fast.", "visibility": "private", "role": "owner"}],
  "discover": [
    {"id": "g-sample-f", "slug": "founders", "name": "Pelvantir Founders", "about": "The first riders.",
     "visibility": "public", "official": true, "members": 41},
    {"id": "g-sample-2", "slug": "six-gap-demo", "name": "Six Gap Century · community demo", "visibility": "public",
     "members": 12}]})";

constexpr const char* openGroup = R"({
  "group": {"id": "g-sample-1", "slug": "thursday-chain-gang", "name": "Thursday chain gang",
            "about": "Thursday evenings, steady then fast. Everyone waits at the top.", "visibility": "private",
            "role": "owner", "admin": true, "owner": true, "members": 4},
  "rides": [
    {"id": "r-1", "title": "Thursday evening ride", "world": "six-gap-choestoe", "instance": "g-sample0001",
     "startsAt": @2, "riding": 3},
    {"id": "r-2", "title": "Long Saturday", "world": "loveland-pass", "startsAt": @4}],
  "posts": [
    {"id": "p-sample-1", "text": "Route change this week: we ride Choestoe, then the Loveland climb on Saturday.",
     "author": "Sample Rider", "kind": "announcement", "at": @-1, "mine": true},
    {"id": "p-sample-2", "text": "Coffee stop after the second climb, everyone welcome.", "author": "Tavi",
     "kind": "announcement", "at": @-2},
    {"text": "Could we start ten minutes later?", "author": "Sam", "kind": "feedback", "at": @-0.5}],
  "members": [
    {"id": "u-sample-1", "name": "Sample Rider", "role": "owner"}, {"id": "u-sample-2", "name": "Tavi", "role": "admin"},
    {"id": "u-sample-3", "name": "Sam", "role": "member"}, {"id": "u-sample-4", "name": "Jo", "role": "member"}],
  "collection": [{"world": "six-gap-choestoe"}, {"world": "loveland-pass"}, {"world": "angliru"}],
  "creations": [
    {"id": "rt-1", "kind": "route", "ref": "gpx-0000000000000001", "title": "Sunday loop", "by": "Tavi",
     "summary": "42.6 km · ↑ 380 m"},
    {"id": "wk-1", "kind": "workout", "title": "4 × 4 min threshold", "by": "Sam"}]})";

constexpr const char* events = R"({"events": [
  {"id": "e-1", "title": "Morning spin", "world": "sample-pass", "startsAt": @0.005, "instance": "e1",
   "member": true},
  {"id": "e-2", "title": "Thursday evening ride", "world": "six-gap-choestoe", "startsAt": @2, "member": true,
   "mine": true, "group": {"id": "g-sample-1", "name": "Thursday chain gang"}},
  {"id": "e-3", "title": "Hill repeats", "world": "marl-valley-2", "startsAt": @3,
   "group": {"id": "g-sample-2", "name": "Six Gap Century · community demo"}},
  {"id": "e-4", "title": "Long Saturday", "world": "loveland-pass", "startsAt": @4, "member": true}]})";

constexpr const char* races = R"({"races": [
  {"id": "race-1", "title": "Evening race", "world": "marl-valley-1", "distanceM": 8900, "startsAt": @0.004,
   "entered": "B", "categories": [
    {"id": "A", "label": "4.0 W/kg and up", "seed": 11, "bots": 13, "entrants": 2},
    {"id": "B", "label": "3.2 to 4.0 W/kg", "seed": 12, "bots": 12, "entrants": 3},
    {"id": "C", "label": "2.5 to 3.2 W/kg", "seed": 13, "bots": 11, "entrants": 4},
    {"id": "D", "label": "under 2.5 W/kg", "seed": 14, "bots": 15}]},
  {"id": "race-2", "title": "Tavi’s race", "world": "marl-valley-1", "distanceM": 8900, "startsAt": @1.2,
   "onDemand": true, "host": "Tavi", "group": {"id": "g-sample-1", "name": "Thursday chain gang"}, "categories": [
    {"id": "A", "label": "4.0 W/kg and up", "seed": 21, "bots": 15}, {"id": "B", "label": "", "seed": 22, "bots": 15},
    {"id": "C", "label": "", "seed": 23, "bots": 15}, {"id": "D", "label": "", "seed": 24, "bots": 15}]},
  {"id": "race-3", "title": "Lunch race", "world": "marl-valley-1", "distanceM": 8900, "startsAt": @-0.05,
   "entered": "B", "result": {"timeS": 842, "place": 3, "field": 15}, "categories": [
    {"id": "B", "label": "3.2 to 4.0 W/kg", "seed": 32, "bots": 14, "entrants": 1}]}]})";

constexpr const char* openRace = R"({
  "entrants": [{"name": "Sample Rider", "category": "B", "you": true}, {"name": "Tavi", "category": "B"},
               {"name": "Jo", "category": "B"}, {"name": "Sam", "category": "C"}],
  "results": []})";

}  // namespace

void fillSampleSocial(SocialHub& hub, std::string_view captureTarget) {
  SocialState& state = hub.state;
  state.available = state.signedIn = state.sampleData = true;
  state.groupsFetch.loaded = state.eventsFetch.loaded = state.blocksFetch.loaded = true;

  const pv::Json group = withTimes(openGroup);
  applyGroups(hub, pv::Json::parse(groups), {{"g-sample-1", pv::social::nextRideLines(group)}});
  state.openGroupId = "g-sample-1";
  state.open = pv::social::readGroupView(group, state.myId);
  state.blockedRiders = {{"u-sample-8", "Robin"}, {"u-sample-9", "Pat"}};

  if (captureTarget == "groups-standing")
    state.standing = pv::social::readStanding(
        pv::Json::object().set("warnings", 1).set("warning", "Please keep announcements about the ride"));
  if (captureTarget == "community-manage")
    state.inviteLink = "https://groups.example/i/SAMPLE-not-a-real-invitation";
  if (captureTarget.ends_with("events") || captureTarget == "communities") {
    state.events = pv::social::readEvents(withTimes(events));
    state.scheduleGroups = {{"g-sample-1", "Thursday chain gang"}};
  }
  if (captureTarget.find("race") == std::string_view::npos) return;
  state.races.riderCategory = "B";
  state.races.riderWkg = 3.57;
  state.races.fetch.loaded = true;
  showRaces(hub, withTimes(races));
  showRace(hub, "race-1", pv::Json::parse(openRace));
}

}  // namespace pvw
