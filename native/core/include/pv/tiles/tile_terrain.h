#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

#include "pv/math/vector.h"
#include "pv/tiles/land_cover.h"
#include "pv/tiles/land_preset.h"
#include "pv/tiles/tile_doc.h"

namespace pv::tile {

double sampleHeight(const Heights& heights, double x, double y);  // metres, between the grid's points

inline constexpr int chunkRow = 20;                     // chunks beside each other
inline constexpr int chunkCount = chunkRow * chunkRow;  // each 500 by 500 m
inline constexpr int chunkSamples = 125;
inline constexpr float viewRelief = 2;  // the view draws heights so many times as high

enum class Brush { raise, lower, smooth, flatten };
// One touch of the brush: metres, and the seconds that it lasts.
struct Dab {
  Brush brush = Brush::raise;
  double x = 0, y = 0;
  double radius = 0;
  double strength = 0;
  double seconds = 0;
};

struct HeightRange {
  float lowest = 0, highest = 0;
};
struct SampleRange {
  int column0 = 0, column1 = 0;  // inclusive
  int row0 = 0, row1 = 0;
};
std::vector<int> chunksInRange(const SampleRange& range);
SampleRange chunkRange(int chunk);  // the samples that belong to it

// The ground of the tile that is open in the studio: its heights, what grows on it, which parts of the view
// are out of date, and the history of its shape. One thread uses it; long loops spread over the processors
// and end before a call returns.
//
// View coordinates are (x, drawn height, -y).
class TileTerrain {
 public:
  TileTerrain(Heights heights, std::string_view land);
  TileTerrain(const TileTerrain&) = delete;
  TileTerrain& operator=(const TileTerrain&) = delete;

  const Heights& heights() const { return heights_; }
  const LandPreset& preset() const { return preset_; }
  const Cover& cover() const { return cover_; }
  float baseHeight() const { return baseHeight_; }     // what the drawn heights are stretched about
  float floorHeight() const { return floorHeight_; }   // the foot of the outer walls
  std::int32_t revision() const { return revision_; }  // of heights and cover

  float drawnHeight(float height) const { return baseHeight_ + viewRelief * (height - baseHeight_); }
  float viewHeight(double x, double z) const;
  HeightRange heightRange() const;
  // Where a ray of the view first meets the ground.
  std::optional<float3> pick(float3 origin, float3 direction) const;

  void setCover(Cover cover);
  void setCoverRegion(const MapBox& changed, const Cover& cover);

  // --- sculpting: a stroke is begun, dabbed and ended, and is one step of the history ---

  float beginStroke(double x, double y);  // the height that "flatten" goes to
  void applyStroke(const Dab& dab);
  bool endStroke();  // false when nothing was touched
  void cancelStroke();
  void undoEdit();
  void redoEdit();
  std::size_t undoSteps() const { return undo_.size(); }
  std::size_t redoSteps() const { return redo_.size(); }
  void forgetRedo() { redo_.clear(); }

  // --- what the view has of it; the meshes are made in tile_mesh.h ---

  bool interactive = false;  // a stroke runs: coarser meshes, more time for them
  float lodNear = 1500;      // metres; fine meshes up to here

  void markDirty(const SampleRange& changed);
  void markAllDirty();
  bool isDirty(int chunk) const { return dirty_.contains(chunk); }
  int builtStep(int chunk) const { return chunkStep_[static_cast<std::size_t>(chunk)]; }  // 0: never built
  void setBuilt(int chunk, int step);

 private:
  using Snapshot = std::vector<std::int16_t>;  // decimetres
  using Snapshots = std::map<int, Snapshot>;   // by chunk

  Snapshot chunkSnapshot(int chunk) const;
  void restoreChunk(int chunk, const Snapshot& snapshot);
  Snapshots applySnapshots(const Snapshots& snapshots);  // what undoes it again
  void trimHistory();

  Heights heights_;
  LandPreset preset_;
  Cover cover_;
  float baseHeight_ = 0, floorHeight_ = 0;
  std::int32_t revision_ = 0;
  std::array<std::int32_t, chunkCount> chunkStep_ = {};
  std::set<int> dirty_;

  float flattenTarget_ = 0;
  std::vector<float> smoothed_;  // kept for the next dab
  Snapshots pending_;            // chunks of the stroke that runs, as they were before it
  std::vector<Snapshots> undo_, redo_;
};

// The single trees that stand within 600 m of a place of the view, and rows of them for all woods of the tile:
// always the same ones in the same cell.
std::vector<PlacedTree> treesAround(const TileTerrain& terrain, const Cover& cover, float3 place);
// The woods as a model of the land has them: large crowns, one for many trees, loose along the borders.
std::vector<PlacedTree> modelTrees(const TileTerrain& terrain, const Cover& cover);

}  // namespace pv::tile
