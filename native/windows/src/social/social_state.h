#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/social/groups.h"
#include "pv/social/race.h"
#include "pv/social/tour.h"

// What the social screens show about the communities. Main thread only.
namespace pvw {

using pv::social::SocialChoice;
using pv::social::SocialEvent;
using pv::social::SocialTour;

// How far the request for one list is. A failed one keeps the list of the answer before.
struct SocialFetch {
  bool loading = false;
  bool loaded = false;  // there was an answer, good or bad
  std::string error;
  std::uint32_t generation = 0;  // only the answer to the newest request counts
};

// Each of these three belongs to its own file in this folder, with its screens.
struct SocialRaces {
  SocialFetch fetch;
  std::vector<pv::social::Race> list;
};
struct SocialTours {
  SocialFetch fetch;
  std::vector<SocialTour> list;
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
  std::string message;          // what came of it, for the rider
  std::int32_t changeCount = 0;  // grows with every changeTag
  std::string changeTag;         // "posted", "scheduled", … see SocialUi::followNotices
  void changed(std::string tag) {
    changeTag = std::move(tag);
    ++changeCount;
  }

  SocialFetch eventsFetch;
  std::vector<SocialEvent> events;
  std::vector<SocialChoice> scheduleGroups;  // where the rider may schedule rides

  pv::social::Standing standing;
  SocialFetch blocksFetch;
  std::vector<SocialChoice> blockedRiders;
  std::string guidelinesUrl, supportUrl;
  bool guidelinesAcknowledged = true;
  bool moderationOk = false;  // the last report, block or unblock was accepted

  SocialRaces races;
  SocialTours tours;
  SocialCreations creations;

  std::vector<SocialChoice> worldChoices;  // to ride together on
  std::int32_t defaultWorldPicture = -1;
  std::string studioUrl;
};

}  // namespace pvw
