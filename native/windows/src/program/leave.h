#pragma once

namespace pvw {

struct App;

// The rider wants to leave: the close button and the interface's own "Quit". A ride that can be saved asks
// first.
void requestQuit(App& app);

// The system ends the program, or the picture is lost: a ride that can be saved is saved without a question.
void quitUnasked(App& app);

// The one way out, from every state; answers the exit code. What the rider made is saved first and the window
// is gone at once. When something cannot be stopped in time the process ends here.
int leave(App& app);

}  // namespace pvw
