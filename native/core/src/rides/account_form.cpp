/*
 * Converts a ride between the row kept locally and the document kept by the account, and hashes
 * such documents. rideFromAccount turns the account's source, source_id and copy_of into the row's
 * underscore markers, and rideUploadDocument turns them back through rideSourceKind. Details that
 * have no field of their own in the account travel in the summary under x. The hash is taken over
 * canonicalJson, so the order in which members were set does not change it.
 */
#include "pv/rides/account_form.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "pv/base/random.h"
#include "pv/base/text.h"
#include "pv/rides/store.h"

namespace pv {
namespace {

bool isDeleted(const Json& item) {
  return item["deleted"].asBool().value_or(false);
}

// An invalid id is treated like a missing one, so callers have a single case to handle.
std::optional<std::string> rideId(const Json& value) {
  const std::optional<std::string> id = value.asString();
  return id && isValidRideId(*id) ? id : std::nullopt;
}

// JSON has no form for NaN or infinity, so such numbers count as absent.
std::optional<double> finite(const Json& value) {
  const std::optional<double> number = value.asNumber();
  return number && std::isfinite(*number) ? number : std::nullopt;
}

// What the account writes about a ride for itself, and what has another name in a row.
constexpr std::array<std::string_view, 12> accountOnly = {"summary", "source",  "source_id",  "copy_of",
                                                          "device",  "deleted", "seq",        "deleted_at",
                                                          "digest",  "user_id", "created_at", "owner"};

// Leaves the key out when the value is not a string, rather than writing a null.
void setText(Json& to, const char* key, const Json& value) {
  if (value.type() == Json::String) to.set(key, value);
}

// Used in both directions: on the way in, x is unpacked into the row; on the way out, it is built
// afresh from the row's markers.
Json withoutExtras(const Json& summary) {
  Json plain = Json::object();
  for (const auto& [key, value] : summary.members()) {
    if (key != "x") plain.set(key, value);
  }
  return plain;
}

}  // namespace

// The markers are tested before source, and _icu wins over _imp. A ride with neither marker and no
// manual source counts as own.
RideSource rideSourceKind(const Json& ride) {
  if (ride["_icu"]) return RideSource::trainingLog;
  if (ride["_imp"]) return RideSource::import;
  return ride["source"].asString() == "manual" ? RideSource::manual : RideSource::own;
}

std::optional<std::string> idText(const Json& value) {
  if (value.type() == Json::String) return value.asString();
  const std::optional<double> number = finite(value);
  if (!number) return std::nullopt;
  // Whole numbers below 1e15 are exact in a double and fit the cast, so 12345.0 becomes "12345".
  // Others, such as 1.5, keep their JSON text.
  if (*number != std::trunc(*number) || std::abs(*number) >= 1e15) return value.dump();
  return std::to_string(static_cast<std::int64_t>(*number));
}

std::optional<Json> rideFromAccount(const Json& item) {
  const std::optional<std::string> id = rideId(item["id"]);
  if (!id || isDeleted(item)) return std::nullopt;
  Json row = Json::object();
  for (const auto& [key, value] : item.members()) {
    // Unknown members are carried over as they are, apart from empty values and the names in
    // accountOnly.
    if (value && std::ranges::find(accountOnly, key) == accountOnly.end()) row.set(key, value);
  }
  const Json extras = item["summary"]["x"];
  row.set("summary", withoutExtras(item["summary"]));

  const std::string source = jsonStringOr(item["source"], "");
  if (source == "intervals") {
    // Without a usable source_id the ride's own id serves: "icu-987" gives "987", and an id
    // without that prefix is taken whole.
    row.set("_icu", idText(item["source_id"]).value_or(id->starts_with("icu-") ? id->substr(4) : *id));
    setText(row, "_icuType", extras["icuType"]);
  } else if (source == "import") {
    // The fallback text keeps the marker present, so rideSourceKind can still tell that the ride
    // was imported.
    row.set("_imp", idText(item["source_id"]).value_or("file"));
    setText(row, "_impFile", extras["impFile"]);
  } else if (source == "manual") {
    row.set("source", source);
  }
  if (const auto original = rideId(item["copy_of"])) row.set("_pelvantir", *original);
  return row;
}

// Answers nothing unless the id is valid and start, duration and distance are finite numbers. The
// document is built from named keys, so other fields of the row are not sent.
std::optional<Json> rideUploadDocument(const Json& row, RideStream stream) {
  const std::optional<std::string> id = rideId(row["id"]);
  if (!id || !finite(row["started_at"]) || !finite(row["duration_s"]) || !finite(row["distance_m"]))
    return std::nullopt;
  Json out = Json::object();
  out.set("id", *id);
  for (const char* key : {"route_key", "world_id", "name"}) setText(out, key, row[key]);
  for (const char* key : {"started_at", "duration_s", "distance_m", "ascent_m", "avg_power_w", "max_power_w",
                          "avg_hr_bpm", "max_hr_bpm", "avg_cadence_rpm", "avg_speed_mps", "progress"}) {
    if (const auto number = finite(row[key])) out.set(key, *number);
  }
  if (row["sources"].type() == Json::Object) out.set("sources", row["sources"]);

  const RideSource kind = rideSourceKind(row);
  switch (kind) {
    case RideSource::own:
      out.set("source", "pelvantir");
      break;
    case RideSource::manual:
      out.set("source", "manual");
      break;
    case RideSource::trainingLog:
      out.set("source", "intervals").set("source_id", idText(row["_icu"]).value_or(""));
      break;
    case RideSource::import:
      out.set("source", "import").set("source_id", idText(row["_imp"]).value_or(""));
      break;
  }
  if (const auto original = rideId(row["_pelvantir"])) out.set("copy_of", *original);

  Json summary = withoutExtras(row["summary"]), extras = Json::object();
  setText(extras, "icuType", row["_icuType"]);
  setText(extras, "impFile", row["_impFile"]);
  // x is added only when it holds something, since an empty one would change the canonical text
  // and with it the hash.
  if (!extras.members().empty()) summary.set("x", extras);
  out.set("summary", summary);
  if (stream == RideStream::canBeSent) out.set("has_stream", true);
  return out;
}

// Sorts object members by key at each depth and leaves arrays in their order: {"b":1,"a":[3,2]}
// becomes {"a":[3,2],"b":1}.
std::string canonicalJson(const Json& value) {
  std::string out;
  const auto comma = [&out] {
    // A length above 1 means that something already follows the opening bracket.
    if (out.size() > 1) out += ',';
  };
  if (value.type() == Json::Array) {
    out = "[";
    for (const Json& item : value.items()) {
      comma();
      out += canonicalJson(item);
    }
    return out + "]";
  }
  if (value.type() != Json::Object) return value.dump();
  // The sort works on a copy, so the value passed in keeps its own order.
  auto members = value.members();
  std::ranges::sort(members, {}, &std::pair<std::string, Json>::first);
  out = "{";
  for (const auto& [key, member] : members) {
    comma();
    appendJsonString(out, key);
    out += ':';
    out += canonicalJson(member);
  }
  return out + "}";
}

std::string rideDocumentHash(const Json& document) {
  // Hexadecimal without leading zeros, so the text can be shorter than 16 digits. The cast matches
  // the type that %llx expects.
  return formatString("%llx", static_cast<unsigned long long>(fnv1a64(canonicalJson(document))));
}

}  // namespace pv
