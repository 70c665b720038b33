#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "studio/editor_hand.h"
#include "studio/kept_edits.h"
#include "toolbox/jobs.h"
#include "worlds/store/store.h"

namespace pvw {

class Ui;

// Opens a world with its assets, lets the rider place objects there, and closes it. The application draws the world and
// hands its stage over. Main thread; pictures and models come through one worker.
class WorldEditor {
 public:
  enum class State {
    closed,
    opening,  // asks for the edits and the assets
    loaded,   // waits for the stage
    failed,   // the view says why
    ready,
  };
  struct Setup {
    std::string socialBase, studioBase;
    std::string cacheFolder, contentFolder;
    std::string draftsFolder;
    bool offline = false;
    bool forPicture = false;  // asks no server for a world, and touches no draft
  };
  WorldEditor(const Rider& rider, Ui& ui, ClientLog& log) : log_(log), edits(rider, log), ui_(ui) {}
  ~WorldEditor() { askToStop(); }

 private:
  ClientLog& log_;
  EditedWorld world_;

 public:
  KeptEdits edits;
  EditorHand hand{world_, edits, log_};

  void start(const Setup& setup);       // a second call does nothing
  void open(const EditorWorld& world);  // closes the one before
  void close();                         // unsaved changes stay as a draft
  // ground: the stage's, made beforehand, as that takes longer than a frame may.
  void sceneReady(std::shared_ptr<const pv::SceneData> stage, std::unique_ptr<StageGround> ground,
                  double startDistance);

  State state() const { return state_; }
  const EditorWorld& world() const { return edits.world(); }
  bool wantsToClose() const { return closing_ == Closing::now || edits.mayClose(); }

  std::vector<Click> clicks();  // all but "open"

  // --- once a frame ---

  void takeResults();
  EditorLook tick(double seconds, const OrbitCamera::Flight& flight, pv::Viewport viewport);
  void fillView(EditorView& view);

  void askToStop();
  bool joinUntil(double nowSeconds);

 private:
  enum class Closing { no, asks, now };
  using Continuation = std::function<void()>;

  // The job runs on the worker; what it answers runs on the main thread, unless the world was closed meanwhile.
  enum class Turn { next, last };
  void post(Turn turn, std::function<Continuation()> job);
  Store& store();  // the worker's alone
  void finishOpen();
  void fail(const std::string& text);
  void requestThumbnails();
  void takeThumbnail(const std::string& asset, const std::string& path);
  void requestModels();  // of all that is placed
  void requestModel(const std::string& asset);
  void finishModel(const std::string& asset, std::shared_ptr<const EditorModel> model);
  void choose(const std::string& asset);
  void requestClose();

  // For what the objects of the picture were built.
  struct Built {
    std::uint32_t changes = 0;
    std::string selected = {};
    bool operator==(const Built&) const = default;
  };
  pv::CreatorBatches buildObjects();

  Ui& ui_;
  Setup setup_;
  bool started_ = false;

  State state_ = State::closed;
  Closing closing_ = Closing::no;
  std::string error_;
  std::optional<pv::Json> library_;              // none: on its way
  std::vector<pv::edits::CreatorAsset> assets_;  // by id
  std::vector<PaletteEntry> palette_;
  std::map<std::string, std::int32_t> thumbnails_;  // by asset, for the whole run: the interface frees none
  std::optional<Built> built_;                      // none: to be built in any case

  std::stop_source stop_;
  std::unique_ptr<Store> store_;
  std::atomic<std::uint32_t> opening_ = 0;   // counts the worlds
  JobQueue worker_{JobQueue::AtStop::drop};  // ends before what its jobs use
};

}  // namespace pvw
