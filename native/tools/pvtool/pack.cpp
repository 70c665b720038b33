/*
 * Lists the sections of a package with their types, counts and names, then sums up the road in it:
 * length, origin, turns, passes, lap lines and notes. What openRoad or a later read throws ends up
 * as a message on stderr and exit code 1.
 */
#include "pv/world/pack.h"

#include <cstdio>
#include <exception>

#include "pv/route/laps.h"
#include "road.h"
#include "shared/command.h"

namespace {

void printLaps(const pv::Pack& pack) {
  // A package without a lap plan just gets no line here.
  const auto plan = pv::parseLapPlan(pack.json("venue/meta").get("route").get("laps"));
  if (!plan) return;
  std::printf("laps      %zu lines at", plan->lines.size());
  for (const double line : plan->lines) std::printf(" %.0f", line);
  std::printf(" m\n");
}

void printRoad(const Road& road) {
  const pv::RouteLine& line = road.road.line;
  std::printf("road      %.0f m, \"%s\", origin %.0f %.0f\n", line.length(), line.kind.c_str(),
              road.road.origin.x, road.road.origin.z);
  if (road.road.traversals) {
    std::printf("turns     %zu", line.breaks.size());
    for (const float turn : line.breaks) std::printf("  %.0f", turn);
    std::printf("\npasses    %zu over %zu segments\n", road.road.traversals->traversals.size(),
                road.road.traversals->segments.size());
  }
  printLaps(*road.pack);
  for (const std::string& note : road.road.notes) std::printf("note      %s\n", note.c_str());
}

}  // namespace

int packCommand(tools::Arguments& arguments) {
  try {
    const Road road = openRoad(arguments.next().value_or(""));
    // openRoad also takes a plain document, which leaves the pack empty. This has to come before
    // the loop below and printRoad, which both dereference it.
    if (!road.pack) {
      std::fprintf(stderr, "this is a document, not a package\n");
      return 1;
    }
    for (const auto& [name, section] : road.pack->sections) {
      std::printf("%-4s %10lld  %s\n", section.type.c_str(), static_cast<long long>(section.count),
                  name.c_str());
    }
    // Megabytes are decimal: 2,500,000 bytes print as 2.5 MB.
    std::printf("\nsections  %zu in %.1f MB\n", road.pack->sections.size(),
                static_cast<double>(road.pack->byteSize) / 1e6);
    printRoad(road);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
