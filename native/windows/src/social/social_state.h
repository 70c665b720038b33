#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "pv/races/persona.h"
#include "pv/social/groups.h"
#include "pv/social/race.h"
#include "pv/social/shared_item.h"
#include "pv/social/tour.h"
#include "pv/tours/stage_plan.h"
#include "pv/tours/standings.h"
#include "social/creations_view.h"
#include "social/who_edits.h"
#include "toolbox/due.h"

// What the social screens show about the communities. Main thread only.
namespace pvw {

using pv::social::SocialChoice;
using pv::social::SocialEvent;
using pv::social::SocialTour;

// How far the request for one list is. A failed one keeps the list of the answer before.
struct SocialFetch {
  bool loading = false;
  bool loaded = false;  // there was an answer, good or bad
  bool lost = false;    // there was none to the last request, or the service had failed
  bool closed = false;  // the service knows no such thing, or not for this rider
  std::string error;
  std::uint32_t generation = 0;  // only the answer to the newest request counts
};

// Each of these three belongs to its own file in this folder, with its screens.
struct ListedRace : pv::social::Race {
  bool installed = false;  // its world is in the catalogue
};
struct RaceEntrant {
  std::string name, category;
  bool you = false;
};
struct RaceFinisher : RaceEntrant {
  std::int32_t rank = 0;
  pv::social::RaceResult result;
};
struct SocialRaces {
  SocialFetch fetch;
  std::vector<ListedRace> list;
  bool entriesKnown = false;  // the list is whole, and the rider's own
  bool anyCategory = false;   // the service lets this rider enter all of them
  double clockBehindMs = 0;   // this PC's, behind that of the service, which tells when races start
  std::string riderCategory;  // by the rider's FTP and weight; "" when they are unknown
  double riderWkg = 0;

  std::string openId;    // whose dialog is open
  std::string category;  // chosen in it
  bool picked = false;   // by the rider; else it follows the rider's own
  std::vector<RaceEntrant> entrants;
  std::vector<RaceFinisher> finishers;
  std::vector<pv::races::Persona> simulated;  // of the chosen category
  std::int32_t persona = -1;                  // the one on show

  const ListedRace* find(const std::string& id) const;  // null while it isn't listed
  const ListedRace* open() const { return find(openId); }
};
// The road of a stage as its panel draws it. Distances in metres from the start.
struct StageProfileView {
  std::string world;  // "": not there yet
  bool timeTrial = false;
  double distanceM = 0, gainM = 0;
  std::vector<float> elevations = {};  // metres, evenly spaced
  pv::tours::StagePlan plan;
  std::vector<pv::tours::Climb> climbs = {};  // the categorised ones, in riding order
};
struct SocialTours {
  SocialFetch fetch;
  std::vector<SocialTour> list;
  std::vector<pv::social::TourRoad> roads;  // of riders

  SocialFetch openFetch;
  std::string openId;         // of the tour on show, "" for none
  pv::social::TourView open;  // until its answer is there: as the list knows it
  bool resultsKnown = false;
  bool resultWaits = false;                       // of its last stage: the service doesn't have it yet
  pv::tours::TourStandings standings;             // of the rider's own race
  std::map<std::string, std::string> riderNames;  // of the field, by id
  std::string category = "C";
  int board = 0;            // of races::jerseyKinds
  bool showRiders = false;  // the community instead of the own race
  int shownStage = -1;
  StageProfileView profile;  // of that stage

  pv::social::NewTour made;  // in the dialog, where its title and text are typed

  // Results that the service doesn't have yet: {"tour", "rider", "result"} each.
  pv::Json unsent;  // null: not read yet
  Due resultsDue{ridesPause};
};
// Something that the rider made, as the Studio lists it.
struct CreationRow {
  std::string title = {}, kind = {}, audience = {};  // "Hill Loop", "World", "private"
  std::string groupId = {}, worldId = {};            // where it leads; "": nowhere
  bool isWorld = false;                              // that the rider may edit
  std::string roadId = {};                           // of the road that a world was built for
};
struct SocialCreations {
  SocialFetch fetch;
  std::vector<CreationRow> rows;
};

// What the rider is about to share with groups.
struct ShareDraft {
  std::string kind = {}, id = {}, title = {};  // "route", "workout" or "program", and its id on this PC
  struct Group {
    std::string id, name;
    bool shared = false;  // it is shared with them now
  };
  std::vector<Group> groups = {};
  bool loaded = false, busy = false;
  std::string message = {};
};

// What another rider shares, opened from the page of a group.
struct OpenedShare {
  std::string id = {}, groupId = {};
  pv::social::SharedItem item = {};  // its kind and title are there at once
  bool loaded = false, busy = false;
  bool mayRemove = false;  // from the group
  bool kept = false;       // it is on this PC
  std::string message = {};
};

// What the screens about creations read, and which answers they wait for.
struct SocialLibrary : CreationsView {
  SocialFetch buildFetch, shownFetch, listFetch;
};

// A world for a long road of the rider's, built in parts.
struct BuiltRoad {
  std::string id, title;
  double distanceM = 0, ascentM = 0;  // 0: not known
  std::vector<std::string> parts;     // worlds, in riding order
};
// What is known about worlds that the service has built. Times in seconds.
struct BuiltWorlds {
  std::vector<BuiltRoad> roads;
  Due listDue{builtWorldsPause};

  bool roadPending = false;  // the open road's build isn't at its end, or nobody has answered
  double roadAskedAt = 0;
};

struct SocialState {
  bool available = false;  // the hub runs
  bool signedIn = false;
  std::string myId;         // in the communities; "" when signed out
  bool sampleData = false;  // made up for a picture

  SocialFetch groupsFetch;
  std::vector<pv::social::GroupSummary> myGroups, discoverGroups;
  bool showFoundersCard = false;
  std::string foundersGroupId;

  SocialFetch groupFetch;
  std::string openGroupId;     // the id or slug that was asked for last
  pv::social::GroupView open;  // its page, empty until the answer is there
  std::string inviteLink;      // the last one made for it

  // --- one request at a time changes something ---
  bool busy = false;
  std::string message;  // what came of it, for the dialog on show

  SocialFetch eventsFetch;
  std::vector<SocialEvent> events;
  std::vector<SocialChoice> scheduleGroups;  // where the rider may schedule rides

  pv::social::Standing standing;
  SocialFetch blocksFetch;
  std::vector<SocialChoice> blockedRiders;
  std::string guidelinesUrl, supportUrl;
  bool guidelinesAcknowledged = true;

  SocialRaces races;
  SocialTours tours;
  SocialCreations creations;
  ShareDraft share;
  OpenedShare opened;
  SocialLibrary library;

  std::vector<SocialChoice> worldChoices;  // to ride together on
  std::string studioUrl;
  BuiltWorlds built;
  WhoEdits whoEdits;
};
double serviceClock(const SocialState& state);  // now, milliseconds since 1970: rides and races start by it

}  // namespace pvw
