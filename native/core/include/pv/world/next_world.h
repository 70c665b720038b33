#pragma once
#include <string>
#include <string_view>

namespace pv {

struct WorldEntry;
struct WorldList;

// The world after a stage of a series without a journey, by their titles: "Alps 3: …" comes after "Alps 2: …",
// and the first one after the last. Null when there is none.
const WorldEntry* findNumberedWorld(const WorldList& list, std::string_view worldId);

// "tour-10" after "tour-9": what a stage's own name suggests. "" for a name that is no number behind a text.
std::string nextNumberedName(const std::string& worldId);

}  // namespace pv
