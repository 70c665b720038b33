#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "pv/edits/edit_doc.h"
#include "studio/editor_objects.h"
#include "toolbox/jobs.h"
#include "toolbox/social_client.h"
#include "worlds/store/store.h"

namespace pvw {

struct KeyPress;
class Rider;
struct Click;
struct UiAction;

// What the editor borrows from the program. Any may be empty.
struct EditorHost {
  const Rider* rider = nullptr;
  std::function<std::int32_t(const std::string& path)>
      addPicture;  // for the interface; -1 when it can't be read
  std::function<void(const std::string& name, const pv::Json& fields)> logEvent;
  std::function<void(const pv::CreatorBatches&)>
      showObjects;  // in the drawn world, in place of the last ones
};

struct EditorWorld {
  std::string id, title;
  bool practice = false;  // a private copy, which never leaves this PC
  bool sample = false;    // of the world that comes with the program
  // The long road that begins with this world, "" for none: what was once saved for the whole belongs here.
  std::string whole = {};
};

// Lets a rider place objects in a world: asks whether he may, loads the assets, keeps a draft of every change on this
// PC and publishes on request. The application draws the world and hands its stage over. Main thread; requests and
// models come through one worker.
class WorldEditor {
 public:
  enum class State {
    closed,
    opening,  // the worker asks and loads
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
  ~WorldEditor() { askToStop(); }

  void start(const Setup& setup, EditorHost host);  // a second call does nothing
  void open(const EditorWorld& world);              // closes the one before
  void close();                                     // unsaved changes stay as a draft
  void sceneReady(std::shared_ptr<const pv::SceneData> stage, double startDistance);

  State state() const { return state_; }
  const EditorWorld& world() const { return world_; }
  bool takeCloseRequest() { return std::exchange(closeRequested_, false); }

  // --- the rider's hands; positions in pixels ---

  std::vector<Click> clicks();          // all but "open"
  bool keyDown(const KeyPress& press);  // false: not for the editor
  void mouseDown(int button, float x, float y);
  void mouseMove(float x, float y);
  void mouseUp(int button);
  void wheel(float notches);
  std::string place(const std::string& asset, const pv::edits::LatLon& at, double yaw = 0, double scale = 1);
  void select(const std::string& id);

  // --- once a frame ---

  void takeResults() { worker_.deliver(); }
  struct Look {
    std::optional<double> routeDistance;  // where the world is drawn in full; none: as before
    bool free = false;                    // else through the rider's eyes
    pv::float3 eye, target;
  };
  Look tick(double seconds, const OrbitCamera::Flight& flight, pv::Viewport viewport);
  void fillView(EditorView& view);

  // --- drafts ---

  struct Draft {
    std::string key;  // the world's id, for a private copy after "practice:"
    int objects = 0;
  };
  std::vector<Draft> listDrafts() const;  // the newest first

  void askToStop();
  bool joinUntil(double nowSeconds) { return worker_.joinUntil(nowSeconds); }

  OrbitCamera camera;

 private:
  struct Opened;
  static const pv::edits::EditSource source;
  enum class Drag { none, orbit, pan, move, turn, lift };
  using Continuation = std::function<void()>;

  // The job runs on the worker; what it answers runs on the main thread, unless the world was closed meanwhile.
  enum class Turn { next, last };
  void post(Turn turn, std::function<Continuation()> job);
  Store& store();  // the worker's alone
  Opened load(const EditorWorld& world, const std::string& session);
  void askServer(const EditorWorld& world, const std::string& session, Opened& opened);
  void chooseDocument(const EditorWorld& world, Opened& opened) const;
  void takeFromWhole(const EditorWorld& world, const std::string& session, Opened& opened);
  void finishOpen(Opened opened);
  void requestThumbnails();
  void takeThumbnail(const std::string& asset, const std::string& path);
  void requestModel(const std::string& asset);
  void finishModel(const std::string& asset, std::shared_ptr<const EditorModel> model);

