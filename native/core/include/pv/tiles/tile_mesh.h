#pragma once
#include <functional>
#include <vector>

#include "pv/stage/mesh_builder.h"
#include "pv/tiles/tile_terrain.h"

// A tile as the view draws it: 400 pieces of ground, the road on it and marks around points.
namespace pv::tile {

// Colours are linear.
using MeshData = MeshBuilder;

// As a screen shows them; slope in degrees.
float3 bareGround(const LandPreset& preset, double height, double lowest, double slope);
float3 groundColour(const TileTerrain& terrain, int column, int row);  // with what grows on it
MeshData chunkMesh(const TileTerrain& terrain, int chunk, int step);   // step: 2, 4 or 8 samples

struct ChunkWish {
  int chunk = 0;
  int step = 2;
  double distance = 0;  // metres from the eye
};
std::vector<ChunkWish> lodQueue(const TileTerrain& terrain, float3 eye);  // nearest first

struct RebuildBudget {
  double (*clock)() = nullptr;  // seconds
  double seconds = -1;          // negative: as much as a frame can spare
};
using ChunkSink = std::function<void(int chunk, MeshData mesh)>;
// Makes the pieces that are out of date or have the wrong detail. Always some, so that it comes to an end.
// Answers how many.
int rebuildChunks(TileTerrain& terrain, float3 eye, const RebuildBudget& budget, const ChunkSink& sink);

// A band that lies along points of the view, with a colour for each.
MeshData roadRibbon(const std::vector<float3>& points, float width, const std::vector<float3>& colours,
                    bool loop);
MeshData ringMarkers(const std::vector<float3>& points, float radius, float thickness, float3 colour);

}  // namespace pv::tile
