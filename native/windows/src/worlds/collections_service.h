#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "pv/collections/navigation.h"
#include "pv/collections/progress.h"
#include "pv/world/files.h"
#include "worlds/collections_view.h"

namespace pvw {

// The journeys that the server publishes, and how far the rider has come in them. Main thread, but for
// fetchCollections and installCollections.
class CollectionsService {
 public:
  // Without an answer none are left: what can't be read must not steer a ride.
  void fetchCollections(pv::Files& store);
  void installCollections(std::vector<pv::collections::Collection> list);
  bool takePending();  // true when there were new ones

  // From and to collection-progress.json, of which each rider has his own. Before it is loaded nothing is written.
  void loadProgress(const std::string& rider);
  const std::string& progressFile() const { return progressFile_; }
  void recordSpan(const pv::WorldList& worlds, const std::string& world, pv::collections::RiddenSpan span);
  // The saved rides, for what was ridden elsewhere; null: only what this PC has seen. revision grows when they
  // change.
  void setHistory(const std::vector<pv::Json>* rides, std::uint32_t revision);
  const pv::collections::Progress* progressFor(const pv::collections::Collection& collection);

  pv::collections::Place locateWorld(const pv::WorldList& worlds, const std::string& world) const;
  pv::collections::NextStep afterStageFor(const pv::WorldList& worlds, const std::string& world) const;
  // The worlds that follow each other in one long ride, as the journeys have them now. Answers the roads whose
  // stages have changed.
  std::vector<std::string> updateCourses(pv::WorldList& worlds) const;

  // Writes into the list which journey each world belongs to.
  void rebuildViews(pv::WorldList& worlds);
  CollectionsView view;

 private:
  struct Combined {
    std::string madeFrom;
    std::optional<pv::collections::Progress> progress;
  };
  CollectionView makeView(const pv::collections::Collection& collection, pv::WorldList& worlds);
  void saveProgress() const;

  std::vector<pv::collections::Collection> collections_;
  std::map<std::string, pv::collections::Progress> progress_;  // by the journey's id
  std::map<std::string, Combined> combined_;                   // with the history, until progress_ changes
  std::string rider_, progressFile_;                           // "" until it is loaded
  const std::vector<pv::Json>* history_ = nullptr;
  std::uint32_t historyRevision_ = 0;

  std::mutex lock_;
  std::optional<std::vector<pv::collections::Collection>> pending_;
};

}  // namespace pvw
