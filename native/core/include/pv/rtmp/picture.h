#pragma once
#include <span>

#include "pv/base/file.h"

// A window's picture made into one of the stream's.
namespace pv::rtmp {

struct PictureSize {
  int width = 0, height = 0;
};

// The largest picture of the same shape that fits, in its middle; all sides and places are even.
struct PicturePlace {
  int x = 0, y = 0, width = 0, height = 0;
};
PicturePlace placePicture(PictureSize source, PictureSize stream);

// From packed rows of red, green, blue and a byte that is ignored to the planes that an encoder takes:
// brightness, then two colours at half the size, by the rules of high-definition television. Black where the
// source doesn't reach.
void makePlanes(std::span<const unsigned char> rgba, PictureSize source, PictureSize stream, Bytes& planes);

}  // namespace pv::rtmp
