/*
 * Turns flat float records into textured triangle meshes, one for each pair of group and material.
 * buildStructureMeshes checks a record, finds or makes its mesh and lets a Shape append vertices
 * and triangles as the record's kind demands. Positions are relative to an origin that all meshes
 * of a group share. Since many records go into one mesh, every face asks for the next free vertex
 * number before it adds its own vertices.
 */
#include <cmath>
#include <map>
#include <span>

#include "pv/stage/structures.h"

namespace pv {
namespace {

constexpr double pi = 3.14159265358979;

double3 operator+(double3 a, double3 b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
double3 operator*(double3 a, double s) {
  return {a.x * s, a.y * s, a.z * s};
}
double3 operator-(double3 a, double3 b) {
  return a + b * -1;
}
double dot(double3 a, double3 b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
double3 cross(double3 a, double3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// A vector without length comes back as it is, which avoids a division by zero.
double3 unit(double3 v) {
  const double length = std::sqrt(dot(v, v));
  return length > 0 ? v * (1 / length) : v;
}

enum Kind { cylinder = 1, walls = 2, panel = 3, strip = 4, ground = 5 };  // all others are boxes

// One record of the package.
class Record {
 public:
  // Only looks at the caller's floats, so they must outlive the record and number at least
  // structureBoxFloats.
  explicit Record(const float* floats) : floats_(floats, structureBoxFloats) {}

  // A file may hold anything, also what cannot become a whole number.
  bool sound() const {
    for (const float value : floats_) {
      if (!std::isfinite(value)) return false;
    }
    // Material, kind and group are later cast to integers, which is undefined for a float beyond
    // the integer's range. The limit is checked here so that the casts need no check of their own.
    for (const std::size_t i : {12u, 13u, 14u}) {
      if (std::abs(floats_[i]) > 1e6f) return false;
    }
    return true;
  }
  // Counts in threes: vector(3) is floats 9 to 11, the last before the material.
  double3 vector(std::size_t i) const { return {floats_[3 * i], floats_[3 * i + 1], floats_[3 * i + 2]}; }
  std::int32_t material() const { return static_cast<std::int32_t>(floats_[12]); }
  int kind() const { return static_cast<int>(floats_[13]); }
  std::int32_t group() const { return static_cast<std::int32_t>(floats_[14]); }
  double uOffset() const { return floats_[15]; }

 private:
  std::span<const float> floats_;
};

// Adds the shapes of one record to its mesh.
class Shape {
 public:
  // Reads the record as centre, two axes and half sizes; the third axis is the cross product of
  // the first two, so the three are right-handed. The axes also serve as normals and are not
  // normalised here. The mesh's origin must be set beforehand, as the centre is made relative to
  // it. Free quads use the same four vectors as corners and ignore these fields.
  Shape(const Record& record, StructureMesh& mesh, double tile, double stagger)
      : record_(record),
        mesh_(mesh),
        tile_(tile),
        stagger_(stagger),
        centre_(record.vector(0) - mesh.origin),
        axes_{record.vector(1), record.vector(2), cross(record.vector(1), record.vector(2))},
        half_{record.vector(3).x, record.vector(3).y, record.vector(3).z} {}

  void add() {
    switch (record_.kind()) {
      case cylinder:
        return addCylinder();
      case walls:
        return addWalls();
      case panel:
        return addPanel();
      case strip:
      case ground:
        return addFreeQuad();
      default:
        return addBox();
    }
  }

 private:
  std::uint32_t next() const { return static_cast<std::uint32_t>(mesh_.positions.size() / 3); }
  void vertex(double3 position, double3 normal, double u, double v) {
    mesh_.positions.insert(mesh_.positions.end(), {position.x, position.y, position.z});
    mesh_.normals.insert(mesh_.normals.end(), {normal.x, normal.y, normal.z});
    mesh_.uvs.insert(mesh_.uvs.end(), {u, v});
  }
  void triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    mesh_.indices.insert(mesh_.indices.end(), {a, b, c});
  }
  // Expects four vertices in a row, in order round the edge.
  void quad(std::uint32_t v) {
    triangle(v, v + 1, v + 2);
    triangle(v, v + 2, v + 3);
  }

  void addBox() {
    // The first two axes span the face and the third is the one it looks along.
    constexpr int faces[][3] = {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}};
    constexpr int corners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (const auto& [m, n, k] : faces) {
      const int l = half_[n] > half_[m] ? n : m,
                s = l == m ? n : m;  // the texture runs along the longer side
      for (const double side : {1.0, -1.0}) {
        const std::uint32_t v = next();
        const double3 normal = axes_[k] * side;
        for (const auto& [a, b] : corners) {
          const double along = a * half_[l], across = b * half_[s];
          vertex(centre_ + axes_[l] * along + axes_[s] * across + normal * half_[k], normal,
                 (along + stagger_) / tile_, across / tile_);
        }
        // Swapping the two spanning axes mirrors the corners, and so does going to the opposite
        // side. The test finds out which way they run, so that the triangles are counterclockwise
        // seen from outside.
        if (dot(cross(axes_[l], axes_[s]), normal) > 0) {
          quad(v);
        } else {
          triangle(v, v + 2, v + 1);
          triangle(v, v + 3, v + 2);
        }
      }
    }
  }

  // An eight-sided prism along the first axis, with the second half size as its radius.
  void addCylinder() {
    const double3 end = axes_[0] * half_[0];
    const double radius = half_[1];
    const auto outward = [&](int j) {
      return axes_[1] * std::cos(j * pi / 4) + axes_[2] * std::sin(j * pi / 4);
    };
    const std::uint32_t side = next();
    // Nine columns for eight sides: the last stands where the first does but carries the u of a
    // full turn. Sharing the first would run the whole texture backwards over the last side.
    for (int j = 0; j <= 8; ++j) {
      const double u = (j * pi / 4 * radius + stagger_) / tile_;
      const double3 d = outward(j);
      vertex(centre_ - end + d * radius, d, u, -half_[0] / tile_);
      vertex(centre_ + end + d * radius, d, u, half_[0] / tile_);
    }
    for (std::uint32_t v = side; v < side + 16; v += 2) {
      triangle(v, v + 2, v + 1);
      triangle(v + 2, v + 3, v + 1);
    }
    // The caps have vertices of their own because their normals point along the axis, not
    // outwards.
    for (const double s : {-1.0, 1.0}) {
      const std::uint32_t middle = next();
      vertex(centre_ + end * s, axes_[0] * s, stagger_ / tile_, 0);
      for (int j = 0; j < 8; ++j) {
        vertex(centre_ + end * s + outward(j) * radius, axes_[0] * s,
               (stagger_ + radius * std::cos(j * pi / 4)) / tile_, radius * std::sin(j * pi / 4) / tile_);
      }
      for (std::uint32_t j = 0; j < 8; ++j) {
        // The remainder closes the ring: after the eighth rim vertex comes the first again. The
        // order is swapped between the two ends so that both face outwards.
        const std::uint32_t a = middle + 1 + j, b = middle + 1 + (j + 1) % 8;
        triangle(middle, s > 0 ? a : b, s > 0 ? b : a);
      }
    }
  }

  // Four sides without top or bottom. The texture is measured from the foot, where v is 1: with a
  // tile of 6, a wall 6 high reaches 0 at its top. Each side starts again at the record's own
  // offset.
  void addWalls() {
    constexpr int corners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (const int q : {0, 2}) {
      const int h = 2 - q;
      for (const double s : {1.0, -1.0}) {
        const std::uint32_t v = next();
        // Reverses the run along the wall where needed, so that all four sides face outwards and
        // quad needs no test as in addBox.
        const double turn = q == 0 ? -s : s;
        for (const auto& [a, b] : corners) {
          vertex(centre_ + axes_[q] * (s * half_[q]) + axes_[h] * (turn * a * half_[h]) +
                     axes_[1] * (b * half_[1]),
                 axes_[q] * s, (half_[h] * (a + 1) + record_.uOffset()) / tile_,
                 1 - (b + 1) * half_[1] / tile_);
        }
        quad(v);
      }
    }
  }

  // One face, seen from the side of the third axis. Its texture fills the height exactly once
  // whatever the tile, and repeats only along the width: half width 3, offset 1 and tile 2 give u
  // from 0.5 to 3.5.
  void addPanel() {
    const std::uint32_t v = next();
    const double w = half_[0], h = half_[1];
    const double corners[][2] = {{-w, -h}, {w, -h}, {w, h}, {-w, h}};
    for (const auto& [x, y] : corners) {
      vertex(centre_ + axes_[0] * x + axes_[1] * y, axes_[2], (x + record_.uOffset() + w) / tile_,
             (h - y) / (2 * h));
    }
    quad(v);
  }

  void addFreeQuad() {
    const std::uint32_t v = next();
    const double3 q[] = {record_.vector(0), record_.vector(1), record_.vector(2), record_.vector(3)};
    // The cross product of the diagonals gives a usable normal even if the four corners do not lie
    // in one plane.
    const double3 normal = unit(cross(q[2] - q[0], q[3] - q[1]));
    // From the middle of the first edge to the middle of the opposite one; its length sets how far
    // a strip's texture runs. Offset 3, length 5 and tile 2 give u from 1.5 to 4.
    const double3 along = (q[2] + q[3] - (q[0] + q[1])) * 0.5;
    const double begin = record_.uOffset() / tile_, end = begin + std::sqrt(dot(along, along)) / tile_;
    const double stripUv[][2] = {{begin, 0}, {begin, 1}, {end, 1}, {end, 0}};
    for (int i = 0; i < 4; ++i) {
      const bool strips = record_.kind() == strip;
      // Ground takes its texture from x and z before the origin is subtracted, so pieces with the
      // same tile size continue each other's pattern, even across groups.
      vertex(q[i] - mesh_.origin, normal, strips ? stripUv[i][0] : q[i].x / tile_,
             strips ? stripUv[i][1] : q[i].z / tile_);
    }
    quad(v);
  }

  const Record& record_;
  StructureMesh& mesh_;
  double tile_, stagger_;
  double3 centre_, axes_[3];
  double half_[3];
};

}  // namespace

std::vector<StructureMesh> buildStructureMeshes(std::span<const float> boxes,
                                                std::span<const double> tileSizes) {
  std::map<std::int32_t, double3> origins;
  std::map<std::pair<std::int32_t, std::int32_t>, StructureMesh> meshes;  // by group and material
  // The whole-number division leaves out an incomplete record at the end.
  for (std::size_t i = 0; i < boxes.size() / structureBoxFloats; ++i) {
    const Record record(&boxes[i * structureBoxFloats]);
    if (!record.sound()) continue;
    const std::int32_t group = record.group(), material = record.material();
    const double3 at = record.vector(0);
    const double3 rounded = {std::floor(at.x + 0.5), std::floor(at.y + 0.5), std::floor(at.z + 0.5)};
    // The first sound record of a group sets the origin for all its materials; later ones find it
    // already there. A first position of (10.6, 0.2, -3.4) gives (11, 0, -3).
    const double3 origin = origins.try_emplace(group, rounded).first->second;
    StructureMesh& mesh = meshes[{group, material}];
    mesh.group = group, mesh.material = material, mesh.origin = origin;
    // A material outside the table keeps its mesh and gets a tile size of 2.
    const bool known = material >= 0 && static_cast<std::size_t>(material) < tileSizes.size();
    const double tile = known ? tileSizes[static_cast<std::size_t>(material)] : 2;
    // Neighbours of one material would otherwise show the same stones.
    const double stagger = std::fmod(static_cast<double>(i) * 0.6180339887, 1) * tile;
    Shape(record, mesh, tile, stagger).add();
  }
  std::vector<StructureMesh> sorted;
  // The map hands out its entries by group, then by material, so the result's order does not
  // depend on that of the records.
  for (auto& entry : meshes) sorted.push_back(std::move(entry.second));
  return sorted;
}

}  // namespace pv
