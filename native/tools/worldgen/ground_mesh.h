#pragma once
#include <cstddef>
#include <utility>
#include <vector>

#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// The ground as the program draws it: squares of 1024 m out to the preset's far land, divided finely beside
// the road and coarsely far away. Squares of different size share every vertex of their border, so there are
// no cracks.
class GroundMesh {
 public:
  GroundMesh(const Preset& preset, const Land& land);

  // The height of the drawn surface, which is what plants must stand on. The land's own height outside the
  // mesh.
  float height(double x, double z) const;

  // "bt/IX_IZ" is such a square, without the smaller ones along the road, "rb/N". Answers the number of
  // triangles.
  std::size_t write(tools::PackWriter& pack) const;

 private:
  struct Square {
    int x, z, size;
  };
  using Corner = std::pair<int, int>;
  struct Mesh;

  void divide(const Square& square, std::vector<Square>& out) const;
  void markCorners();
  bool isCorner(int x, int z) const;
  void addEdge(std::vector<Corner>& ring, int x0, int z0, int x1, int z1) const;
  std::vector<Corner> ringOf(const Square& square) const;
  const Square* squareAt(double x, double z) const;

  std::uint32_t addVertex(Mesh& mesh, int x, int z, int size) const;
  void addSquare(Mesh& mesh, const Square& square) const;
  void addMacro(Mesh& mesh) const;
  std::vector<Mesh> meshesOf(std::size_t tile) const;

  const Preset& preset_;
  const Land& land_;
  std::vector<Square> tiles_;
  std::vector<std::vector<Square>> squares_;  // of each tile, in the order in which it was divided
  int x0_ = 0, z0_ = 0, tilesAcross_ = 0, tilesDown_ = 0;
  std::vector<int> tileAt_;    // index in tiles_, −1 for none
  std::vector<bool> corners_;  // one for every even metre
};

}  // namespace worldgen
