#pragma once
#include <memory>
#include <string>

namespace pv {
class Files;
struct ImportedRoute;
}  // namespace pv

namespace pvw {

class Errors;
class PrepareSink;
class YourRoads;
struct Options;
struct PreparedWorld;

// What the preparation of an imported road works with; made on the main thread.
struct RoadWorldInput {
  std::string id;
  std::string lookFile;
  std::shared_ptr<const pv::ImportedRoute> route;  // null: the library's road with this id
};
RoadWorldInput roadWorldInput(const Options& options, const YourRoads& roads, const std::string& id);

// The rider's own road as a place to ride through: made on this machine, without any download. On a thread that owns the
// files meanwhile: the pictures of its trees.
PreparedWorld buildRoadWorld(const RoadWorldInput& input, pv::Files& files, PrepareSink& sink);

// For pictures and measured runs: the first of the GPX files on the command line becomes YourRoads::direct. True also
// when there is none.
[[nodiscard]] bool readGpxDirect(const Options& options, YourRoads& roads, Errors& errors);

}  // namespace pvw
