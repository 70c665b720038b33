#pragma once

namespace pvw {

struct App;

// What another thread tells the window.
enum PostedEvent : int {
  linkReceived = 1,  // text: the link, or "" when a second start has none
};

// Hands everything that the rider did since the last turn to whoever takes it.
void takeInput(App& app);

// From inside long work on the main thread: keeps the window alive and notices a wish to leave. What was
// typed or clicked waits for the next turn.
void takeUrgentInput(App& app);

}  // namespace pvw
