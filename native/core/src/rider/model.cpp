/*
 * Loads a rider and bicycle from a GLB file and prepares them for posing: nodes, animation
 * channels, skins, meshes and one matrix that brings any maker's model into the same frame.
 * loadRiderModel keeps a fixed order, since channels refer to nodes, meshes to skins, and
 * normaliseModel plays the clip on all of them. Parts of the file that do not fit are skipped or
 * get defaults; loading fails when the file cannot be loaded, no mesh is left or the model has no
 * usable size. addLod and makeHeadAttachment later hang further meshes on the same joints.
 */
#include "pv/rider/model.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <utility>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {
namespace {

// The longer horizontal side of the posed model is scaled to this length.
constexpr float bicycleLength = 1.85f;

// Nothing is returned for a value that is missing, no whole number, negative or too large, so a
// result can be used as an index without another check.
std::optional<std::size_t> indexBelow(const Json& value, std::size_t count) {
  const std::int64_t i = value.asInt().value_or(-1);
  if (i < 0 || static_cast<std::uint64_t>(i) >= count) return std::nullopt;
  return static_cast<std::size_t>(i);
}

std::int32_t accessorOf(const Json& value) {
  return toInt32(value.asNumber().value_or(-1));
}

// The array's numbers, or the fallback when it has another length.
template <std::size_t count>
std::array<float, count> numbersOr(const Json& list, std::array<float, count> fallback) {
  if (list.size() != count) return fallback;
  // A single element that is no number keeps its own fallback, and the others are still taken.
  for (std::size_t i = 0; i < count; ++i) fallback[i] = list.at(i).numberOr(fallback[i]);
  return fallback;
}

void readNodes(RiderModel& model) {
  const std::vector<Json>& nodes = model.glb->json()["nodes"].items();
  const std::size_t count = nodes.size();
  model.parent.assign(count, -1);
  for (std::size_t i = 0; i < count; ++i) {
    for (const Json& child : nodes[i]["children"].items()) {
      // If two nodes claim the same child, the later one becomes its parent.
      if (const auto c = indexBelow(child, count)) model.parent[*c] = static_cast<std::int32_t>(i);
    }
    const auto t = numbersOr<3>(nodes[i]["translation"], {0, 0, 0});
    const auto r = numbersOr<4>(nodes[i]["rotation"], {0, 0, 0, 1});
    const auto s = numbersOr<3>(nodes[i]["scale"], {1, 1, 1});
    model.translations.push_back({t[0], t[1], t[2]});
    model.rotations.push_back({r[0], r[1], r[2], r[3]});
    model.scales.push_back({s[0], s[1], s[2]});
  }

  // Turns the parent links into an order in which a parent comes before its children, as poseClip
  // needs. The walk starts from the nodes without a parent and adds a node's children when the
  // node itself is taken, so no recursion is needed however deep the tree is.
  std::vector<std::vector<std::size_t>> children(count);
  std::vector<std::size_t> open;
  for (std::size_t i = count; i-- > 0;) {
    const std::int32_t above = model.parent[i];
    (above < 0 ? open : children[static_cast<std::size_t>(above)]).push_back(i);
  }
  // Two nodes that are each other's child both have a parent, so neither gets into "open" and the
  // walk passes them by. That also keeps it from running for ever.
  std::vector<bool> reached(count);
  while (!open.empty()) {
    const std::size_t node = open.back();
    open.pop_back();
    reached[node] = true;
    model.order.push_back(static_cast<std::int32_t>(node));
    open.insert(open.end(), children[node].begin(), children[node].end());
  }
  for (std::size_t i = 0; i < count; ++i) {  // nodes that hang in a circle, which nobody could walk up
    if (!reached[i]) model.parent[i] = -1;
  }
  model.globals.resize(count);
}

// The largest angle between the keys of one revolution and its first.
float largestTurn(const RiderModel::Channel& channel, float from, float to) {
  std::optional<float4> first;
  float largest = 0;
  for (std::size_t i = 0; i < channel.times.size() && 4 * i + 4 <= channel.values.size(); ++i) {
    if (channel.times[i] < from || channel.times[i] > to) continue;
    const float* v = &channel.values[4 * i];
    if (!first) first = float4{v[0], v[1], v[2], v[3]};
    const float d = first->x * v[0] + first->y * v[1] + first->z * v[2] + first->w * v[3];
    // A quaternion and its negative are the same rotation, hence the absolute value. A quarter
    // turn gives d = 0.7071 and 2 * acos(d) = 1.5708. Rounding can push d just above 1, where acos
    // has no answer.
    largest = std::max(largest, 2 * std::acos(std::min(std::fabs(d), 1.0f)));
  }
  return largest;
}

// Equal neighbours are allowed: the search in sampleChannel needs times that do not fall, not
// times that differ.
bool rises(const std::vector<float>& times) {
  const auto behind = [](float earlier, float later) { return !(earlier <= later); };
  return std::all_of(times.begin(), times.end(), [](float time) { return std::isfinite(time); }) &&
         std::adjacent_find(times.begin(), times.end(), behind) == times.end();
}

// The file's first animation. In it legs and the turning parts of the bicycle play, all else holds still.
void readChannels(RiderModel& model) {
  const Json& json = model.glb->json();
  const Json animation = json["animations"].at(0);
  std::map<std::int32_t, std::vector<float>> read;  // many channels share their times
  // The reference stays valid while more accessors are read, because a std::map does not move its
  // elements when it grows.
  const auto floats = [&](const Json& accessor) -> const std::vector<float>& {
    const auto [found, isNew] = read.try_emplace(accessorOf(accessor));
    if (isNew) found->second = model.glb->floats(found->first);
    return found->second;
  };
  for (const Json& item : animation["channels"].items()) {
    // A sampler that is left out counts as number 0. One that is given but out of range becomes
    // SIZE_MAX, which lies past the end of any list, so it is not mistaken for the first.
    const Json sampler = animation["samplers"].at(
        indexBelow(item["sampler"], animation["samplers"].size()).value_or(item["sampler"] ? SIZE_MAX : 0));
    const auto node = indexBelow(item["target"]["node"], model.parent.size());
    const std::string path = jsonStringOr(item["target"]["path"], "");
    const char* const paths[] = {"translation", "rotation", "scale"};
    const auto known = std::find(std::begin(paths), std::end(paths), path);
    if (!sampler["input"] || !sampler["output"] || !node || known == std::end(paths)) continue;

    RiderModel::Channel channel;
    channel.node = static_cast<std::int32_t>(*node);
    // The position in "paths" becomes the enum value, so the list must keep the order of
    // RiderModel::Path.
    channel.path = static_cast<RiderModel::Path>(known - paths);
    channel.times = floats(sampler["input"]);
    channel.values = floats(sampler["output"]);
    const std::size_t width = channel.path == RiderModel::rotation ? 4 : 3;
    // sampleChannel reads three or four values for each time without a check, and this line is
    // what keeps it inside the list.
    if (channel.times.empty() || channel.values.size() < channel.times.size() * width) continue;
    if (!rises(channel.times)) continue;  // a time could not be found in it

    const std::string name = toLower(jsonStringOr(json["nodes"].at(*node)["name"], ""));
    const auto named = [&](const char* word) { return name.find(word) != std::string::npos; };
    // The name of the node decides what plays. A held channel stays at the first pose of the clip.
    channel.held = !(named("thigh") || named("calf") || named("foot") || named("toe") || named("bicycle"));
    // Wheels and cranks go right round in the clip's second. A bicycle part that stays within 90
    // degrees of its first key merely sways, and is held still like the rest.
    if (channel.path == RiderModel::rotation && named("bicycle") &&
        largestTurn(channel, 2, 3) < std::numbers::pi_v<float> / 2) {
      channel.held = true;
    }
    model.channels.push_back(std::move(channel));
  }
}

// Gives the skins consecutive stretches of one palette: with 60 and 40 joints the bases are 0 and
// 60 and the palette size is 100.
void readSkins(RiderModel& model) {
  std::int32_t joints = 0;
  for (const Json& item : model.glb->json()["skins"].items()) {
    RiderModel::Skin skin;
    skin.paletteBase = joints;
    std::vector<float> binds;
    if (item["inverseBindMatrices"]) binds = model.glb->floats(accessorOf(item["inverseBindMatrices"]));
    for (const Json& joint : item["joints"].items()) {
      const std::size_t at = 16 * skin.joints.size();
      float4x4 bind;
      if (binds.size() >= at + 16) std::copy_n(&binds[at], 16, bind.m.begin());
      // A joint that names no valid node still takes its slot, because vertices count joints by
      // position. writePalette passes over it.
      skin.joints.push_back(toInt32(joint.asNumber().value_or(0)));
      skin.inverseBind.push_back(bind);
    }
    joints += static_cast<std::int32_t>(skin.joints.size());
    model.skins.push_back(std::move(skin));
  }
  // At least one, so that a palette is not empty even in a file without joints.
  model.paletteSize = std::max(1, joints);
}

RiderModel::SkinnedVertex skinnedVertex(const std::vector<float>& joints, const std::vector<float>& weights,
                                        std::size_t i, std::size_t jointCount) {
  RiderModel::SkinnedVertex vertex;
  for (std::size_t k = 0; k < 4; ++k) {
    const float joint = joints[4 * i + k];
    // A joint number outside the skin is left at its default, as it would otherwise point into
    // another skin's stretch or past the palette. The comparison also refuses NaN, which must not
    // be cast.
    if (joint >= 0 && joint < static_cast<float>(jointCount)) {
      vertex.joints[k] = static_cast<std::uint16_t>(joint);
    }
  }
  const float* w = &weights[4 * i];
  const float sum = w[0] + w[1] + w[2] + w[3];
  // Weights have to add up to 1, or the vertex would shrink towards the origin or move away from
  // it: 2, 1, 1, 0 become 0.5, 0.25, 0.25, 0. When the sum is zero the default weights stay.
  if (sum > 0) vertex.weights = float4{w[0], w[1], w[2], w[3]} * (1 / sum);
  return vertex;
}

// Points a bad index at vertex 0 and does not remove it, since removing one would shift the groups
// of three behind it. There must be at least one vertex, which readPrimitive has made sure of.
void keepInside(std::vector<std::uint32_t>& indices, std::size_t vertexCount) {
  for (std::uint32_t& index : indices) {
    if (index >= vertexCount) index = 0;
  }
}

std::optional<RiderModel::Mesh> readPrimitive(const GLB& glb, const Json& primitive,
                                              const RiderModel::Skin& skin) {
  const Json attributes = primitive["attributes"];
  if (!attributes["POSITION"] || !attributes["JOINTS_0"] || !attributes["WEIGHTS_0"]) return std::nullopt;
  const auto floats = [&](const char* name) {
    return attributes[name] ? glb.floats(accessorOf(attributes[name])) : std::vector<float>();
  };
  const std::vector<float> positions = floats("POSITION"), normals = floats("NORMAL"),
                           uvs = floats("TEXCOORD_0"), joints = floats("JOINTS_0"),
                           weights = floats("WEIGHTS_0");
  const std::size_t count = positions.size() / 3;
  // Joints and weights are read for each vertex without further checks, so a primitive with too
  // few of them is refused whole. Missing normals and texture coordinates are harmless and keep
  // defaults.
  if (count == 0 || joints.size() < 4 * count || weights.size() < 4 * count) return std::nullopt;

  RiderModel::Mesh mesh;
  mesh.vertices.reserve(count);
  for (std::size_t i = 0; i < count; ++i) {
    RiderModel::SkinnedVertex vertex = skinnedVertex(joints, weights, i, skin.joints.size());
    vertex.position = {positions[3 * i], positions[3 * i + 1], positions[3 * i + 2]};
    vertex.normal = {0, 1, 0};
    if (normals.size() >= 3 * i + 3) vertex.normal = {normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]};
    if (uvs.size() >= 2 * i + 2) vertex.uv = {uvs[2 * i], uvs[2 * i + 1]};
    mesh.vertices.push_back(vertex);
  }
  if (primitive["indices"]) {
    mesh.indices = glb.indices(accessorOf(primitive["indices"]));
    keepInside(mesh.indices, count);
  } else {
    // Without an index list the vertices are drawn in the order they stand in.
    for (std::size_t i = 0; i < count; ++i) mesh.indices.push_back(static_cast<std::uint32_t>(i));
  }
  mesh.material = glb.material(primitive["material"] ? accessorOf(primitive["material"]) : -1);
  mesh.material.blend = false;  // a rider is never seen through
  mesh.paletteBase = skin.paletteBase;
  return mesh;
}

