#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/tiles/tile_doc.h"
#include "toolbox/social_client.h"

// A rider's tiles on the communities service, which also builds worlds from them. Requests block: for workers.
namespace pvw::tiles {

// What a tile's document remembers about the service, among its extra members. Answers that come in write
// them, also while the tile is open.
inline constexpr const char* serverId = "serverId";      // "tl-" and 16 digits
inline constexpr const char* syncedAt = "syncedAt";      // updatedAt of what was last sent or received
inline constexpr const char* sentAt = "sentAt";          // updatedAt of what was sent without an answer
inline constexpr const char* building = "building";      // the id of the build that runs
inline constexpr const char* buildStats = "buildStats";  // of the road that was sent with it
inline constexpr const char* rider = "rider";            // on this PC alone: the account of whose land it is
inline constexpr const char* ownMembers[] = {serverId, syncedAt, sentAt, building, buildStats, rider};

std::string serverIdOf(const pv::tile::TileDoc& doc);  // "" when it was never sent
bool unsynced(const pv::tile::TileDoc& doc);
pv::Json withoutMember(const pv::Json& object, std::string_view key);  // a new object

// A tile as the service lists it.
struct Listed {
  std::string id;
  double updatedAt = 0;        // seconds since 1970
  std::string world, version;  // built from it; "" when there is none
};
// Whether the account's copy is neither this one nor one that was sent or received here.
bool changedElsewhere(const pv::tile::TileDoc& doc, const Listed& listed);
// None without an answer.
std::optional<std::vector<Listed>> list(SocialClient& client, const std::string& session);

// The tile with its heights; none when either cannot be had or is damaged.
struct Downloaded {
  pv::tile::TileDoc doc;
  pv::tile::Heights heights;
};
std::optional<Downloaded> download(SocialClient& client, const std::string& session, const std::string& id);

// The document, then the heights. What failed first, or the last answer.
struct Sent {
  SocialResult result;
  std::optional<Listed> elsewhere;  // the account's copy, which was changed on another PC: nothing was sent
  std::optional<double> replaced;   // updatedAt of the copy that this one takes the place of, 0 for the first
  std::size_t kilobytes = 0;        // of the heights on their way
};
Sent send(SocialClient& client, const std::string& session, const pv::tile::TileDoc& doc,
          const pv::tile::Heights& heights);

// Raw deflate data of the heights file.
std::string packHeights(const pv::tile::Heights& heights);
std::optional<pv::tile::Heights> unpackHeights(std::string_view packed);

}  // namespace pvw::tiles
