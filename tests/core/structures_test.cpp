/*
 * Turns records of 16 numbers into meshes with buildStructureMeshes and checks their winding,
 * texture coordinates and grouping. The last test writes such records into a pack together with a
 * JSON description and reads them back with readVenue, which either gives a whole venue or an
 * empty one.
 */
#include "pv/stage/structures.h"

#include <cmath>

#include "pv/world/pack.h"
#include "shared/pack_writer.h"
#include "support.h"

namespace {

using Floats = std::vector<float>;

// Centre, two axes, half extents, then material, kind, group, u offset.
Floats record(float kind, float material = 0, float group = 0, Floats half = {2, 1, 0.5f}) {
  // The first axis points along z, so with the usual half extents the box is 4 m long in that
  // direction. Kind is number 13, which the tests read again.
  return {10.4f, 2.5f, -3.5f, 0, 0, 1, 0, 1, 0, half[0], half[1], half[2], material, kind, group, 0};
}
// A quad 4 m long and 2 m wide that lies on the ground, its upper side up.
Floats lyingQuad(float kind) {
  // Here the first twelve numbers are four corners, not a centre with axes and extents: (0, 1, 0),
  // (0, 1, 2), (4, 1, 2) and (4, 1, 0).
  return {0, 1, 0, 0, 1, 2, 4, 1, 2, 4, 1, 0, 0, kind, 0, 0};
}

TEST(structures, everyTriangleFacesTheWayItsNormalsSay) {
  const struct {
    Floats box;
    // A box of kind 0 has 24 vertices and not 8, since each of its six sides needs its own
    // normals.
    std::size_t vertices, triangles;
  } shapes[] = {{record(0), 24, 12}, {record(1), 36, 32},  {record(2), 16, 8},  {record(3), 4, 2},
                {record(7), 24, 12}, {lyingQuad(4), 4, 2}, {lyingQuad(5), 4, 2}};
  // How many metres one repeat of the texture covers, by the number of the material.
  const double tiles[] = {2.0};
  for (const auto& shape : shapes) {
    SCOPED_TRACE(shape.box[13]);
    const auto meshes = pv::buildStructureMeshes(shape.box, tiles);
    ASSERT_EQ(meshes.size(), 1u);
    const pv::StructureMesh& mesh = meshes[0];
    EXPECT_EQ(mesh.positions.size(), 3 * shape.vertices);
    EXPECT_EQ(mesh.uvs.size(), 2 * shape.vertices);
    ASSERT_EQ(mesh.indices.size(), 3 * shape.triangles);
    const auto vector = [](const std::vector<double>& from, std::uint32_t i) {
      return pv::float3{static_cast<float>(from[3 * i]), static_cast<float>(from[3 * i + 1]),
                        static_cast<float>(from[3 * i + 2])};
    };
    for (std::size_t t = 0; t < mesh.indices.size(); t += 3) {
      const std::uint32_t* corner = &mesh.indices[t];
      const pv::float3 a = vector(mesh.positions, corner[0]);
      // The cross product points to the side from which the corners run counterclockwise. It has
      // to agree with the normals of all three corners, and a triangle without area fails too, as
      // its product is zero.
      const pv::float3 face =
          cross(vector(mesh.positions, corner[1]) - a, vector(mesh.positions, corner[2]) - a);
      for (int k = 0; k < 3; ++k) EXPECT_GT(dot(face, vector(mesh.normals, corner[k])), 0) << t;
    }
  }
}

TEST(structures, texturesKeepTheirSizeInMetres) {
  const double tiles[] = {2.0};
  Floats two = record(0);
  const Floats second = record(0);
  two.insert(two.end(), second.begin(), second.end());
  const auto boxes = pv::buildStructureMeshes(two, tiles);
  ASSERT_EQ(boxes.size(), 1u);
  // Two boxes of 12 triangles with three corners each, merged into one mesh because material and
  // group are the same.
  EXPECT_EQ(boxes[0].indices.size(), 72u);
  EXPECT_EQ(boxes[0].origin.x, 10);
  // From a centre at -3.5; std::round would give -4.
  EXPECT_EQ(boxes[0].origin.z, -3);
  EXPECT_NEAR(boxes[0].uvs[2] - boxes[0].uvs[0], 2, 1e-9);          // 4 m along the longer side
  // The 24 vertices of the first box take 48 numbers, so this is the first coordinate of the
  // second. Equal boxes would otherwise show the same piece of the texture.
  EXPECT_NEAR(boxes[0].uvs[48] - boxes[0].uvs[0], 0.618034, 1e-6);  // the next box begins elsewhere

  const auto along = pv::buildStructureMeshes(lyingQuad(4), tiles)[0].uvs;
  // The sides of 4 m and 2 m, divided by the 2 m of a repeat.
  EXPECT_EQ(along, (std::vector<double>{0, 0, 0, 1, 2, 1, 2, 0}));
  const auto onGround = pv::buildStructureMeshes(lyingQuad(5), tiles)[0].uvs;
  EXPECT_EQ(onGround, (std::vector<double>{0, 0, 0, 1, 2, 1, 2, 0}));
}

TEST(structures, recordsThatMakeNoSenseAreLeftOutAndGroupsStayApart) {
  Floats all;
  // The first two records are sound. The others have a material that is no number, a group too
  // large for an integer, and an endless side; converting the first two of these to an integer
  // would be undefined.
  for (const Floats& box : {record(0, 64, 0), record(0, 0, 1), record(0, NAN), record(0, 0, 1e30f),
                            record(0, 0, 0, {INFINITY, 1, 1})}) {
    all.insert(all.end(), box.begin(), box.end());
  }
  // No texture sizes are given, and the sound records still have to become meshes.
  const auto meshes = pv::buildStructureMeshes(all, {});
  ASSERT_EQ(meshes.size(), 2u);
  EXPECT_EQ(meshes[0].material, 64);
  EXPECT_EQ(meshes[1].group, 1);
}

TEST(structures, aVenueIsReadWithItsMaterialsOrNotAtAll) {
  const auto venueOf = [](const char* meta) {
    tools::PackWriter writer;
    Floats boxes = record(0, 1);
    // The eight extra numbers are zeros and must not become a second mesh.
    boxes.resize(24);  // half a record more
    writer.add("venue/boxes", boxes);
    writer.addJson("venue/meta", pv::Json::parse(std::string_view(meta)));
    // The opened pack is gone when this returns, so the venue has to own its data.
    return pv::readVenue(*writer.open());
  };
  const pv::VenueData venue = venueOf(R"({"format": "pelvantir-venue/1", "groups": [{"d": 1999.5}],
      "materials": [{}, {"tint": 16711680, "casts": 0, "cutout": true, "tileM": 0}]})");
  ASSERT_EQ(venue.meshes.size(), 1u);
  EXPECT_EQ(venue.groups, (std::vector<double>{1999.5}));
  // An empty material casts a shadow and has no cutout.
  EXPECT_TRUE(venue.materials[0].casts && !venue.materials[0].cutout);
  EXPECT_TRUE(!venue.materials[1].casts && venue.materials[1].cutout);
  // 16711680 is 0xff0000: full red, no green, no blue.
  EXPECT_EQ(venue.materials[1].tint, (pv::float3{1, 0, 0}));
  // Texture coordinates are divided by this size, so a 0 is replaced by 2.
  EXPECT_EQ(venue.materials[1].tileM, 2);
  // No format, another version, and records of 12 numbers instead of 16. None of them throws.
  for (const char* refused :
       {"{}", R"({"format": "pelvantir-venue/2"})", R"({"format": "pelvantir-venue/1", "stride": 12})"}) {
    EXPECT_TRUE(venueOf(refused).format.empty()) << refused;
    EXPECT_TRUE(venueOf(refused).meshes.empty()) << refused;
  }
}

}  // namespace
