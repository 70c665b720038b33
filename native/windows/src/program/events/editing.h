#pragma once
#include <string>
#include <string_view>

#include "studio/sample_world.h"
#include "studio/world_editor.h"

namespace platform {
struct WindowEvent;
}

// The world editor within the program: which world it opens, and how its hands reach it. Main thread.
namespace pvw {

struct App;
struct UiFrame;

struct Editing {
  WorldEditor editor;
  SampleWorld sample;
  EditorView view;
  bool worldOpen = false;   // the world that is loaded or drawn is the editor's
  bool studioSeen = false;  // one of the pages that offer the sample is open
  double nextDraftsAt = 0;  // seconds of the clock
};

// The world on which riders practise.
inline constexpr std::string_view sampleWorldId = "six-gap-choestoe";

std::string draftsFolder();

// "" and "sample": a private copy of the sample; "practice:ID": one of another world. Only from the front pages.
void openWorldEditor(App& app, const std::string& wanted);
WorldEditor& ensureWorldEditor(App& app);
std::vector<Click> editorClicks(App& app);

void stepEditing(App& app, double now, double seconds);  // once a frame, before the world is drawn
void beginEditing(App& app);                             // its stage is on the graphics card
void endEditing(App& app);                               // before the stage goes
// True when the event was meant for the 3D view.
bool editorTakes(App& app, const platform::WindowEvent& event);
void refreshEditing(App& app);  // once a frame, for the screens

}  // namespace pvw
