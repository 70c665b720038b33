#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

// The texts that room and rider exchange, version 1. Each is a JSON object whose "t" names it, beside the
// plain "ping" and "pong".
namespace pv::mp {

inline constexpr int protocolVersion = 1;
inline constexpr const char* byeText = R"({"t":"bye"})";

// The user's own rider, as the others see it.
struct LocalState {
  float distance = 0;  // metres along the route
  float speed = 0;     // m/s
  float power = 0;     // watts
  float cadence = 0;   // a minute
  float heading = 0;   // radians
};

struct RoomAddress {
  std::string baseUrl;  // "https://host/path"
  std::string world, worldVersion;
  std::string instance = "main";
};
std::string buildRoomUrl(const RoomAddress& room);

std::string helloText(std::string_view clientName, float routeM);
// number counts the rider's messages from 1, ack is the last number that came from the server.
std::string stateText(std::uint64_t number, std::int64_t ack, const LocalState& state, float lane);

// A whole number out of a message, 0 when it is not finite. None when value is no number.
std::optional<std::int64_t> readInt(const Json& value);
// The same as a rider's id, which has 32 bits.
std::optional<std::int32_t> readRiderId(const Json& value);

// Seconds between two state messages, as a welcome or a change of rate asks for them.
double stateInterval(const Json& message);

// What the room knows of another rider at one moment.
struct RiderSample {
  std::int32_t id = 0;
  float distance = 0, speed = 0, cadence = 0, lane = 0;
  double ageS = 0;  // when the server sent it
};
// None when the batch is damaged anywhere; rows that are too short are left out.
std::optional<std::vector<RiderSample>> readBatch(const Json& message);

}  // namespace pv::mp
