#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "pv/stage/scene.h"

namespace pv {

// How high the drawn ground is at a place of a stage: the road and the land beside it first, the far land
// where these have a gap. In package coordinates. Holds copies; safe to ask from several threads.
class GroundIndex {
 public:
  explicit GroundIndex(const SceneData& stage);

  std::optional<float> heightAt(float x, float z) const;  // none where nothing is drawn
  std::size_t triangleCount() const;

 private:
  struct Corner {
    float x, y, z;
  };
  struct Triangle {
    Corner a, b, c;
  };
  // Triangles by square cells.
  struct Level {
    float cell = 0, minX = 0, minZ = 0;
    int columns = 0, rows = 0;
    std::vector<std::uint32_t> starts;     // of each cell's entries, and the end of the last
    std::vector<std::uint32_t> triangles;  // numbers
    std::vector<Triangle> all;

    std::optional<float> heightAt(float x, float z) const;
  };
  static void addLevel(std::vector<Level>& levels, std::vector<Triangle> triangles, float cell);

  std::vector<Level> levels_;
};

}  // namespace pv
