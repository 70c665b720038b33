#pragma once

namespace pv {

// How somebody sits on the bicycle. Nothing: leaning on the hoods, as the model was made.
struct Posture {
  float bend = 0;      // of the back, in radians below the model's
  float drops = 0;     // 1: the hands hold the bars low, -1: beside the stem
  float standing = 0;  // 1: out of the saddle, the bicycle rocks below

  bool operator==(const Posture&) const = default;
};

}  // namespace pv
