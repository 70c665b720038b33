#pragma once
#include <string>
#include <vector>

#include "pv/social/world_build.h"

// What the rider has made and shares, and the world that is built for a road, as the screens read it.
namespace pvw {

struct LibraryRow {
  std::string title, detail;
};

struct CreationsView {
  bool signedIn = false;
  bool sample = false;  // made up for a picture

  std::string buildCreation, buildRoadName;  // the road that the rest is about: id and name
  pv::social::WorldBuild generation;
  bool buildBusy = false;    // the road is being sent
  std::string buildMessage;  // what came of that

  std::string shownRoad;              // whose page is open
  pv::social::WorldBuild shownBuild;  // of that one

  std::string riderName;
  std::vector<LibraryRow> roads, training, groups;
  std::string groupsUnknown;  // why; "": those are all
  bool libraryLoaded = false;
};

}  // namespace pvw
