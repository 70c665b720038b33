#include "shared/glb_writer.h"

#include <algorithm>
#include <cstddef>
#include <stdexcept>

#include "pv/base/json.h"

namespace tools {
namespace {
constexpr int byteType = 5121, shortType = 5123, wordType = 5125, floatType = 5126;

// The file's one buffer with the two lists that describe it.
struct Buffer {
  pv::Bytes bytes;
  pv::Json views = pv::Json::array();
  pv::Json accessors = pv::Json::array();

  int addView(const void* data, std::size_t size) {
    while (bytes.size() % 4 != 0) bytes.push_back(0);
    pv::Json view = pv::Json::object();
    view.set("buffer", 0).set("byteOffset", static_cast<std::int64_t>(bytes.size()));
    view.set("byteLength", static_cast<std::int64_t>(size));
    const auto* from = static_cast<const unsigned char*>(data);
    bytes.insert(bytes.end(), from, from + size);
    views.push(view);
    return static_cast<int>(views.size()) - 1;
  }

  int addAccessor(const void* data, std::size_t size, int component, const char* type, std::size_t count) {
    pv::Json accessor = pv::Json::object();
    accessor.set("bufferView", addView(data, size)).set("componentType", component).set("type", type);
    accessor.set("count", static_cast<std::int64_t>(count));
    accessors.push(accessor);
    return static_cast<int>(accessors.size()) - 1;
  }

  template <typename T>
  int add(const std::vector<T>& values, const char* type) {
    return addAccessor(values.data(), values.size() * sizeof(T), floatType, type, values.size());
  }