// All meshes of a file that follow one of the model's skins.
std::vector<RiderModel::Mesh> readMeshes(const RiderModel& model, const GLB& glb, bool needIndices,
                                         std::int32_t& triangles) {
  std::vector<RiderModel::Mesh> meshes;
  const Json& json = glb.json();
  // One allowance for the whole file. A primitive's count is asked before its data is read, and
  // one that is too large is passed over while smaller ones after it may still fit. A mesh used by
  // two nodes counts twice.
  std::int64_t left = GLB::mostVertices;
  triangles = 0;
  for (const Json& node : json["nodes"].items()) {
    // The skin number is looked up in the model, not in the file being read, so a file for a
    // coarser level has to list its skins in the same order.
    const auto skin = indexBelow(node["skin"], model.skins.size());
    const auto at = indexBelow(node["mesh"], json["meshes"].size());
    if (!skin || !at) continue;
    for (const Json& primitive : json["meshes"].at(*at)["primitives"].items()) {
      if (needIndices && !primitive["indices"]) continue;
      const std::int64_t asked = glb.verticesOf(primitive);
      if (asked > left) continue;
      left -= asked;
      std::optional<RiderModel::Mesh> mesh = readPrimitive(glb, primitive, model.skins[*skin]);
      if (!mesh || (needIndices && mesh->indices.empty())) continue;
      triangles += static_cast<std::int32_t>(mesh->indices.size() / 3);
      meshes.push_back(std::move(*mesh));
    }
  }
  return meshes;
}