  void save();
  void finishSave(const SocialResult& result, std::uint32_t changes, std::size_t objects);
  void saveFailed(const SocialResult& result);
  void fetchAndJoin(const SocialResult& refusal);
  void useDocument(pv::edits::EditDoc document);
  void writeDraft();
  void removeDraft(const EditorWorld& world) const;
  void onDocumentChanged();
  std::string draftPath(const EditorWorld& world) const;
  std::string draftBasePath(const EditorWorld& world) const;

  bool editing() const { return state_ == State::ready && document_; }
  std::optional<pv::edits::PlacedObject> selectedObject() const;
  const EditorInstance* selectedInstance() const;
  template <typename Change>
  void changeSelected(Change change, pv::edits::EditDoc::Step step = pv::edits::EditDoc::Step::New) {
    std::optional<pv::edits::PlacedObject> object = selectedObject();
    if (!object) return;
    change(*object);
    document_->update(selected_, *object, step);
  }
  void choose(const std::string& asset);
  void removeSelected();
  void duplicateSelected();
  void snapSelected();
  void dragSlider(const UiAction& action);
  void centreOnSelected();
  void toggleBikeView();
  void leaveBikeView();
  void requestClose();

  Drag grab(platform::Point point);  // what a press of the left button takes hold of
  void drag(float dx, float dy);
  void click();
  pv::CameraView cameraView() const { return camera.view(ground_.get(), viewport_); }
  const EditorInstance* instanceAt(platform::Point point) const;
  std::optional<pv::edits::LatLon> placeAt(platform::Point point) const;
  float angleRoundGizmo(platform::Point point) const;
  void refreshGizmo();

  void rebuildInstances();
  std::string labelOf(const std::string& asset) const;
  std::string statusLine() const;
  void log(const char* name, const pv::Json& fields) const;

  Setup setup_;
  EditorHost host_;
  bool started_ = false;

  State state_ = State::closed;
  EditorWorld world_;
  std::string error_;
  int baseRevision_ = 0;  // of the server, which the document rests on
  std::optional<pv::edits::EditDoc> document_;
  bool fromDraft_ = false;

  std::vector<pv::edits::CreatorAsset> assets_;  // by id
  std::vector<PaletteEntry> palette_;
  std::map<std::string, std::int32_t> thumbnails_;  // by asset, for the whole run: the interface frees none
  // Drafts that were read: when they were written, and their objects.
  mutable std::map<std::string, std::pair<std::int64_t, int>> counted_;
  std::map<std::string, std::shared_ptr<const EditorModel>> models_;  // null: on its way
  std::shared_ptr<const pv::SceneData> stage_;
  std::unique_ptr<StageGround> ground_;
  std::vector<EditorInstance> instances_;
  bool instancesChanged_ = false;

  std::string hint_, status_;
  bool dirty_ = false;  // not on the server
  bool saving_ = false, saveAgain_ = false;
  bool closeRequested_ = false, closeAfterSave_ = false, closePrompt_ = false;
  std::uint32_t changes_ = 0;
  double draftDue_ = -1;  // seconds of the clock; -1: nothing to write

  std::string selected_, chosen_;
  bool bikeView_ = false;
  double bikeDistance_ = 0, routeDistance_ = 0;
  std::optional<pv::float3> probe_;  // where the camera was when the distance was last looked up
  pv::Viewport viewport_{1280, 720};
  int button_ = -1;
  platform::Point press_, pointer_;
  bool dragged_ = false;
  Drag drag_ = Drag::none;
  double startYaw_ = 0, startLift_ = 0, startAngle_ = 0;
  std::optional<Gizmo> gizmo_;

  std::stop_source stop_;
  std::unique_ptr<Store> store_;
  std::atomic<std::uint32_t> opening_ = 0;   // counts the worlds
  JobQueue worker_{JobQueue::AtStop::drop};  // ends before what its jobs use
};

}  // namespace pvw
