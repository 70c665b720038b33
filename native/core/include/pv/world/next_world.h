#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace pv {

struct WorldList;

// What the journeys say about the world that is ridden after another one.
struct NextWorld {
  bool inCollection = false;
  bool hasNext = false;
  std::string collectionId, nextId;
  double gapM = 0;                // of road between the end of the one and the start of the other
  std::string source = "titles";  // where the answer comes from
  std::string reason;             // why this one
};

// The world after a stage of a series without a journey, by their titles: "Alps 3: …" comes after "Alps 2: …",
// and the first one after the last. -1 when there is none.
std::int32_t findNumberedWorld(const WorldList& list, std::string_view worldId);

// "tour-10" after "tour-9": what a stage's own name suggests. "" for a name that is no number behind a text.
std::string nextNumberedName(const std::string& worldId);

}  // namespace pv
