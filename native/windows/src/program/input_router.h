#pragma once

namespace pvw {

struct App;

// What another thread tells the window.
enum PostedEvent : int {
  startReceived = 1,  // a second start. Text: its link, the absolute path of a file, or "" for neither
};

// Hands everything that the rider did since the last turn to whoever takes it.
void takeInput(App& app);

// From inside long work on the main thread: keeps the window alive and notices a wish to leave. What was
// typed or clicked waits for the next turn.
void takeUrgentInput(App& app);

}  // namespace pvw
