#pragma once
#include <cstdint>
#include <string>
#include <vector>

// What the rider has made and shares, and the world that is built for a road, as the screens read it.
namespace pvw {

struct LibraryRow {
  std::string title, detail;
};

// The world of one road at the builder. Empty texts are left out.
struct WorldBuild {
  enum class State : std::int32_t { signedOut, asking, built, running, notBuilt, offered };
  State state = State::asking;
  std::string text = {};
  std::string download = {};                  // of a built one: what riding it downloads
  std::string progress = {}, partsLine = {};  // of a running one
  std::string error = {};                     // of the last attempt
  std::string creditsNote = {};
  std::string action = {};  // the button that orders it; "": it cannot be ordered
};

struct CreationsView {
  bool signedIn = false;
  bool sample = false;  // made up for a picture

  std::string buildCreation, buildRoadName;  // the road that the rest is about: id and name
  WorldBuild generation;
  bool buildBusy = false;    // the road is being sent
  std::string buildMessage;  // what came of that

  std::string riderName;
  std::vector<LibraryRow> roads, training, groups;
  bool libraryLoaded = false;
};

}  // namespace pvw
