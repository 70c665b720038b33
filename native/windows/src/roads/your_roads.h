#pragma once
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "roads/roads_view.h"

namespace pv {
struct ImportedRoute;
}

namespace pvw {

std::string routesFolder();  // where the rider's roads are kept; see pv/route/road_library.h

// The rider's own roads as this run of the program knows them. Main thread.
class YourRoads {
 public:
  explicit YourRoads(std::string folder = "") : folder_(std::move(folder)) {}  // "": the rider's library

  std::string folder() const { return folder_.empty() ? routesFolder() : folder_; }
  void reload();                          // from there
  void showTo(const std::string& rider);  // the account's id: whose a road is depends on who asks
  const std::string& rider() const { return rider_; }
  void add(const pv::Json& summary);  // behind the others; nothing without an id

  const std::vector<RouteEntry>& all() const { return roads_; }
  const RouteEntry* at(int index) const;  // null when there is no such road
  int find(const std::string& id) const;  // -1
  // What the rider calls a world: the road's name, "Your road" when it is gone, any other id as it is.
  std::string titleOf(const std::string& worldId) const;

  pv::Json documentOf(const std::string& id) const;  // null when there is none

  RoadsView view() const { return {&roads_, status}; }

  std::set<std::string> leaving;  // shares of deleted roads that the service may still have
  bool nothingKept = false;       // for pictures: the rider's library stays closed
  std::string status;             // while heights are read
  // A road that is ridden without being kept: for pictures and measured runs.
  std::shared_ptr<const pv::ImportedRoute> direct;
  std::shared_ptr<const pv::ImportedRoute> ifDirect(const std::string& id) const;  // null: it is another one

 private:
  std::string folder_, rider_;
  std::vector<RouteEntry> roads_;
};

}  // namespace pvw
