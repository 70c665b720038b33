/*
 * Turns the renderer's counters for each pass into totals and into the JSON of a report. Lookups
 * go through statsOf, which gives an empty PassStats for a pass that has no entry, so callers need
 * not ask first whether it ran. frameStatistics puts the totals, the draws under the reports'
 * names and the triangles under the renderer's names into one object.
 */
#include "picture/frame_statistics.h"

#include <string>

namespace pvw {
namespace {

// The reports' names of the passes and the renderer's own.
struct Row {
  std::string_view name, pass;
};
// A row here appears in the report even when its pass did not run, with 0 draws. The draws of
// "photoscans", for example, are reported as "models".
constexpr Row rows[] = {
    {"sky", "sky"},
    {"terrain", "terrain"},
    {"roadAndShoulder", "road"},
    {"cards", "cards"},
    {"models", "photoscans"},
    {"rider", "rider"},
    {"drapes", "drapes"},
    {"water", "water"},
    {"shadowCards", "shadowCards"},
    {"shadowModels", "shadowModels"},
    {"riderShadow", "riderShadow"},
    {"otherShadows", "otherShadows"},
    {"cloth", "cloth"},
};

PassStats statsOf(const DrawStats& stats, std::string_view pass) {
  const auto found = stats.find(pass);
  return found == stats.end() ? PassStats{} : found->second;
}

}  // namespace

int drawsOf(const DrawStats& stats, std::string_view pass) {
  return statsOf(stats, pass).draws;
}

PassStats totalOf(const DrawStats& stats) {
  PassStats total;
  for (const auto& [name, pass] : stats) {
    if (name == "neighbour") continue;  // counted with its passes too
    total.draws += pass.draws;
    total.triangles += pass.triangles;
    total.instances += pass.instances;
  }
  return total;
}

pv::Json frameStatistics(const DrawStats& stats) {
  const PassStats total = totalOf(stats);
  pv::Json passes = pv::Json::object();
  for (const Row& row : rows) passes.set(row.name, drawsOf(stats, row.pass));
  pv::Json json = pv::Json::object();
  json.set("draws", total.draws).set("triangles", total.triangles).set("instances", total.instances);
  json.set("passes", passes);
  pv::Json triangles = pv::Json::object();  // by the renderer's own names
  for (const auto& [name, pass] : stats) {
    // Unlike "passes", this object leaves out a pass without triangles.
    if (pass.triangles > 0) triangles.set(std::string(name), pass.triangles);
  }
  json.set("passTriangles", triangles);
  const std::int64_t shadow =
      statsOf(stats, "shadowCards").triangles + statsOf(stats, "shadowModels").triangles;
  // Having an entry is what counts here, even one with 0 draws.
  json.set("shadowPassThisFrame", stats.contains("shadowCards")).set("shadowTriangles", shadow);
  return json;
}

}  // namespace pvw
