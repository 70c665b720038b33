/*
 * Reads binary glTF models from memory. fromBytes checks the head, parses the JSON chunk and keeps
 * a view of the binary chunk; the other methods look things up in these two and change neither.
 * meshes brings them together: worldMatrices places the nodes, floats and indices unpack the
 * accessors, and the result is triangle lists in world space. Offsets and counts from the JSON are
 * held against the binary chunk before data is read, and one that does not fit gives zeros or an
 * empty result, not an error.
 */
#include "pv/base/glb.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <optional>
#include <utility>

#include "pv/base/file.h"

namespace pv {
namespace {

constexpr std::uint32_t magic = 0x46546C67;      // "glTF"
constexpr std::uint32_t jsonChunk = 0x4E4F534A;  // "JSON"
// A crafted file may state any count; an ordinary one never has more elements than bytes.
constexpr std::int64_t countWithoutData = 1'000'000;

// Copied, since p need not be aligned. The bytes are taken in the order of the machine, which has
// to be little-endian as glTF is.
std::uint32_t u32(const std::uint8_t* p) {
  std::uint32_t value;
  std::memcpy(&value, p, 4);
  return value;
}

std::int64_t integer(const Json& value, std::int64_t fallback) {
  return value.asInt().value_or(fallback);
}

// The item that an integer member names, or null.
Json itemAt(const Json& list, const Json& index) {
  // A missing or negative index ends as null, so lookups can be chained without a check at each
  // step.
  const std::int64_t i = integer(index, -1);
  return i < 0 ? Json() : list.at(static_cast<std::size_t>(i));
}

std::int32_t indexOf(const Json& value) {
  // Clamped before it is narrowed: 4294967296 would otherwise become 0, a valid index.
  return static_cast<std::int32_t>(std::clamp<std::int64_t>(integer(value, -1), -1, INT32_MAX));
}

std::size_t componentsOf(const Json& accessor) {
  const std::string type = jsonStringOr(accessor["type"], "");
  if (type == "VEC2") return 2;
  if (type == "VEC3") return 3;
  if (type == "VEC4") return 4;
  if (type == "MAT4") return 16;
  // SCALAR ends here, as does a type that is missing.
  return 1;
}

// Has to agree with the types that floats unpacks: layoutOf checks the range with this size, and a
// wider read would run past it.
std::int64_t componentSize(std::int64_t type) {
  if (type == 5120 || type == 5121) return 1;
  if (type == 5122 || type == 5123) return 2;
  return 4;
}

// Where the elements of an accessor lie in the binary chunk.
struct Layout {
  std::int64_t offset = 0, stride = 0;
};

// None unless count elements of size bytes all lie inside the chunk.
std::optional<Layout> layoutOf(const Json& json, const Json& accessor, std::int64_t count, std::int64_t size,
                               std::size_t chunk) {
  const Json view = itemAt(json["bufferViews"], accessor["bufferView"]);
  const auto available = static_cast<std::int64_t>(chunk);
  const std::int64_t viewOffset = integer(view["byteOffset"], 0);
  const std::int64_t ownOffset = integer(accessor["byteOffset"], 0);
  // Without a stride of their own the elements lie back to back.
  const std::int64_t stride = integer(view["byteStride"], size);
  // Each offset is checked before it is subtracted, so no difference falls below zero and no sum
  // of huge offsets is formed.
  if (viewOffset < 0 || ownOffset < 0 || stride < 0 || viewOffset > available) return std::nullopt;
  if (ownOffset > available - viewOffset) return std::nullopt;
  const std::int64_t rest = available - viewOffset - ownOffset;
  // With 96 bytes left, elements of 12 and a stride of 16, (96 - 12) / 16 = 5 steps fit, so 6
  // elements pass and 7 do not. Dividing avoids a product that could overflow. A stride of 0 reads
  // the same element again and again, so one has to fit.
  if (size > rest || (stride > 0 && count - 1 > (rest - size) / stride)) return std::nullopt;
  return Layout{viewOffset + ownOffset, stride};
}

// How the numbers of an accessor lie: elements of so many components, stride bytes apart.
struct Packed {
  const std::uint8_t* first;
  std::int64_t count, stride;
  std::size_t components;
};

// The target needs room for count * components floats; they are written without gaps, whatever the
// stride. Values are copied out because an element may lie at any address.
template <typename T, typename Convert>
void unpack(const Packed& from, float* to, Convert convert) {
  const std::uint8_t* element = from.first;
  for (std::int64_t i = 0; i < from.count; ++i, element += from.stride) {
    for (std::size_t c = 0; c < from.components; ++c) {
      T value;
      std::memcpy(&value, element + c * sizeof(T), sizeof(T));
      *to++ = convert(value);
    }
  }
}

template <typename T>
void unpackIntegers(const Packed& from, float* to, bool normalised) {
  constexpr auto largest = static_cast<float>(std::numeric_limits<T>::max());
  if (normalised) {
    // Signed types reach one further down than up: -128 / 127 is about -1.008 and is raised to -1.
    unpack<T>(from, to, [](T value) { return std::max(static_cast<float>(value) / largest, -1.0f); });
  } else {
    unpack<T>(from, to, [](T value) { return static_cast<float>(value); });
  }
}

void unpackFloats(const Packed& from, float* to) {
  const std::size_t size = from.components * sizeof(float);
  // Without gaps between the elements one copy does for the whole block.
  if (from.stride == static_cast<std::int64_t>(size)) {
    std::memcpy(to, from.first, size * static_cast<std::size_t>(from.count));
  } else {
    unpack<float>(from, to, [](float value) { return value; });
  }
}

// Carries normals: the transposed inverse of the upper left block, or zeros when it has none.
struct NormalMatrix {
  float3 columns[3];
  float3 operator*(float3 v) const { return columns[0] * v.x + columns[1] * v.y + columns[2] * v.z; }
};

// Plain transformation would tilt normals under uneven scale. With x scaled by 2 the determinant
// is 2 and the columns become (0.5, 0, 0), (0, 1, 0) and (0, 0, 1), so a normal leans away from x
// as the surface does.
NormalMatrix normalMatrix(const float4x4& m) {
  const float3 a = {m[0], m[1], m[2]}, b = {m[4], m[5], m[6]}, c = {m[8], m[9], m[10]};
  const float determinant = dot(a, cross(b, c));
  // Written as a negation so that NaN also ends here.
  if (!(std::fabs(determinant) > 1e-20f)) return {};
  const float inverse = 1 / determinant;
  return {{cross(b, c) * inverse, cross(c, a) * inverse, cross(a, b) * inverse}};
}

}  // namespace

// Null both for a file that cannot be read and for one that fromBytes refuses.
std::shared_ptr<const GLB> GLB::load(const std::string& path) {
  Bytes bytes;
  return readFile(path, bytes) ? fromBytes(std::move(bytes)) : nullptr;
}

std::shared_ptr<const GLB> GLB::fromBytes(std::vector<std::uint8_t> bytes) {
  // The size comes first: the reads at 0, 12 and 16 and the subtraction of 20 below rely on it.
  if (bytes.size() <= 28 || u32(&bytes[0]) != magic || u32(&bytes[16]) != jsonChunk) return nullptr;
  const std::size_t length = u32(&bytes[12]);
  if (length > bytes.size() - 20) return nullptr;
  Json json = Json::parse(&bytes[20], length);
  if (json.type() != Json::Object) return nullptr;

  std::shared_ptr<GLB> model(new GLB);
  model->json_ = std::move(json);
  // Moved into the model before bin_ is set, because bin_ points into these bytes and lasts as
  // long as they do.
  model->bytes_ = std::move(bytes);
  const auto& all = model->bytes_;
  // The JSON starts at 20 and the next chunk has a head of 8 bytes. For a JSON of 100 bytes the
  // stated size stands at 120 and the data starts at 128. Without room for that head bin_ stays
  // empty.
  if (all.size() >= length + 28) {
    const std::size_t stated = u32(&all[20 + length]);
    // A size beyond the end of the file is cut to what is there.
    model->bin_ = {all.data() + length + 28, std::min(stated, all.size() - length - 28)};
  }
  return model;
}

// Keeps a stated count from taking memory without bound. With a chunk of 500 bytes, 1,000,000
// elements still pass and 1,000,001 count as 0; a chunk of 3,000,000 bytes allows as many
// elements.
std::int64_t GLB::countOf(const Json& accessor) const {
  const std::int64_t count = std::max<std::int64_t>(integer(accessor["count"], 0), 0);
  return count > std::max(static_cast<std::int64_t>(bin_.size()), countWithoutData) ? 0 : count;
}

// An estimate for the budget in meshes, made before anything is unpacked. The largest claim
// counts: 600 indices stand for 100 vertices, but with 300 positions the answer is 300.
std::int64_t GLB::verticesOf(const Json& primitive) const {
  constexpr std::int64_t indicesOfVertex = 6;  // about, in a closed surface
  const Json attributes = primitive["attributes"];
  std::int64_t most = countOf(itemAt(json_["accessors"], primitive["indices"])) / indicesOfVertex;
  for (const char* name : {"POSITION", "NORMAL", "TEXCOORD_0", "JOINTS_0", "WEIGHTS_0"}) {
    most = std::max(most, countOf(itemAt(json_["accessors"], attributes[name])));
  }
  return most;
}

std::vector<float> GLB::floats(std::int32_t index) const {
  if (index < 0) return {};
  const Json accessor = json_["accessors"].at(static_cast<std::size_t>(index));
  const std::int64_t count = countOf(accessor);
  const std::size_t components = componentsOf(accessor);
  std::vector<float> out(static_cast<std::size_t>(count) * components);
  // An accessor without a view stands for zeros in glTF, and out is already filled with them.
  if (count == 0 || !accessor["bufferView"].asInt()) return out;

  const std::int64_t type = integer(accessor["componentType"], 5126);
  const auto size = static_cast<std::size_t>(componentSize(type));
  const bool normalised = accessor["normalized"].asBool().value_or(false);
  const auto layout =
      layoutOf(json_, accessor, count, static_cast<std::int64_t>(size * components), bin_.size());
  if (!layout) return out;
  const Packed from = {bin_.data() + layout->offset, count, layout->stride, components};
  switch (type) {
    case 5120:
      unpackIntegers<std::int8_t>(from, out.data(), normalised);
      break;
    case 5121:
      unpackIntegers<std::uint8_t>(from, out.data(), normalised);
      break;
    case 5122:
      unpackIntegers<std::int16_t>(from, out.data(), normalised);
      break;
    case 5123:
      unpackIntegers<std::uint16_t>(from, out.data(), normalised);
      break;
    case 5125:
      // Passed as false: 32-bit integers keep their value whatever the accessor says.
      unpackIntegers<std::uint32_t>(from, out.data(), false);
      break;
    default:
      // Also takes unknown types, for which componentSize has counted the four bytes of a float.
      unpackFloats(from, out.data());
  }
  return out;
}

std::vector<std::uint32_t> GLB::indices(std::int32_t index) const {
  if (index < 0) return {};
  const Json accessor = json_["accessors"].at(static_cast<std::size_t>(index));
  const std::int64_t count = countOf(accessor);
  std::vector<std::uint32_t> out(static_cast<std::size_t>(count));
  if (count == 0 || !accessor["bufferView"].asInt()) return out;

  const std::int64_t type = integer(accessor["componentType"], 5125);
  // Types other than these two are read as 32 bits.
  const std::size_t size = type == 5121 ? 1 : type == 5123 ? 2 : 4;
  const auto layout = layoutOf(json_, accessor, count, static_cast<std::int64_t>(size), bin_.size());
  if (!layout) return out;
  const std::uint8_t* element = bin_.data() + layout->offset;
  for (std::uint32_t& value : out) {
    // One or two bytes fill the low end of a value that starts as 0, so the upper bytes need no
    // clearing on a little-endian machine.
    std::memcpy(&value, element, size);
    element += layout->stride;
  }
  return out;
}

// The span points into the model and must not outlive it.
std::span<const std::uint8_t> GLB::imageBytes(std::int32_t image) const {
  if (image < 0) return {};
  const Json range =
      itemAt(json_["bufferViews"], json_["images"].at(static_cast<std::size_t>(image))["bufferView"]);
  const std::int64_t offset = integer(range["byteOffset"], 0), length = integer(range["byteLength"], 0);
  const auto available = static_cast<std::int64_t>(bin_.size());
  // The offset is checked before the subtraction, and the length is compared without adding the
  // two, which could overflow.
  if (length <= 0 || offset < 0 || offset > available || length > available - offset) return {};
  return bin_.subspan(static_cast<std::size_t>(offset), static_cast<std::size_t>(length));
}

float4x4 GLB::localMatrix(const Json& node) {
  const auto matrix = jsonFloats(node["matrix"]);
  // A full matrix goes before the separate parts. A part with the wrong number of values counts as
  // missing and leaves the node unmoved, unturned or unscaled.
  if (matrix.size() == 16) {
    float4x4 out;
    std::copy(matrix.begin(), matrix.end(), out.m.begin());
    return out;
  }
  const auto t = jsonFloats(node["translation"]), r = jsonFloats(node["rotation"]),
             s = jsonFloats(node["scale"]);
  return composeTRS(t.size() == 3 ? float3{t[0], t[1], t[2]} : float3{},
                    r.size() == 4 ? float4{r[0], r[1], r[2], r[3]} : float4{0, 0, 0, 1},
                    s.size() == 3 ? float3{s[0], s[1], s[2]} : float3{1, 1, 1});
}

// Walks from the roots of the scene with a list of waiting nodes instead of recursion, so a deep
// tree cannot use up the stack. Nodes that the walk does not reach keep a default matrix.
std::vector<float4x4> GLB::worldMatrices() const {
  const Json nodes = json_["nodes"];
  std::vector<float4x4> world(nodes.size());
  std::vector<std::pair<std::size_t, float4x4>> waiting;
  const auto add = [&](const Json& index, const float4x4& parent) {
    const std::int64_t i = integer(index, -1);
    if (i >= 0 && static_cast<std::size_t>(i) < nodes.size()) {
      waiting.emplace_back(static_cast<std::size_t>(i), parent);
    }
  };
  const Json scene = json_["scene"];
  // A file that names no scene gets its first.
  const Json roots = itemAt(json_["scenes"], scene.asInt() ? scene : Json(0))["nodes"];
  // Added backwards, since the walk takes from the end and so meets the first root first.
  for (std::size_t i = roots.size(); i-- > 0;) add(roots.at(i), {});
  // The limit ends the walk of a file whose nodes form a circle.
  for (std::size_t left = 4 * nodes.size() + 16; left > 0 && !waiting.empty(); --left) {
    // A copy, not a reference: pop_back and the additions below would leave a reference dangling.
    const auto [index, parent] = waiting.back();
    waiting.pop_back();
    const Json node = nodes.at(index);
    // The parent's matrix was complete when this node was added. A node reached twice keeps the
    // later result.
    world[index] = multiply(parent, localMatrix(node));
    const Json children = node["children"];
    for (const Json& child : children.items()) add(child, world[index]);
  }
  return world;
}

GLB::Material GLB::material(std::int32_t index) const {
  Material out;
  if (index < 0) return out;
  const Json material = json_["materials"].at(static_cast<std::size_t>(index));
  out.name = jsonStringOr(material["name"], "");
  const Json pbr = material["pbrMetallicRoughness"];
  const auto colour = jsonFloats(pbr["baseColorFactor"]);
  if (colour.size() == 4) out.baseColor = {colour[0], colour[1], colour[2], colour[3]};
  out.doubleSided = material["doubleSided"].asBool().value_or(false);
  // MASK counts as blending too, not just BLEND.
  out.blend = jsonStringOr(material["alphaMode"], "OPAQUE") != "OPAQUE";
  const Json texture = itemAt(json_["textures"], pbr["baseColorTexture"]["index"]);
  const Json webp = texture["extensions"]["EXT_texture_webp"]["source"];
  // The WebP image is preferred where the texture names one; otherwise its ordinary source is
  // used.
  const std::int32_t image = indexOf(webp.asInt() ? webp : texture["source"]);
  // Set only when the image has bytes in the binary chunk, so an image kept elsewhere leaves the
  // default.
  if (!imageBytes(image).empty()) out.image = image;
  return out;
}

// An empty name takes the nodes of the whole file, including those outside the scene. Otherwise
// the name has to match exactly, and children of a matching node are not taken along.
std::vector<GLB::Mesh> GLB::meshes(std::string_view nodeName) const {
  std::vector<Mesh> out;
  const auto world = worldMatrices();
  const Json nodes = json_["nodes"];
  // One budget for the whole call, so many nodes that share a large mesh cannot multiply it
  // without end.
  std::int64_t left = mostVertices;
  for (std::size_t i = 0; i < world.size(); ++i) {
    const Json node = nodes.at(i);
    if (!nodeName.empty() && node["name"].asString() != nodeName) continue;
    const NormalMatrix toNormal = normalMatrix(world[i]);
    const Json primitives = itemAt(json_["meshes"], node["mesh"])["primitives"];
    for (const Json& primitive : primitives.items()) {
      const Json attributes = primitive["attributes"];
      // A missing mode means triangles in glTF; lines, points, strips and fans are passed over.
      if (!attributes["POSITION"].asInt() || integer(primitive["mode"], 4) != 4) continue;
      const std::int64_t asked = verticesOf(primitive);
      // Skipped, not ended: with 100 left, a part of 150 is dropped and a later one of 80 still
      // fits.
      if (asked > left) continue;
      left -= asked;
      const auto positions = floats(indexOf(attributes["POSITION"]));
      const auto normals = floats(indexOf(attributes["NORMAL"]));
      const auto uvs = floats(indexOf(attributes["TEXCOORD_0"]));
      Mesh flat;
      flat.vertices.resize(positions.size() / 3);
      for (std::size_t j = 0; j < flat.vertices.size(); ++j) {
        Vertex& vertex = flat.vertices[j];
        const float4 at =
            transform(world[i], {positions[3 * j], positions[3 * j + 1], positions[3 * j + 2], 1});
        vertex.position = {at.x, at.y, at.z};
        vertex.normal = {0, 1, 0};
        // The file may have fewer normals than positions, or none. Vertices without one keep the
        // upward normal set above.
        if (normals.size() >= 3 * (j + 1)) {
          // The matrix changes lengths as well, hence the normalising.
          vertex.normal =
              normalize(toNormal * float3{normals[3 * j], normals[3 * j + 1], normals[3 * j + 2]});
        }
        if (uvs.size() >= 2 * (j + 1)) vertex.uv = {uvs[2 * j], uvs[2 * j + 1]};
      }
      if (primitive["indices"].asInt()) {
        flat.indices = indices(indexOf(primitive["indices"]));
      } else {
        // Without indices the vertices form triangles in the order they come.
        flat.indices.resize(flat.vertices.size());
        for (std::size_t j = 0; j < flat.indices.size(); ++j) flat.indices[j] = static_cast<std::uint32_t>(j);
      }
      for (std::uint32_t& index : flat.indices) {
        // Whoever uses the mesh may rely on its indices lying inside the vertex list. With 300
        // vertices an index of 300 becomes 0, which may spoil the triangle but reads nothing
        // beyond the list.
        if (index >= flat.vertices.size()) index = 0;
      }
      if (flat.vertices.empty() || flat.indices.empty()) continue;
      flat.material = material(indexOf(primitive["material"]));
      out.push_back(std::move(flat));
    }
  }
  return out;
}

std::vector<float> jsonFloats(const Json& value) {
  std::vector<float> out;
  out.reserve(value.size());
  // What is no number becomes 0 and is not dropped, so the length still tells callers how many
  // items the file had.
  for (const Json& item : value.items()) out.push_back(item.numberOr(0));
  return out;
}

}  // namespace pv
