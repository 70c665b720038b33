#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pv/edits/edit_doc.h"
#include "pv/stage/creator_batches.h"
#include "studio/editor_objects.h"
#include "studio/kept_edits.h"

namespace platform {
class Window;
}

namespace pvw {

class ClientLog;
struct Click;
struct KeyPress;
struct UiAction;

// The open world as the hand finds it: what can be seen and touched.
struct EditedWorld {
  std::shared_ptr<const pv::SceneData> stage;  // null until it is built
  std::unique_ptr<StageGround> ground;
  std::map<std::string, std::shared_ptr<const EditorModel>> models;  // by asset; null: on its way
  std::vector<EditorInstance> objects;

  bool has(const std::string& asset) const {
    const auto model = models.find(asset);
    return model != models.end() && model->second;
  }
};

// What the program shows of the world in a frame of the editor.
struct EditorLook {
  std::optional<double> routeDistance;  // where the world is drawn in full; none: as before
  bool free = false;                    // else through the rider's eyes
  pv::float3 eye, target;
  std::optional<pv::CreatorBatches> objects;  // in place of the last ones; none: as before
};

// The rider's hand in the world editor: what it has selected, places and drags, and the camera that it moves.
// Positions in pixels of the view. Main thread.
class EditorHand {
 public:
  EditorHand(const EditedWorld& world, KeptEdits& edits, ClientLog& log)
      : world_(world), edits_(edits), log_(log) {}

  OrbitCamera camera;
  void begin(double atM);  // the stage is there: the camera looks along its road
  void letGo();            // of everything, before the world is closed
  double alongM() const { return bikeView_ ? bikeDistance_ : routeDistance_; }

  std::vector<Click> clicks();
  bool keyDown(const KeyPress& press);  // false: not for the editor
  void mouseDown(int button, float x, float y);
  void mouseMove(float x, float y);
  void mouseUp(int button);
  void wheel(float notches);
  OrbitCamera::Flight heldFlight(const platform::Window& window) const;  // by the keys that are held
  bool pressed() const { return button_ >= 0; }

  void choose(const std::string& asset);  // to be placed with the next click on the ground
  void chooseNone() { chosen_.clear(); }
  const std::string& chosen() const { return chosen_; }
  std::string place(const std::string& asset, const pv::edits::LatLon& at, double yaw = 0, double scale = 1);
  void select(const std::string& id) { selected_ = id; }
  const std::string& selected() const { return selected_; }

  EditorLook look(double seconds, const OrbitCamera::Flight& flight, pv::Viewport viewport);  // once a frame
  void fillView(EditorView& view);  // behind its palette

 private:
  enum class Drag { none, orbit, pan, move, turn, lift };

  bool editing() const { return world_.stage && edits_.document(); }
  std::optional<pv::edits::PlacedObject> selectedObject() const;
  const EditorInstance* selectedInstance() const;
  template <typename Change>
  void changeSelected(Change change, pv::edits::EditDoc::Step step = pv::edits::EditDoc::Step::New) {
    std::optional<pv::edits::PlacedObject> object = selectedObject();
    if (!object) return;
    change(*object);
    edits_.document()->update(selected_, *object, step);
  }
  void removeSelected();
  void duplicateSelected();
  void snapSelected();
  void dragSlider(const UiAction& action);
  void centreOnSelected();
  void toggleBikeView();
  void leaveBikeView();

  // editor_mouse.cpp
  Drag grab(platform::Point point);  // what a press of the left button takes hold of
  void drag(float dx, float dy);
  void click();
  pv::CameraView cameraView() const { return camera.view(world_.ground.get(), viewport_); }
  const EditorInstance* instanceAt(platform::Point point) const;
  std::optional<pv::edits::LatLon> placeAt(platform::Point point) const;
  float angleRoundGizmo(platform::Point point) const;

  const EditedWorld& world_;
  KeptEdits& edits_;
  ClientLog& log_;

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
  platform::Point foot_;  // of the object, when the hand took hold of it
  std::optional<Gizmo> gizmo_;
};

}  // namespace pvw