// Every rider file into one frame, however its maker has turned and scaled it.
bool normaliseModel(RiderModel& model) {
  // Measures the model as it looks at the start of the clip, since the raw vertex positions may
  // lie quite differently from the posed ones. Each vertex is skinned here on the processor to
  // find the box around them all.
  const std::vector<float4x4> palette = model.clipPalette(0);
  float3 low = {1e30f, 1e30f, 1e30f}, high = -low;
  for (const RiderModel::Mesh& mesh : model.meshes) {
    for (const RiderModel::SkinnedVertex& v : mesh.vertices) {
      const float weights[] = {v.weights.x, v.weights.y, v.weights.z, v.weights.w};
      float3 p;
      for (std::size_t k = 0; k < 4; ++k) {
        const auto joint = static_cast<std::size_t>(mesh.paletteBase) + v.joints[k];
        if (weights[k] > 0) p += transformPoint(palette[joint], v.position) * weights[k];
      }
      low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
      high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
  }
  const float wide = high.x - low.x, deep = high.z - low.z, size = std::max(wide, deep);
  // Written so that NaN fails too. Without any vertices "high" stays below "low", the size is
  // negative and the model is refused.
  if (!(size > 0 && std::isfinite(size))) return false;
  // A model 185 units long gets the scale 0.01.
  const float s = bicycleLength / size, pi = std::numbers::pi_v<float>;
  float4x4 placed;
  placed[0] = placed[5] = placed[10] = s;
  // These three put the middle of the box at x = 0 and z = 0 and its lowest point at y = 0, so the
  // wheels stand on the ground.
  placed[12] = -s * (low.x + high.x) / 2;
  placed[13] = -s * low.y;
  placed[14] = -s * (low.z + high.z) / 2;
  // Brings the length of the bicycle onto the x axis: half a turn if it already lies there, a
  // quarter turn if it lies along z. The turn is applied after the centring, so the middle stays
  // in place.
  const float4 turn = quatFromAxisAngle({0, 1, 0}, wide >= deep ? pi : pi / 2);
  model.normalise = multiply(rotationFromQuaternion(turn), placed);
  return true;
}

void findHelmet(RiderModel& model) {
  for (const RiderModel::Mesh& mesh : model.meshes) {
    if (mesh.material.name != "hat") continue;
    const RiderModel::SkinnedVertex& v = mesh.vertices[0];
    const float weights[] = {v.weights.x, v.weights.y, v.weights.z, v.weights.w};
    // The joint with the largest weight on the helmet's first vertex is taken for the head.
    // readPrimitive lets no mesh without vertices through, so there is a first one.
    model.headJoint = v.joints[static_cast<std::size_t>(std::max_element(weights, weights + 4) - weights)];
    model.headPaletteBase = mesh.paletteBase;
    return;
  }
}

}  // namespace

