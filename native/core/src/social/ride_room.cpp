#include "pv/social/ride_room.h"

#include <algorithm>

#include "pv/base/text.h"
#include "pv/world/world_id.h"

namespace pv::social {

namespace {

bool isLetterOrDigit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool leadsTo(const std::optional<RideTarget>& joined, std::string_view world) {
  return joined && *joined && joined->world == world;
}

}  // namespace

RoomChoice chooseRoomInstance(const std::optional<RideTarget>& joined, std::string_view world,
                              std::int32_t simRiders, const std::string& explicitInstance) {
  const bool followed = leadsTo(joined, world), ownRoad = isGpxWorldId(world);
  RoomChoice room = {ownRoad ? "" : "main", ownRoad && !followed, followed && explicitInstance.empty()};
  if (!explicitInstance.empty()) {
    room.instance = explicitInstance;
  } else if (followed) {
    room.instance = joined->instance;
  } else if (simRiders > 0 && !ownRoad) {
    room.instance = "sim-" + std::to_string(std::min(simRiders, 40));
  }
  return room;
}

std::string roomStateLabel(std::string_view state, bool quiet) {
  return quiet && state == "not-invited" ? "off" : std::string(state);
}

bool isFullRideCode(std::string_view typed) {
  // The first byte of any other character counts too, so that a foreign letter makes a code too long.
  const auto counts = [](char c) { return isLetterOrDigit(c) || static_cast<unsigned char>(c) >= 0xC0; };
  return std::count_if(typed.begin(), typed.end(), counts) == 8;
}

std::string normalizeRideCode(std::string_view typed) {
  std::string code = toUpper(typed);
  std::erase_if(code, [](char c) { return !isLetterOrDigit(c); });
  return code;
}

std::string formatRideCode(std::string_view code) {
  const std::string text(code);
  return text.size() == 8 ? text.substr(0, 4) + "-" + text.substr(4) : text;
}

RideTarget rideTargetFromGroupRide(const Json& answer, bool joinable) {
  const std::string instance = jsonStringOr(answer["instance"], "");
  if (instance.empty() || !joinable) return {};
  return {jsonStringOr(answer["world"], ""), instance, jsonStringOr(answer["title"], "Group ride"), ""};
}

RideTarget rideTargetFromPrivateRide(const Json& answer, const std::string& world) {
  const std::string instance = jsonStringOr(answer["instance"], "");
  if (instance.empty()) return {};
  return {world, instance, "Private ride", jsonStringOr(answer["code"], "")};
}

RideTarget rideTargetFromResolvedCode(const Json& answer, const std::string& code) {
  const std::string instance = jsonStringOr(answer["instance"], "");
  if (instance.empty()) return {};
  return {jsonStringOr(answer["world"], ""), instance, jsonStringOr(answer["by"], "A rider") + "’s ride",
          code.empty() ? "?" : code};
}

std::string rideModeLabel(const std::optional<RideTarget>& joined, std::string_view world, bool openRide) {
  if (leadsTo(joined, world) || (joined && joined->world == world && !joined->title.empty()))
    return joined->code.empty() ? joined->title : "With friends · " + joined->code;
  return openRide && !isGpxWorldId(world) ? "Open ride · others may join" : "On my own";
}

std::string ridingNowLabel(std::int32_t count) {
  return count > 0 ? std::to_string(count) + " riding now" : "";
}

std::string joinWithDots(const std::string& first, const std::string& second, std::int32_t count) {
  std::string text;
  for (const std::string& part : {first, second, ridingNowLabel(count)}) {
    if (part.empty()) continue;
    if (!text.empty()) text += " · ";
    text += part;
  }
  return text;
}

Json findRouteCreation(const Json& creations, std::string_view ref) {
  for (const Json& creation : creations.items()) {
    if (jsonStringOr(creation["ref"], "") == ref && !jsonStringOr(creation["id"], "").empty() &&
        jsonStringOr(creation["kind"], "route") == "route") {
      return creation;
    }
  }
  return {};
}

}  // namespace pv::social
