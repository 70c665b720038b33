#pragma once

namespace pvw {

// Kept with the interface (Ui::Impl::state). While on is set, light letters have a soft dark rim: texts over a 3D
// picture can then be read over snow, and the road stays as bright as it is.
struct OverPicture {
  bool on = false;
};

}  // namespace pvw
