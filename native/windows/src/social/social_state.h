#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "pv/social/groups.h"
#include "pv/social/race.h"
#include "pv/social/shared_item.h"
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
struct SocialCreations {
  SocialFetch fetch;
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
  ShareDraft share;
  OpenedShare opened;

  std::vector<SocialChoice> worldChoices;  // to ride together on
  std::int32_t defaultWorldPicture = -1;
  std::string studioUrl;
};

}  // namespace pvw
