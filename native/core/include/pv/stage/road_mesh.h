#pragma once
#include <cstdint>

#include "pv/stage/bytes.h"

namespace pv {

// A road surface, or the shoulder beside one.
struct RoadMesh {
  std::uint64_t vertexCount = 0;
  ByteView positions;  // 3 floats
  ByteView uvs;        // 2 floats: 0 to 1 across, along in eighths of a metre
  ByteView normals;    // 3 floats
  IndexView indices;
  // Nobody rides beyond an end; where the next stage is drawn, its own road lies there.
  enum class LeadsOn { no, fromStart, fromFinish } leadsOn = LeadsOn::no;
  bool withoutCobble = true;  // shoulders: the chunk brings no cobbles of its own
};

}  // namespace pv
