#pragma once

namespace pv {

// A place in a square cell of land that is drawn as two triangles, which meet between the upper right and the
// lower left corner.
class OnCell {
 public:
  // The place's shares of the cell, from its first corner.
  OnCell(float across, float down) : first_(across + down <= 1) {
    right_ = first_ ? across : 1 - down;
    left_ = first_ ? down : 1 - across;
  }

  // valueAt(row, column), each 0 or 1, answers a corner's value.
  template <typename ValueAt>
  auto blend(ValueAt valueAt) const {
    const int third = first_ ? 0 : 1;
    return valueAt(third, third) * (1 - right_ - left_) + valueAt(0, 1) * right_ + valueAt(1, 0) * left_;
  }

 private:
  bool first_;
  float right_, left_;
};

}  // namespace pv