std::unique_ptr<RiderModel> loadRiderModel(const std::string& path) {
  auto model = std::make_unique<RiderModel>();
  model->glb = GLB::load(path);
  if (!model->glb) return nullptr;
  readNodes(*model);
  readChannels(*model);
  readSkins(*model);
  model->meshes = readMeshes(*model, *model->glb, false, model->triangles);
  // A missing helmet does not stop loading, as findHelmet then simply leaves the head fields
  // alone.
  if (model->meshes.empty() || !normaliseModel(*model)) return nullptr;
  findHelmet(*model);
  return model;
}

// Adds a coarser set of meshes that is moved by this model's palette, which is why the file must
// have as many skins and nodes. On failure the model is unchanged; on success lods and
// lodTriangles grow together, so one index fits both.
bool RiderModel::addLod(const std::string& path) {
  const std::shared_ptr<const GLB> file = GLB::load(path);
  if (!file || file->json()["skins"].size() != skins.size() || file->json()["nodes"].size() != parent.size())
    return false;
  std::int32_t count = 0;
  std::vector<Mesh> level = readMeshes(*this, *file, true, count);
  if (level.empty()) return false;
  lods.push_back(std::move(level));
  lodTriangles.push_back(count);
  return true;
}

std::unique_ptr<RiderModel::Attachment> RiderModel::makeHeadAttachment(const std::string& path) const {
  if (headJoint < 0) return nullptr;
  auto hair = std::make_unique<Attachment>();
  hair->glb = GLB::load(path);
  if (!hair->glb) return nullptr;
  std::vector<GLB::Mesh> parts = hair->glb->meshes();
  if (parts.empty()) return nullptr;
  // The first mesh of the file is the one that is used; any others are left out.
  GLB::Mesh& first = parts[0];
  hair->material = std::move(first.material);
  hair->material.blend = true;
  hair->paletteBase = headPaletteBase;
  hair->indices = std::move(first.indices);
  for (const GLB::Vertex& from : first.vertices) {
    SkinnedVertex vertex;
    vertex.position = from.position;
    vertex.normal = from.normal;
    vertex.uv = from.uv;
    // The whole attachment hangs on the head joint and moves as one stiff piece. The weights are
    // not set here, so they are the defaults of SkinnedVertex.
    vertex.joints[0] = static_cast<std::uint16_t>(headJoint);
    hair->vertices.push_back(vertex);
  }
  return hair;
}

// The rig measures the head angle from the ground, while steerTilt is measured from the vertical:
// 73 degrees become 17, both in radians.
BikeGeometry RiderModel::bikeGeometry() const {
  return {.rearRadius = rigMap.rearRadius,
          .frontRadius = rigMap.frontRadius,
          .wheelbase = rigMap.wheelbase,
          .steerTilt = std::numbers::pi / 2 - rigMap.headAngle,
          .tyreHalfWidth = rigMap.tyreHalfWidth};
}

}  // namespace pv
