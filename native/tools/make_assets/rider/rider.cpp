/*
 * Draws the rider and the bicycle at four levels of detail and writes each as a skinned GLB file.
 * For each level the pieces come first; then the skeleton becomes nodes and a skin, and each piece
 * joins the primitive of its material. Pictures painted from the finest level also go into the
 * coarser files. Joint numbers tie this together: a joint has the same number in the skeleton, the
 * nodes and the skin, so vertices can refer to it directly.
 */
#include <stdexcept>

#include "make_assets/rider/clip.h"
#include "make_assets/rider/garments.h"
#include "make_assets/rider/hair.h"
#include "make_assets/rider/helmets.h"
#include "make_assets/rider/paints.h"
#include "make_assets/rider/rig_map.h"
#include "pv/base/file.h"
#include "pv/rider/model.h"
#include "shared/glb_writer.h"

namespace rider {
namespace {

// Finest first, in step with the file names in makeRider, which uses one index for both. Only the
// first level is fine(): .013 lies below .02, .045 does not.
constexpr Detail levels[] = {
    {.spacing = .013f, .body = 40, .small = 16, .tube = 12, .hoop = 96, .spokes = 20, .smallParts = true},
    {.spacing = .045f, .body = 16, .small = 8, .tube = 6, .hoop = 40, .spokes = 20, .smallParts = true},
    {.spacing = .3f, .body = 7, .small = 4, .tube = 3, .hoop = 20, .spokes = 8, .smallParts = false},
    {.spacing = .5f, .body = 5, .small = 3, .tube = 3, .hoop = 12, .spokes = 0, .smallParts = false}};

float areaOf(const Surface& surface) {
  const std::vector<std::uint32_t> corners = trianglesOf(surface);
  float area = 0;
  for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
    const pv::float3 &a = surface.positions[corners[i]], &b = surface.positions[corners[i + 1]],
                     &c = surface.positions[corners[i + 2]];
    area += pv::length(pv::cross(b - a, c - a)) / 2;
  }
  return area;
}

// The last level is for riders that are no higher than a thumbnail: of the bicycle they need wheels, frame
// and bars.
void leaveOutSmall(Pieces& pieces) {
  // Measured over the piece's whole surface: a tube 8 cm round and 40 cm long has .032 and goes,
  // at 50 cm it has .040 and stays.
  constexpr float seen = .035f;  // square metres
  std::erase_if(pieces, [](const Piece& piece) {
    return piece.material == Material::bicycle && areaOf(piece.surface) < seen;
  });
}

void append(tools::GlbPrimitive& to, const Piece& piece) {
  const Surface& s = piece.surface;
  // Taken before a vertex is added: pieces of one material share a primitive, so this piece's
  // triangles must be shifted past the vertices already there.
  const auto first = static_cast<std::uint32_t>(to.positions.size());
  const std::size_t columns = s.columns();
  for (std::size_t row = 0; row < s.rows.size(); ++row) {
    for (std::size_t column = 0; column < columns; ++column) {
      const std::size_t i = row * columns + column;
      to.positions.push_back(toFile(s.positions[i]));
      to.normals.push_back(toFile(s.normals[i]));
      // A moved piece is set back to where it was drawn, or unwrap would look up the wrong part of
      // the picture.
      to.uvs.push_back(piece.unwrap ? piece.unwrap(s.positions[i] - piece.moved, s.normals[i])
                                    : piece.chart.at(s.uv(row, column)));
      const Hold& hold = piece.holds[i];
      for (const int joint : {hold.first, hold.second, hold.third, 0})
        to.joints.push_back(static_cast<std::uint8_t>(joint));
      // The weights add up to 1: share .25 and thirdShare .2 give .6, .2 and .2. The fourth place
      // is filled with joint 0 at weight 0.
      const float rest = 1 - hold.thirdShare;
      to.weights.push_back({rest * (1 - hold.share), rest * hold.share, hold.thirdShare, 0});
    }
  }
  for (const std::uint32_t index : trianglesOf(s)) to.indices.push_back(first + index);
}

tools::GlbModel assemble(const Pieces& pieces, const std::vector<pv::Bytes>& pictures) {
  tools::GlbModel model;
  tools::GlbSkin skin;
  for (const JointPlace& joint : skeleton()) {
    const pv::float3 above = joint.parent < 0 ? pv::float3{} : placeOf(joint.parent);
    model.nodes.push_back({joint.name, joint.parent, toFile(joint.place - above)});
    pv::float4x4 bind;
    const pv::float3 place = toFile(joint.place);
    // A node's place counts from its parent, but the inverse bind undoes the joint's place in the
    // whole model. Joints at rest have no turn, so a shift is enough.
    bind[12] = -place.x, bind[13] = -place.y, bind[14] = -place.z;
    skin.joints.push_back(static_cast<int>(skin.joints.size()));
    skin.inverseBinds.push_back(bind);
  }
  model.skins.push_back(std::move(skin));
  model.animations.push_back(pedallingClip());
  model.nodes[root].mesh = model.nodes[root].skin = 0;
  model.images = pictures;
  model.meshes.push_back({"rider", std::vector<tools::GlbPrimitive>(materialNames.size())});
  for (std::size_t i = 0; i < materialNames.size(); ++i) {
    tools::GlbMaterial material;
    material.name = materialNames[i];
    // Pictures go to materials by position, so materials without one must stand last in the enum.
    if (i < pictures.size()) {
      material.image = static_cast<int>(i);
    } else {
      material.colour = {.012f, .014f, .018f, 1};
    }
    model.materials.push_back(material);
    model.meshes[0].primitives[i].material = static_cast<int>(i);
  }
  for (const Piece& piece : pieces)
    append(model.meshes[0].primitives[static_cast<std::size_t>(piece.material)], piece);
  return model;
}

// Binds the map to the model before writing it, so a map that the program refuses stops the run
// and does not reach the disk.
void writeRigMap(const std::string& folder, const std::string& file) {
  const std::unique_ptr<pv::RiderModel> model = pv::loadRiderModel(file);
  if (!model) throw std::runtime_error("the program cannot read " + file);
  const pv::Json map = rigMap(*model);
  if (!pv::bindRigMap(*model, map)) throw std::runtime_error("the rider's rig: " + model->rigError);
  if (!pv::writeFile(pv::joinPath(folder, "rider-rig.json"), map.dump(1)))
    throw std::runtime_error("cannot write the rig map to " + folder);
}

}  // namespace
}  // namespace rider

void makeRider(const std::string& folder) {
  std::vector<pv::Bytes> pictures;
  const char* const names[] = {"cyclist.glb", "cyclist-lod1.glb", "cyclist-lod2.glb", "cyclist-lod3.glb"};
  std::vector<rider::Pieces> levels(std::size(names));
  for (std::size_t level = 0; level < std::size(names); ++level) {
    rider::Pieces& pieces = levels[level];
    rider::addBody(pieces, rider::levels[level]);
    rider::addBicycle(pieces, rider::levels[level]);
    if (level + 1 == std::size(names)) rider::leaveOutSmall(pieces);
    if (level == 0) pictures = rider::paintPictures(pieces);
    tools::writeGlb(pv::joinPath(folder, names[level]), rider::assemble(pieces, pictures));
  }
  // Reads the finest file back, so it must follow the loop.
  rider::writeRigMap(folder, pv::joinPath(folder, names[0]));
  rider::writeGarments(pv::joinPath(folder, "apparel"), levels);
  rider::writeHair(pv::joinPath(folder, "hair"));
  rider::writeHelmets(pv::joinPath(folder, "helmets"));
}
