#pragma once

namespace pvw {

struct App;

// What the command line says of the rider: for runs that neither know nor keep anything else.
void takeGivenRider(App& app);
// The rider of this PC, before anything is sent: not everybody wants that.
void openRider(App& app);

}  // namespace pvw
