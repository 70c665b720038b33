#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "studio/kept_lands.h"
#include "studio/land_editor.h"
#include "worlds/own_worlds.h"

namespace platform {
struct WindowEvent;
}

namespace pvw {

class ClientLog;
class KnownRoads;
class SocialHub;
class Storage;
class Ui;
struct Click;
struct Worlds;
enum class Page : std::int32_t;
enum class Sheet : std::int32_t;

// The land studio behind its pages: the list of the rider's lands, the one that is open, and the worlds that the
// communities service builds of them. Pages read state and queue actions. Main thread only.
class TileStudioSession {
 public:
  struct Setup {
    std::string folder;         // of the tiles
    std::string socialBase;     // "": offline, nothing is ever sent
    std::string studioBase;     // of the studio's web pages
    platform::gpu::Device gpu;  // none: lands are edited unseen, as in tests
    std::string shaderCacheFolder;
    bool still = false;  // of TileView
  };
  TileStudioSession(const Rider& rider, Ui& ui, Worlds& worlds, KnownRoads& knownRoads, Storage& storage,
                    SocialHub& hub, ClientLog& log);

  TileStudioView state;

 private:
  TileView view_;

 public:
  LandEditor editor;
  const TileView& view() const { return view_; }

  void start(const Setup& setup);
  bool takes(const platform::WindowEvent& event);  // true when it was for the open land alone
  void pump(double now);                           // once a frame; seconds of platform::nowSeconds
  std::vector<OwnWorldEntry> worlds() const;       // that were built from lands, for the list of worlds
  void forgetRider();                              // somebody else has signed in, or nobody is any more
  void forgetAccount(const std::string& rider);    // it was deleted
  std::vector<Click> clicks();

  [[nodiscard]] bool startView();  // for the 3D view; state.openError says why not
  void openTile(const std::string& id);
  // Goes to the Studio page once the land is saved, and on from there. It stays open when that fails.
  void closeTile(std::function<void()> next = {});

  void saveAtEnd();  // of the program: at once
  void askToStop() { lands_.askToStop(); }
  bool joinUntil(double nowSeconds) { return lands_.joinUntil(nowSeconds); }

 private:
  using Result = KeptLands::Result;
  void loadTreeCards(pv::TreeCardSet set);
  void takeTreeCards(pv::TreeCardSet set, const pv::TreeCards& cards);

  // tile_library.cpp
  void refreshList();
  void requestPicture(const pv::tile::TileDoc& newest);
  void requestPreview(const std::string& land, const std::string& start);
  void newTile(const std::string& name, const std::string& land, const std::string& start);
  void duplicateTile(const std::string& id);
  void deleteTile(const std::string& id);
  void deleteWorld(const std::string& world);
  void rideTile(const std::string& id);
  void rideWorld(const std::string& world, const std::string& name);
  Result writeNew(const pv::tile::TileDoc& doc, pv::tile::Heights heights, const char* event,
                  const pv::Json& fields);
  bool hasChanges() const { return editor.saveAt > 0 || editor.heightsDirty; }
  void putOpenTile();
  void saveTile(KeptLands::Written then = {});  // the open one. When the disk refuses it, it is tried again
  void endTile();

  // tile_build.cpp
  void buildTile();
  void sendBuild();
  void takeBuildSent(const pv::tile::TileDoc& sent, const pv::Json& answer, std::size_t kilobytes);
  void buildFailed(const std::string& id, const std::string& text);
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
  ClientLog& log_;

  Setup setup_;
  bool started_ = false, viewReady_ = false;
  double now_ = 0;
  bool studioShown_ = false;
  bool saveFailed_ = false;  // the rider has been told; closing again gives the changes up
  bool closing_ = false;     // once its file is written
  std::function<void()> afterClose_;
  std::pair<Page, Sheet> askedAt_;  // where the rider waits for the land that is being made

  std::string previewKey_, pictureId_;
  double pictureStamp_ = -1;
  double lastListPoll_ = -1e9, lastStatusPoll_ = -1e9;

  KeptLands lands_;  // last: its threads end first
};

}  // namespace pvw
