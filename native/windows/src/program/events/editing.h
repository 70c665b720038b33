#pragma once
#include <memory>
#include <string>
#include <vector>

#include "studio/editor_view.h"
#include "studio/orbit_camera.h"

namespace platform {
struct WindowEvent;
}

// The world editor within the program: when its world is loaded, and how it is drawn. Main thread.
namespace pvw {

struct App;
struct Click;

struct Editing {
  EditorView view;
  bool worldOpen = false;               // the world that is loaded or drawn is the editor's
  std::unique_ptr<StageGround> ground;  // of the world that is being loaded: the thread's until it has ended
};

void startWorldEditor(App& app);                            // a second call does nothing
void openWorldEditor(App& app, const std::string& wanted);  // see worldToEdit. Only from the front pages
std::vector<Click> editorClicks(App& app);

void stepEditing(App& app, double now, double seconds);  // once a frame, before the world is drawn
void beginEditing(App& app);                             // its stage is on the graphics card
void endEditing(App& app);                               // before the stage goes
// True when the event was meant for the 3D view.
bool editorTakes(App& app, const platform::WindowEvent& event);
void refreshEditing(App& app);  // once a frame, for the screens

}  // namespace pvw
