#pragma once
#include <span>
#include <vector>

#include "pv/base/file.h"

// An encoder's pictures come as a byte stream with start codes; a streaming server wants lengths instead, and
// the stream's parameters apart.
namespace pv::rtmp {

using Unit = std::span<const unsigned char>;  // one NAL unit, its header byte first

struct AccessUnit {
  Unit sps, pps;  // parameters of the stream and of its pictures; empty when there were none
  bool keyframe = false;
  std::vector<Unit> units;  // the picture
};

// Points into bytes.
AccessUnit splitAccessUnit(std::span<const unsigned char> bytes);

Bytes avcConfiguration(Unit sps, Unit pps);  // empty when the first is too short
Bytes withLengths(const std::vector<Unit>& units);

// What an AAC stream is, in two bytes; empty for a rate that has no number.
Bytes aacConfiguration(int sampleRate, int channels);

}  // namespace pv::rtmp
