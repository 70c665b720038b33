/*
 * Writes the texts a client sends to a room and reads the values that come back. Outgoing numbers
 * are cut to a fixed or shortest form, and names are escaped or percent-encoded. Incoming numbers
 * are checked for type and mostly limited before they become samples, intervals or ids. An empty
 * optional means that the message had the wrong form.
 */
#include "pv/mp/protocol.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv::mp {
namespace {

// The shortest decimal that reads back as the same number.
std::string numberText(double value) {
  // Whole numbers skip the search below, which would write 1200 as 1.2e+03.
  if (value == std::trunc(value) && std::abs(value) < 1e15) return std::to_string(toInt64(value));
  std::string text;
  // Seventeen significant digits are enough for any finite double to read back exactly; 0.5
  // already stops at one.
  for (int digits = 1; digits <= 17; digits++) {
    text = formatString("%.*g", digits, value);
    if (parseNumber(text) == value) break;
  }
  return text;
}

std::string escaped(std::string_view text) {
  std::string out;
  for (const char c : text) {
    // The cast matters where char is signed: bytes of UTF-8 above 0x7f would be negative and count
    // as control characters.
    if (static_cast<unsigned char>(c) < 0x20) {
      out += formatString("\\u%04x", static_cast<unsigned>(c));
      continue;
    }
    if (c == '"' || c == '\\' || c == '/') out += '\\';
    out += c;
  }
  return out;
}

// Numbers of other riders go into the road and the picture: absurd ones must not poison either.
float figure(const Json& value) {
  constexpr double most = 1e7;
  return static_cast<float>(std::clamp(value.asNumber().value_or(0), -most, most));
}

}  // namespace

std::string buildRoomUrl(const RoomAddress& room) {
  constexpr std::string_view kept = "-._~!$'()*+,;:@/?";
  // Trailing slashes go, or the path appended below would begin with a double one.
  std::string url = room.baseUrl;
  while (url.ends_with('/')) url.pop_back();
  return url + "/mp/v1/ws?world=" + percentEncode(room.world, kept) +
         "&wv=" + percentEncode(room.worldVersion, kept) + "&instance=" + percentEncode(room.instance, kept) +
         "&pv=" + std::to_string(protocolVersion);
}

std::string helloText(std::string_view clientName, float routeM) {
  return R"({"t":"hello","v":)" + std::to_string(protocolVersion) + R"(,"client":")" + escaped(clientName) +
         R"(","routeM":)" + numberText(routeM) + "}";
}

std::string stateText(std::uint64_t number, std::int64_t ack, const LocalState& state, float lane) {
  return formatString(R"({"t":"s","q":%lld,"a":%lld,"d":%.1f,"v":%.2f,"p":%.0f,"c":%.0f,"h":%.2f,"x":%.1f})",
                      static_cast<long long>(number), static_cast<long long>(ack), state.distance,
                      state.speed, state.power, state.cadence, state.heading, lane);
}

std::optional<std::int64_t> readInt(const Json& value) {
  const std::optional<double> number = value.asNumber();
  if (!number) return {};
  // A number that is not finite reads as 0, while a value that is no number at all reads as
  // nothing.
  return std::isfinite(*number) ? toInt64(*number) : 0;
}

std::optional<std::int32_t> readRiderId(const Json& value) {
  const std::optional<std::int64_t> number = readInt(value);
  if (!number) return {};
  return static_cast<std::int32_t>(*number);
}

double stateInterval(const Json& message) {
  const std::optional<double> interval = message["intervalS"].asNumber(), rate = message["hz"].asNumber();
  // An interval wins over a rate. A rate of 4 gives 0.25 s; a rate of 0 is raised to 0.01, which
  // makes 100 s and is then limited to 60.
  const double asked = interval ? *interval : rate ? 1 / std::max(*rate, 0.01) : 0.2;
  // NaN is replaced first because clamp would let it through.
  return std::clamp(std::isnan(asked) ? 0.2 : asked, 0.1, 60.0);
}

std::optional<std::vector<RiderSample>> readBatch(const Json& message) {
  const Json rows = message["r"];
  if (rows.type() != Json::Array) return {};
  std::vector<RiderSample> samples;
  for (const Json& row : rows.items()) {
    // One row of the wrong type, or one element that is no number, rejects the whole batch; a row
    // that is merely short is skipped.
    if (row.type() != Json::Array) return {};
    for (const Json& element : row.items())
      if (!element.asNumber()) return {};
    if (row.size() < 8) continue;
    // The id can be dereferenced because every element was found to be a number above. Columns 3
    // and 6 are not read, and the age arrives in milliseconds: 250 becomes 0.25 s.
    samples.push_back({.id = *readRiderId(row.at(0)),
                       .distance = figure(row.at(1)),
                       .speed = figure(row.at(2)),
                       .cadence = figure(row.at(4)),
                       .lane = figure(row.at(5)),
                       .ageS = row.at(7).asNumber().value_or(0) / 1000});
  }
  return samples;
}

}  // namespace pv::mp
