#include "pv/world/next_world.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/world/world_list.h"

namespace pv {
namespace {

constexpr std::string_view digits = "0123456789";

const WorldEntry* findTitle(const WorldList& list, const std::string& beginning, std::string_view butNot) {
  const auto found = std::ranges::find_if(list.worlds, [&](const WorldEntry& world) {
    return world.id != butNot && world.title.starts_with(beginning);
  });
  return found == list.worlds.end() ? nullptr : &*found;
}

}  // namespace

const WorldEntry* findNumberedWorld(const WorldList& list, std::string_view worldId) {
  const WorldEntry* world = list.find(worldId);
  if (!world) return nullptr;
  const std::string& title = world->title;
  const std::size_t colon = title.find(": ");
  if (colon == std::string::npos || colon == 0) return nullptr;
  const std::size_t before = title.find_last_not_of(digits, colon - 1);
  if (before == std::string::npos || before == 0 || before + 1 == colon || title[before] != ' ')
    return nullptr;
  const std::string name = title.substr(0, before + 1);
  const std::int64_t number = toInt64(parseNumber(title.substr(before + 1, colon - before - 1)).value_or(0));
  if (number >= 1'000'000'000) return nullptr;
  const WorldEntry* next = findTitle(list, name + std::to_string(number + 1) + ": ", worldId);
  return !next && number >= 2 ? findTitle(list, name + "1: ", worldId) : next;
}

std::string nextNumberedName(const std::string& worldId) {
  const std::size_t before = worldId.find_last_not_of(digits);
  if (before == std::string::npos || before + 1 == worldId.size()) return "";
  const std::int64_t number = toInt64(parseNumber(worldId.substr(before + 1)).value_or(0));
  return worldId.substr(0, before + 1) + std::to_string(number < 1'000'000'000 ? number + 1 : number);
}

}  // namespace pv
