#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/stage/scene.h"

// Meshes and pictures as a package holds them. The large arrays stay where they are: the records are views
// that keep the package's bytes alive.
namespace pv {

struct PackSection;

using Notes = std::vector<std::string>;

ByteView sectionView(const PackSection& section);
// RGBA8 texels of the whole section, whose entry says width and height under these keys. None, with a note,
// when it is too short for them or they make no sense.
std::optional<RawPicture> pictureView(const Pack& pack, const std::string& name, const char* width,
                                      const char* height, Notes& notes);

// Takes the sections "PREFIX/NAME" of one mesh. What is missing, too short or of another type makes the mesh
// incomplete; the members still ask for the rest.
class MeshSections {
 public:
  MeshSections(const Pack& pack, std::string prefix) : pack_(pack), prefix_(std::move(prefix)) {}

  ByteView positions(std::string_view name);  // first: says how many vertices the others must have
  IndexView indices(std::string_view name);
  // With at least so many elements a vertex; null when there is none.
  const PackSection* attribute(std::string_view name, std::uint64_t perVertex);
  std::vector<float> floats(std::string_view name, std::uint64_t perVertex);
  ByteView view(std::string_view name, std::string_view type, std::uint64_t perVertex);

  std::uint64_t vertexCount() const { return vertexCount_; }
  bool complete(Notes& notes) const;  // notes the first section that was no good

 private:
  const PackSection* section(std::string_view name) const;
  void miss(std::string_view name);

  const Pack& pack_;
  std::string prefix_;
  std::uint64_t vertexCount_ = 0;
  std::string missing_;
};

std::optional<TileMesh> loadTileMesh(const Pack& pack, const std::string& prefix, Notes& notes);
std::optional<RoadMesh> loadRoadMesh(const Pack& pack, const std::string& prefix, Notes& notes);
std::optional<CobbleMesh> loadCobbleMesh(const Pack& pack, const std::string& prefix, Notes& notes);
std::optional<Drape> loadDrapeMesh(const Pack& pack, const std::string& prefix, Notes& notes);

}  // namespace pv
