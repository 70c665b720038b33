#pragma once

namespace pvw {

// What the screens about riding together need beside the rider's choice.
struct RoomView {
  bool signedIn = false;
  bool sampleData = false;
};

}  // namespace pvw
