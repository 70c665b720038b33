#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "rider/rider.h"
#include "studio/land_editor.h"
#include "studio/land_files.h"
#include "studio/tile_service.h"
#include "toolbox/jobs.h"
#include "toolbox/social_client.h"
#include "worlds/own_worlds.h"

namespace pvw {

class ClientLog;
class KnownRoads;
class SocialHub;
class Ui;
struct Click;
struct Worlds;

double wallSeconds();  // since 1970, as tiles' documents have it

// The land studio behind its pages: the rider's tiles on this PC, the one that is open, and what of them is
// kept and built by the communities service. Pages read state and queue actions. Main thread only; the two
// workers get copies and hand back what is to be done here. Files are written by the local one.
class TileStudioSession {
 public:
  struct Setup {
    std::string folder;         // of the tiles
    std::string socialBase;     // "": offline, nothing is ever sent
    std::string studioBase;     // of the studio's web pages
    std::string cacheFolder;    // with what was downloaded of worlds
    platform::gpu::Device gpu;  // none: lands are edited unseen, as in tests
    std::string shaderCacheFolder;
  };
  TileStudioSession(const Rider& rider, Ui& ui, Worlds& worlds, KnownRoads& knownRoads, SocialHub& hub,
                    ClientLog& log);
  ~TileStudioSession();

  TileStudioView state;

 private:
  TileView view_;

 public:
  LandEditor editor{state, view_};
  const TileView& view() const { return view_; }

  void start(const Setup& setup);
  void pump(double now);                      // once a frame; seconds of platform::nowSeconds
  std::vector<OwnWorldEntry> worlds() const;  // that were built from lands, for the list of worlds
  void forgetRider() { lastPull_ = -1e9; }    // the next one has lands of their own
  std::vector<Click> clicks();

  [[nodiscard]] bool startView();  // for the 3D view; state.openError says why not
  void openTile(const std::string& id);
  // Goes to the Studio page once the land is saved, and on from there. It stays open when that fails.
  void closeTile(std::function<void()> next = {});

  void saveAtEnd();  // of the program: at once
  void askToStop();
  bool joinUntil(double nowSeconds);

 private:
  // What a job found out, applied on the main thread. May be empty.
  using Result = std::function<void()>;
  void post(std::function<Result(SocialClient& client)> job);  // needs the service
  void postLocal(std::function<Result()> job);                 // slow work that must not wait for the network
  void apply(const std::optional<Result>& result);
  bool online() const { return !setup_.socialBase.empty(); }
  bool signedIn() const { return rider_.signedIn(); }
  std::string session() const { return rider_.sessionToken(); }
  void showError(const std::string& text, const char* screen) const;  // for the log
  void loadTreeCards(pv::TreeCardSet set);
  void takeTreeCards(pv::TreeCardSet set, const pv::TreeCards& cards);

  // tile_library.cpp
  void refreshList();
  void requestPicture(const pv::tile::TileDoc& newest);
  void requestPreview(const std::string& land, const std::string& start);
  void newTile(const std::string& name, const std::string& land, const std::string& start);
  pv::tile::TileDoc copyOf(pv::tile::TileDoc doc) const;
  void duplicateTile(const std::string& id);
  void deleteTile(const std::string& id);
  void removeTile(const std::string& id);
  void deleteWorld(const std::string& world);
  void removeWorld(const std::string& world);
  void forgetWorld(const std::string& world);
  void rideTile(const std::string& id);
  void rideWorld(const std::string& world, const std::string& name);
  Result writeNew(const pv::tile::TileDoc& doc, pv::tile::Heights heights, const char* event,
                  const pv::Json& fields);
  bool hasChanges() const { return editor.saveAt > 0 || editor.heightsDirty; }
  void putOpenTile();
  using Written = std::function<void(bool saved)>;
  void saveTile(Written then = {});  // the open one. When the disk refuses it, it is tried again
  void write(const std::string& id, Written then = {});
  void endTile();
  std::vector<pv::tile::TileDoc> lands() const { return files_->list(wallSeconds()); }
  std::optional<pv::tile::TileDoc> load(const std::string& id) const {
    return files_->document(id, wallSeconds());
  }
  void store(const pv::tile::TileDoc& doc);  // and what the open tile shares with it

  // tile_sync.cpp
  void pullTiles();
  void takeList(const std::vector<tiles::Listed>& listed);
  void fetchTile(const tiles::Listed& listed);
  void takeDownload(const tiles::Listed& listed, tiles::Downloaded tile);
  void endPull();
  void pushTile(const std::string& id);
  void keepBoth(const std::string& id, const tiles::Listed& listed, tiles::Downloaded theirs);
  void sendFailed(const pv::tile::TileDoc& sent, const tiles::Sent& answer);
  void takePushed(const pv::tile::TileDoc& sent, std::size_t kilobytes);

  // tile_build.cpp
  void buildTile();
  void sendBuild();
  void takeBuildSent(const pv::tile::TileDoc& sent, const pv::Json& answer, std::size_t kilobytes);
  void buildFailed(const std::string& text);
  enum class Poll { background, buildTab };
  void pollBuilds();
  void pollBuild(const std::string& id, Poll poll);
  void applyBuildStatus(const std::string& id, const pv::Json& answer, Poll poll);
  void endBuild(pv::tile::TileDoc& doc, const pv::Json& generation);
  void leaveForBuiltWorld(bool ride);

  const Rider& rider_;
  Ui& ui_;
  Worlds& worlds_;
  KnownRoads& knownRoads_;
  SocialHub& hub_;
  ClientLog& log_;

  Setup setup_;
  bool started_ = false, viewReady_ = false;
  double now_ = 0;
  bool studioShown_ = false;
  bool saveFailed_ = false;  // the rider has been told; closing again gives the changes up
  bool closing_ = false;     // once its file is written
  std::function<void()> afterClose_;

  std::string previewKey_, pictureId_;
  double pictureStamp_ = -1;
  double lastPull_ = -1e9, lastListPoll_ = -1e9, lastStatusPoll_ = -1e9;
  int downloads_ = 0, pulled_ = 0;  // of the pull that runs
  std::set<std::string> pushing_;   // tiles on their way to the account

  std::unique_ptr<LandFiles> files_;  // from the start on
  std::stop_source stop_;
  std::unique_ptr<SocialClient> client_;      // made and used on the worker
  JobQueue service_{JobQueue::AtStop::drop};  // last: their threads end first
  JobQueue local_{JobQueue::AtStop::drop};
};

std::string newTileId(const std::string& name);

}  // namespace pvw
