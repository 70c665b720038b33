#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

namespace pv {

class Files;

// One downloadable file of a world, as its manifest lists it.
struct PackageEntry {
  std::string name;        // "world.bin"
  std::string url;         // server path; changes whenever the content does
  std::string sha256;      // hexadecimal in either case; empty when the manifest has none
  std::string layer;       // of a package that adds to the world
  std::int64_t bytes = 0;  // for display only
};

// What a world consists of and what it needs.
struct WorldManifest {
  std::string id;
  std::string name;
  std::string version = "?";
  Json required;  // feature names, for unmetRequirements
  std::vector<PackageEntry> packages;
  std::vector<std::string> shared;  // server paths of files that it has in common with other worlds
};

// Members that are missing or of another kind leave their start values.
WorldManifest readManifest(const Json& document);

// Where a world's documents lie on the server: "/worlds/ID/FILE".
std::string worldPath(std::string_view id, std::string_view file);

// How a world is lit, with the word that the stage keeps about its origin.
struct WorldLook {
  Json document;  // null when the world has none
  std::string source = "bundled";
};

// The published look, fetched anew where possible; else the one that came with the program. fetchedSource is
// the word for a published one: "remote", or "published" when the next stage is loaded while riding.
WorldLook findLook(Files& files, const std::string& looksFolder, std::string_view id,
                   std::string_view fetchedSource);

}  // namespace pv
