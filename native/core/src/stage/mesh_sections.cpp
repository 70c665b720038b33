/*
 * Builds tile, road, cobble and drape meshes, and pictures, from the named sections of a package.
 * Each loader makes one MeshSections, asks it for the positions first, because they set the vertex
 * count that attributes are measured against, and then for the rest. Failures are only remembered
 * on the way; complete turns the first into a note, and the loader then gives up the mesh.
 * Sections already in the wanted form are passed on as views, others are converted into arrays of
 * their own.
 */
#include "mesh_sections.h"

#include <limits>

#include "pv/stage/triangles.h"
#include "pv/world/pack.h"

namespace pv {
namespace {

constexpr std::int64_t largestSide = 16384;

// 0 to 1 in all of T's range.
template <typename T>
std::vector<T> normalised(const std::vector<float>& values) {
  std::vector<T> out;
  out.reserve(values.size());
  for (const float value : values) {
    // Written so that a NaN fails the comparison and becomes 1; it must not reach the cast. The
    // cast cuts off the fraction: 0.5 becomes 127 in 8 bits and 32767 in 16.
    const float held = value < 1 ? value : 1;  // also when it is no number
    out.push_back(static_cast<T>((held > 0 ? held : 0) * std::numeric_limits<T>::max()));
  }
  return out;
}

ByteView opaqueColours(const PackSection& section, std::uint64_t vertices) {
  const auto rgb = section.type == "u8" ? section.bytes() : normalised<std::uint8_t>(section.toFloats());
  // Filling with 255 sets the alpha, and the loop writes only the other three. Vertex 2 reads rgb
  // from 6 and writes rgba from 8, leaving 11 alone. The section must hold three values a vertex,
  // which the caller checks through attribute.
  std::vector<std::uint8_t> rgba(4 * vertices, 255);
  for (std::size_t i = 0; i < vertices; ++i) {
    for (std::size_t k = 0; k < 3; ++k) rgba[4 * i + k] = rgb[3 * i + k];
  }
  return ownBytes(std::move(rgba));
}

}  // namespace

ByteView sectionView(const PackSection& section) {
  return {reinterpret_cast<const std::byte*>(section.data), section.byteCount(), section.owner};
}

std::optional<RawPicture> pictureView(const Pack& pack, const std::string& name, const char* width,
                                      const char* height, Notes& notes) {
  const PackSection* section = pack.find(name);
  // An absent section is no fault and gets no note.
  if (!section) return std::nullopt;
  const std::int64_t w = section->entry[width].asInt().value_or(0);
  const std::int64_t h = section->entry[height].asInt().value_or(0);
  const bool sane = w >= 1 && h >= 1 && w <= largestSide && h <= largestSide;
  // The sides are checked first, so the product is worked out only for sane ones. At most it is
  // 16384 x 16384 x 4, or 2^30. A missing side counts as 0 and is refused.
  if (!sane || section->byteCount() < static_cast<std::uint64_t>(w * h * 4)) {
    notes.push_back(name + " was left out: it holds no picture of " + std::to_string(w) + " x " +
                    std::to_string(h));
    return std::nullopt;
  }
  return RawPicture{sectionView(*section), static_cast<std::int32_t>(w), static_cast<std::int32_t>(h)};
}

// --- the sections of one mesh ---

const PackSection* MeshSections::section(std::string_view name) const {
  return pack_.find(prefix_ + "/" + std::string(name));
}

void MeshSections::miss(std::string_view name) {
  // Keeps the first name only, so the order in which a loader asks decides which section the note
  // blames.
  if (missing_.empty()) missing_ = name;
}

ByteView MeshSections::positions(std::string_view name) {
  const PackSection* found = section(name);
  if (found && found->type == "f32") vertexCount_ = static_cast<std::uint64_t>(found->count) / 3;
  // Ask for positions once: the count starts at 0, so a count above 0 here means that the section
  // was found, is f32 and holds a whole vertex. Division rounds down, so 8 floats make 2 vertices.
  if (vertexCount_ > 0) return sectionView(*found);
  miss(name);
  return {};
}

IndexView MeshSections::indices(std::string_view name) {
  const PackSection* found = section(name);
  if (found && found->count > 0 && (found->type == "u16" || found->type == "u32")) {
    return {sectionView(*found), found->type == "u32", found->count};
  }
  miss(name);
  return {};
}

const PackSection* MeshSections::attribute(std::string_view name, std::uint64_t perVertex) {
  const PackSection* found = section(name);
  // Longer sections pass, and a started vertex at the end does not count: 10 values at 3 a vertex
  // serve 3 vertices. perVertex must not be 0.
  if (found && static_cast<std::uint64_t>(found->count) / perVertex >= vertexCount_) return found;
  miss(name);
  return nullptr;
}

std::vector<float> MeshSections::floats(std::string_view name, std::uint64_t perVertex) {
  const PackSection* found = attribute(name, perVertex);
  return found ? found->toFloats() : std::vector<float>();
}

ByteView MeshSections::view(std::string_view name, std::string_view type, std::uint64_t perVertex) {
  const PackSection* found = attribute(name, perVertex);
  if (found && found->type == type) return sectionView(*found);
  // Where attribute has already reported the name, this second report changes nothing.
  miss(name);
  return {};
}

bool MeshSections::complete(Notes& notes) const {
  if (missing_.empty()) return true;
  notes.push_back(prefix_ + " was left out: its section \"" + missing_ +
                  "\" is missing, too short or of another type");
  return false;
}

// --- meshes ---

std::optional<TileMesh> loadTileMesh(const Pack& pack, const std::string& prefix, Notes& notes) {
  MeshSections sections(pack, prefix);
  TileMesh mesh;
  mesh.name = prefix;
  mesh.positions = sections.positions("position");
  mesh.vertexCount = sections.vertexCount();
  mesh.splat = sections.view("splat", "u8", 4);
  mesh.indices = sections.indices("index");
  const PackSection* uv = sections.attribute("uv", 2);
  const PackSection* colour = sections.attribute("color", 3);
  // From here on uv and colour are not null, since attribute reports a miss whenever it returns
  // null.
  if (!sections.complete(notes)) return std::nullopt;

  mesh.uvs = uv->type == "u16" ? sectionView(*uv) : ownBytes(normalised<std::uint16_t>(uv->toFloats()));
  mesh.colours = opaqueColours(*colour, mesh.vertexCount);
  // Asked for after complete, so a missing or unfit normal section does not cost the mesh.
  // smoothNormals then works from the mesh, so positions and indices must be set by now.
  const ByteView normals = sections.view("normal", "f32", 3);
  mesh.normals = normals.empty() ? ownBytes(smoothNormals(mesh)) : normals;
  return mesh;
}

std::optional<RoadMesh> loadRoadMesh(const Pack& pack, const std::string& prefix, Notes& notes) {
  MeshSections sections(pack, prefix);
  RoadMesh mesh;
  mesh.positions = sections.positions("position");
  mesh.vertexCount = sections.vertexCount();
  mesh.uvs = ownBytes(sections.floats("uv", 2));
  // Unlike for tiles, normals are required here: a road without them is left out.
  mesh.normals = sections.view("normal", "f32", 3);
  mesh.indices = sections.indices("index");
  if (!sections.complete(notes)) return std::nullopt;
  return mesh;
}

std::optional<CobbleMesh> loadCobbleMesh(const Pack& pack, const std::string& prefix, Notes& notes) {
  MeshSections sections(pack, prefix);
  CobbleMesh mesh;
  mesh.positions = sections.positions("position");
  mesh.vertexCount = sections.vertexCount();
  mesh.uvs = sections.floats("uv", 2);
  mesh.surf = sections.floats("surf", 1);
  mesh.indices = sections.indices("index");
  // Absent normals are computed below, but a section that is there and too short makes the mesh
  // incomplete.
  const bool hasNormals = pack.find(prefix + "/normal");
  if (hasNormals) mesh.normals = sections.floats("normal", 3);
  if (!sections.complete(notes)) return std::nullopt;

  if (!hasNormals) mesh.normals = smoothNormals(mesh);
  mesh.colours = sections.floats("color", 3);
  // Colours are optional too, as they are asked for after complete. Without them each vertex gets
  // the same grey, three floats of 0.35.
  if (mesh.colours.empty()) mesh.colours.assign(3 * mesh.vertexCount, 0.35f);
  return mesh;
}

std::optional<Drape> loadDrapeMesh(const Pack& pack, const std::string& prefix, Notes& notes) {
  MeshSections sections(pack, prefix);
  Drape mesh;
  // The sections of a drape have plural names, unlike those of the other meshes.
  mesh.positions = sections.positions("positions");
  mesh.vertexCount = sections.vertexCount();
  mesh.uvs = sections.floats("uvs", 2);
  mesh.weights = sections.floats("weights", 1);
  mesh.indices = sections.indices("indices");
  if (!sections.complete(notes)) return std::nullopt;
  return mesh;
}

}  // namespace pv
