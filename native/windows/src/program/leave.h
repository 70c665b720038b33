#pragma once

namespace pvw {

struct App;

// The rider wants to leave: the close button, the interface's own "Quit", "Restart and update". Whoever holds something
// that isn't saved asks first: a ride, a workout or plan that is being made, rides that couldn't be written.
void requestQuit(App& app);

// The system ends the program, or the picture is lost: a ride that can be saved is saved without a question.
void quitUnasked(App& app);

// The one way out, from every state; answers the exit code. What the rider made is saved first and the window
// is gone at once. When something cannot be stopped in time the process ends here.
int leave(App& app);

}  // namespace pvw
