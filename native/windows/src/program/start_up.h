#pragma once

namespace pvw {

struct App;

// Opens the window and everything in it, and chooses between the start page and a world. False when there is
// no window or no device: the errors say why.
[[nodiscard]] bool startUp(App& app);

// The second half of it: all that works behind the picture, and the first page or world. Needs no graphics card.
[[nodiscard]] bool startBehindWindow(App& app);

}  // namespace pvw