  int addPositions(const std::vector<pv::float3>& positions) {
    const int index = add(positions, "VEC3");
    pv::float3 low = positions.empty() ? pv::float3{} : positions[0], high = low;
    for (const pv::float3& p : positions) {
      low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
      high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    pv::Json accessor = accessors.at(static_cast<std::size_t>(index));
    accessor.set("min", pv::Json::array().push(low.x).push(low.y).push(low.z));
    accessor.set("max", pv::Json::array().push(high.x).push(high.y).push(high.z));
    return index;
  }

  int addIndices(const std::vector<std::uint32_t>& indices, std::size_t vertexCount) {
    if (vertexCount > 65535)
      return addAccessor(indices.data(), indices.size() * 4, wordType, "SCALAR", indices.size());
    const std::vector<std::uint16_t> narrow(indices.begin(), indices.end());
    return addAccessor(narrow.data(), narrow.size() * 2, shortType, "SCALAR", narrow.size());
  }
};

pv::Json numbers(const float* values, int count) {
  pv::Json list = pv::Json::array();
  for (int i = 0; i < count; ++i) list.push(values[i]);
  return list;
}

pv::Json nodeList(const GlbModel& model) {
  std::vector<pv::Json> children(model.nodes.size());  // null: copies of one array would share their items
  for (std::size_t i = 0; i < model.nodes.size(); ++i) {
    const int parent = model.nodes[i].parent;
    if (parent >= 0) children[static_cast<std::size_t>(parent)].push(static_cast<int>(i));
  }
  pv::Json list = pv::Json::array();
  for (std::size_t i = 0; i < model.nodes.size(); ++i) {
    const GlbNode& node = model.nodes[i];
    pv::Json out = pv::Json::object();
    out.set("name", node.name);
    const pv::float3 t = node.translation;
    if (!(t == pv::float3{})) out.set("translation", pv::Json::array().push(t.x).push(t.y).push(t.z));
    if (node.mesh >= 0) out.set("mesh", node.mesh);
    if (node.skin >= 0) out.set("skin", node.skin);
    if (children[i].size() > 0) out.set("children", children[i]);
    list.push(out);
  }
  return list;
}

pv::Json meshList(const GlbModel& model, Buffer& buffer) {
  pv::Json list = pv::Json::array();
  for (const GlbMesh& mesh : model.meshes) {
    pv::Json primitives = pv::Json::array();
    for (const GlbPrimitive& part : mesh.primitives) {
      pv::Json attributes = pv::Json::object();
      attributes.set("POSITION", buffer.addPositions(part.positions));
      if (!part.normals.empty()) attributes.set("NORMAL", buffer.add(part.normals, "VEC3"));
      if (!part.uvs.empty()) attributes.set("TEXCOORD_0", buffer.add(part.uvs, "VEC2"));
      if (!part.joints.empty()) {
        attributes.set("JOINTS_0", buffer.addAccessor(part.joints.data(), part.joints.size(), byteType,
                                                      "VEC4", part.joints.size() / 4));
        attributes.set("WEIGHTS_0", buffer.add(part.weights, "VEC4"));
      }
      pv::Json out = pv::Json::object();
      out.set("attributes", attributes)
          .set("indices", buffer.addIndices(part.indices, part.positions.size()));
      if (part.material >= 0) out.set("material", part.material);
      primitives.push(out);
    }
    pv::Json out = pv::Json::object();
    out.set("name", mesh.name).set("primitives", primitives);
    list.push(out);
  }
  return list;
}

pv::Json materialList(const GlbModel& model) {
  pv::Json list = pv::Json::array();
  for (const GlbMaterial& material : model.materials) {
    pv::Json surface = pv::Json::object();
    surface.set("baseColorFactor", numbers(&material.colour.x, 4));
    surface.set("metallicFactor", 0).set("roughnessFactor", 0.9);
    // Every image has a texture of the same number.
    if (material.image >= 0) surface.set("baseColorTexture", pv::Json::object().set("index", material.image));
    pv::Json out = pv::Json::object();
    out.set("name", material.name).set("pbrMetallicRoughness", surface);
    if (material.cutOut) out.set("alphaMode", "MASK").set("alphaCutoff", 0.5);
    if (material.doubleSided) out.set("doubleSided", true);
    list.push(out);
  }
  return list;
}

pv::Json animationList(const GlbModel& model, Buffer& buffer) {
  pv::Json list = pv::Json::array();
  for (const GlbAnimation& animation : model.animations) {
    const int times = buffer.add(animation.times, "SCALAR");
    pv::Json samplers = pv::Json::array(), channels = pv::Json::array();
    for (const GlbChannel& channel : animation.channels) {
      pv::Json sampler = pv::Json::object(), target = pv::Json::object(), out = pv::Json::object();
      sampler.set("input", times).set("output", buffer.add(channel.rotations, "VEC4"));
      sampler.set("interpolation", "LINEAR");
      target.set("node", channel.node).set("path", "rotation");
      out.set("sampler", static_cast<std::int64_t>(samplers.size())).set("target", target);
      samplers.push(sampler);
      channels.push(out);
    }
    pv::Json out = pv::Json::object();
    out.set("name", animation.name).set("samplers", samplers).set("channels", channels);
    list.push(out);
  }
  return list;
}

pv::Json skinList(const GlbModel& model, Buffer& buffer) {
  pv::Json list = pv::Json::array();
  for (const GlbSkin& skin : model.skins) {
    pv::Json joints = pv::Json::array();
    for (int joint : skin.joints) joints.push(joint);
    pv::Json out = pv::Json::object();
    out.set("joints", joints).set("inverseBindMatrices", buffer.add(skin.inverseBinds, "MAT4"));
    list.push(out);
  }
  return list;
}

void setIfFilled(pv::Json& document, const char* key, const pv::Json& list) {
  if (list.size() > 0) document.set(key, list);
}

void appendWord(pv::Bytes& out, std::size_t value) {
  for (int shift = 0; shift < 32; shift += 8) out.push_back(static_cast<unsigned char>(value >> shift & 255));
}

void appendChunk(pv::Bytes& out, std::size_t kind, const void* data, std::size_t size, unsigned char filler) {
  const auto* from = static_cast<const unsigned char*>(data);
  appendWord(out, (size + 3) / 4 * 4);
  appendWord(out, kind);
  out.insert(out.end(), from, from + size);
  while (out.size() % 4 != 0) out.push_back(filler);
}
}  // namespace

pv::Bytes glbBytes(const GlbModel& model) {
  Buffer buffer;
  pv::Json document = pv::Json::object();
  document.set("asset", pv::Json::object().set("version", "2.0"));
  pv::Json roots = pv::Json::array();
  for (std::size_t i = 0; i < model.nodes.size(); ++i) {
    if (model.nodes[i].parent < 0) roots.push(static_cast<int>(i));
  }
  document.set("scene", 0).set("scenes", pv::Json::array().push(pv::Json::object().set("nodes", roots)));
  setIfFilled(document, "nodes", nodeList(model));
  setIfFilled(document, "meshes", meshList(model, buffer));
  setIfFilled(document, "materials", materialList(model));
  setIfFilled(document, "skins", skinList(model, buffer));
  setIfFilled(document, "animations", animationList(model, buffer));
  pv::Json images = pv::Json::array(), textures = pv::Json::array();
  for (const pv::Bytes& image : model.images) {
    const bool png = image.size() > 1 && image[1] == 'P';
    textures.push(pv::Json::object().set("source", static_cast<std::int64_t>(images.size())));
    images.push(pv::Json::object()
                    .set("bufferView", buffer.addView(image.data(), image.size()))
                    .set("mimeType", png ? "image/png" : "image/jpeg"));
  }
  setIfFilled(document, "images", images);
  setIfFilled(document, "textures", textures);
  document.set("accessors", buffer.accessors).set("bufferViews", buffer.views);
  document.set("buffers", pv::Json::array().push(pv::Json::object().set(
                              "byteLength", static_cast<std::int64_t>(buffer.bytes.size()))));

  const std::string text = document.dump();
  pv::Bytes out;
  appendWord(out, 0x46546c67);  // "glTF"
  appendWord(out, 2);
  appendWord(out, 12 + 8 + (text.size() + 3) / 4 * 4 + 8 + (buffer.bytes.size() + 3) / 4 * 4);
  appendChunk(out, 0x4e4f534a, text.data(), text.size(), ' ');
  appendChunk(out, 0x004e4942, buffer.bytes.data(), buffer.bytes.size(), 0);
  return out;
}

void writeGlb(const std::string& path, const GlbModel& model) {
  const pv::Bytes bytes = glbBytes(model);
  pv::makeParentDirs(path);
  if (!pv::writeFile(path, bytes.data(), bytes.size())) throw std::runtime_error("cannot write " + path);
}

}  // namespace tools
