#include "program/input_router.h"

#include "platform/keys.h"
#include "program/app.h"
#include "program/events/open_file.h"
#include "program/key_watch.h"
#include "program/leave.h"
#include "program/ride_keys.h"

namespace pvw {
namespace {

using platform::WindowEvent;
using Kind = WindowEvent::Kind;

// What cannot wait for the end of long work. False when the event is none of these.
bool takeUrgent(App& app, const WindowEvent& event) {
  switch (event.kind) {
    case Kind::CloseRequest:
      requestQuit(app);
      return true;
    case Kind::Terminate:
      quitUnasked(app);
      return true;
    case Kind::AltEnter:
      app.window.toggleFullscreen();
      return true;
    default:
      return false;
  }
}

void takePosted(App& app, const WindowEvent& event) {
  if (event.code != startReceived) return;
  app.window->restoreAndRaise();
  if (event.text.starts_with('/')) return openFiles(app, {event.text});
  if (!event.text.empty()) app.links.open(event.text);
}

// Whoever is asked first may use the event up.
void take(App& app, const WindowEvent& event) {
  if (takeUrgent(app, event)) return;
  if (event.kind == Kind::Posted) return takePosted(app, event);
  if (event.kind == Kind::FilesDropped) return openFiles(app, event.files);
  if (app.run.uiOn && app.studio.takes(event)) return;
  if (editorTakes(app, event)) return;
  Ui& ui = app.ui;
  if (event.kind == Kind::KeyDown) {
    const bool taken = app.run.uiOn && ui.key(event.key, event.repeat, event.shift, event.control);
    if (!taken) onRideKey(app, event.key, event.repeat);
    return watchKey(app, event);
  }
  if (!app.run.uiOn) return;
  switch (event.kind) {
    case Kind::Character:
      watchKey(app, event);
      return ui.character(event.unit);
    case Kind::PointerMove:
      return ui.pointerMove(event.x, event.y);
    case Kind::PointerLeave:
      return ui.pointerLeave();
    case Kind::ButtonDown:
    case Kind::ButtonUp:
      if (event.button == 0) ui.pointerButton(event.kind == Kind::ButtonDown, event.x, event.y);
      return;
    case Kind::Wheel:
      return ui.wheel(event.notches);
    default:
      return;
  }
}

void pump(App& app) {
  app.window->pump();
  app.run.minimized = app.window->minimised();
  if (app.window->takeSizeChanged()) app.run.resizePending = true;
}

}  // namespace

void takeInput(App& app) {
  pump(app);
  std::deque<WindowEvent>& waiting = app.window.waitingInput;
  bool next = false;
  for (WindowEvent event;;) {
    if (!waiting.empty()) {
      event = std::move(waiting.front());
      waiting.pop_front();
    } else if (!app.window->next(event)) {
      break;
    }
    // What follows a click or the end of a field is for the next frame: there the pointer may have left the button, and
    // the next field has the keyboard. A password manager types faster than that, and so does a rider while a frame
    // takes long.
    if (next) {
      if (event.repeat) continue;  // or it goes on after the key was let go
      waiting.push_front(std::move(event));
      break;
    }
    next =
        event.kind == Kind::ButtonUp || (event.kind == Kind::KeyDown && app.ui.editTarget() &&
                                         (event.key == platform::keyTab || event.key == platform::keyEnter));
    take(app, event);
  }
  reportDroppedKeys(app);
}

void takeUrgentInput(App& app) {
  pump(app);
  for (WindowEvent event; app.window->next(event);)
    if (!takeUrgent(app, event)) app.window.waitingInput.push_back(std::move(event));
}

}  // namespace pvw
