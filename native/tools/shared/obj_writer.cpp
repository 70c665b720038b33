#include "shared/obj_writer.h"

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"

namespace tools {

void ObjWriter::add(const pv::TileMesh& mesh) {
  addMesh(mesh.name, mesh.vertexCount, mesh.positions, mesh.colours, mesh.indices);
}

void ObjWriter::add(const pv::RoadMesh& mesh, const std::string& name) {
  addMesh(name, mesh.vertexCount, mesh.positions, {}, mesh.indices);
}

void ObjWriter::addMesh(const std::string& name, std::size_t vertices, const pv::ByteView& positions,
                        const pv::ByteView& colours, const pv::IndexView& indices) {
  text_ += "o " + name + "\n";
  for (std::size_t i = 0; i < vertices; ++i) {
    const pv::float3 p = pv::readAt<pv::float3>(positions, i) - origin_;
    const pv::VertexColour c =
        colours.empty() ? pv::VertexColour{90, 90, 94} : pv::readAt<pv::VertexColour>(colours, i);
    text_ += pv::formatString("v %.3f %.3f %.3f %.3f %.3f %.3f\n", p.x, p.y, p.z, c.red / 255.0,
                              c.green / 255.0, c.blue / 255.0);
  }
  for (std::int64_t i = 0; i + 2 < indices.count; i += 3) {
    const std::size_t a = indices.at(i), b = indices.at(i + 1), c = indices.at(i + 2);
    if (a >= vertices || b >= vertices || c >= vertices) continue;
    text_ += pv::formatString("f %zu %zu %zu\n", vertices_ + a + 1, vertices_ + b + 1, vertices_ + c + 1);
    ++triangles_;
  }
  vertices_ += vertices;
}

bool ObjWriter::write(const std::string& path) const {
  pv::makeParentDirs(path);
  return pv::writeFile(path, text_);
}

}  // namespace tools
