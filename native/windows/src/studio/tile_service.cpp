#include "studio/tile_service.h"

#include "platform/clock.h"
#include "pv/rideimport/deflate.h"
#include "pv/rideimport/inflate.h"
#include "pv/rideimport/records.h"

namespace pvw::tiles {

namespace tile = pv::tile;

namespace {

constexpr double sameTime = 0.5;  // seconds: documents have whole ones

double timeOr0(const pv::Json& value) {
  return tile::parseIsoTime(pv::jsonStringOr(value, "")).value_or(0);
}

}  // namespace

std::string serverIdOf(const tile::TileDoc& doc) {
  return pv::jsonStringOr(doc.extra[serverId], "");
}

bool unsynced(const tile::TileDoc& doc) {
  const double synced = timeOr0(doc.extra[syncedAt]);
  return synced <= 0 || doc.updatedAt > synced + sameTime;
}

pv::Json withoutMember(const pv::Json& object, std::string_view key) {
  pv::Json copy = pv::Json::object();
  for (const auto& [name, value] : object.members())
    if (name != key) copy.set(name, value);
  return copy;
}

std::optional<std::vector<Listed>> list(SocialClient& client, const std::string& session) {
  const SocialResult answer = client.requestJson("GET", "/tiles", {}, session);
  if (!answer.ok()) return std::nullopt;
  std::vector<Listed> tiles;
  for (const pv::Json& item : answer.body["tiles"].items()) {
    Listed entry = {pv::jsonStringOr(item["id"], ""), timeOr0(item["docUpdatedAt"]),
                    pv::jsonStringOr(item["built"]["world"], ""), pv::jsonStringOr(item["built"]["version"], "")};
    if (!entry.id.empty() && item["heights"].asBool().value_or(false)) tiles.push_back(std::move(entry));
  }
  return tiles;
}

std::optional<Downloaded> download(SocialClient& client, const std::string& session, const std::string& id) {
  const SocialResult document = client.requestJson("GET", idPath("/tiles/", id), {}, session);
  if (!document.ok()) return std::nullopt;
  auto doc = tile::readTileDoc(document.body["doc"], static_cast<double>(platform::nowMs()) / 1000);
  if (!doc) return std::nullopt;
  const SocialResult packed = client.requestJson("GET", idPath("/tiles/", id, "/heights"), {}, session);
  if (!packed.ok()) return std::nullopt;
  auto heights = unpackHeights(packed.text);
  if (!heights) return std::nullopt;
  return Downloaded{std::move(*doc), std::move(*heights)};
}

Sent send(SocialClient& client, const std::string& session, const tile::TileDoc& doc, const tile::Heights& heights) {
  const std::string id = serverIdOf(doc);
  Sent sent;
  const pv::Json body = pv::Json::object().set("doc", tile::writeTileDoc(doc));
  sent.result = client.requestJson("PUT", idPath("/tiles/", id), body, session);
  if (!sent.result.ok()) return sent;
  const std::string packed = packHeights(heights);
  sent.kilobytes = packed.size() / 1024;
  sent.result = client.request("PUT", idPath("/tiles/", id, "/heights"), packed, "application/octet-stream", session);
  return sent;
}

std::string packHeights(const tile::Heights& heights) {
  const pv::Bytes packed = pv::rideimport::deflateFixed(tile::encodeHeights(heights));
  return {packed.begin(), packed.end()};
}

std::optional<tile::Heights> unpackHeights(std::string_view packed) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(packed.data());
  try {
    return tile::decodeHeights(pv::rideimport::inflateToMemory({bytes, packed.size()}, tile::heightsBytes));
  } catch (const pv::rideimport::Failure&) {
    return std::nullopt;
  }
}

}  // namespace pvw::tiles
