#pragma once
#include <string>

#include "pv/math/vector.h"

namespace pv {
struct ByteView;
struct IndexView;
struct TileMesh;
struct RoadMesh;
}  // namespace pv

namespace tools {

// Writes meshes of a stage as a Wavefront model with colours, which any 3D viewer opens.
class ObjWriter {
 public:
  // Positions are written relative to origin: viewers lose the digits of a place 20 km out.
  explicit ObjWriter(pv::float3 origin) : origin_(origin) {}

  void add(const pv::TileMesh& mesh);
  void add(const pv::RoadMesh& mesh, const std::string& name);

  std::size_t triangles() const { return triangles_; }
  [[nodiscard]] bool write(const std::string& path) const;  // makes missing folders

 private:
  // colours may be empty: grey.
  void addMesh(const std::string& name, std::size_t vertices, const pv::ByteView& positions,
               const pv::ByteView& colours, const pv::IndexView& indices);

  pv::float3 origin_;
  std::string text_;
  std::size_t vertices_ = 0;
  std::size_t triangles_ = 0;
};

}  // namespace tools
