/*
 * Reads the command line and makes either a single world or the ones that ship. The options struct
 * is handed only to makeWorld and the pictures folder only to makeShippedWorlds, so neither has an
 * effect in the other mode. The program ends with 0 when done, 64 for a wrong command line and 1
 * after an exception, whose text goes to stderr.
 */
#include <cstdio>
#include <exception>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "shared/command.h"
#include "worldgen/preset.h"
#include "worldgen/test_entries.h"
#include "worldgen/world.h"

namespace {
constexpr const char* usage =
    "usage: worldgen --content DIR --looks DIR        the worlds that ship, with their catalogue\n"
    "  --pictures DIR   what the program drew of them (assets/worlds)\n"
    "  --test-entries   and worlds that do not ship; made worlds that are there stay\n"
    "       worldgen --world PRESET --out DIR [...]   one world; the folder's name is its id\n"
    "  --seed N         another road by the same rules\n"
    "  --short          1.2 km of road with 1 km of land around it\n"
    "  --low            also the package for weaker machines\n"
    "  --out-and-back   ridden to its end and back on the same road\n"
    "  --laps N         the loop ridden N times, with a finish arch\n"
    "  --art            a look that paints the ground from the land's own map\n"
    "  --stream, --cobbles, --animals, --venue, --painted   with this, also where the preset has none\n";
}

int main(int count, char** words) {
  tools::Arguments arguments(std::vector<std::string>(words + 1, words + count));
  const auto content = arguments.option("--content"), looks = arguments.option("--looks");
  const auto world = arguments.option("--world"), out = arguments.option("--out");
  const std::string pictures = arguments.option("--pictures").value_or("");
  worldgen::Options options;
  options.seed = static_cast<unsigned>(arguments.number("--seed", 0));
  options.shortRoad = arguments.flag("--short");
  options.low = arguments.flag("--low");
  options.outAndBack = arguments.flag("--out-and-back");
  options.laps = static_cast<int>(arguments.number("--laps", 0));
  options.art = arguments.flag("--art");
  // Each name in worldgen::features is a flag by itself; the usage text has to be kept in step by
  // hand.
  for (const std::string_view name : worldgen::features) {
    if (arguments.flag("--" + std::string(name))) options.features.emplace_back(name);
  }
  const bool testEntries = arguments.flag("--test-entries");
  // One pair must be complete, content with looks or world with out; both or neither is refused,
  // as are words left over.
  if (!arguments.rest().empty() || !(content && looks) == !(world && out)) {
    std::fputs(usage, stderr);
    return 64;
  }
  try {
    if (world) {
      worldgen::makeWorld(*world, *out, options);
    } else {
      // A catalogue that is there spares making the shipped worlds, but only with --test-entries;
      // without that flag they are made each time.
      if (!testEntries || !pv::isFile(pv::joinPath(*content, "worlds/catalog.json")))
        worldgen::makeShippedWorlds(*content, *looks, pictures);
      if (testEntries)
        worldgen::addTestEntries(*content, *looks, pv::joinPath(pv::parentFolder(words[0]), "looks"));
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "worldgen: %s\n", error.what());
    return 1;
  }
  return 0;
}
