#include "pv/stage/mesh_builder.h"

#include "pv/stage/scene.h"
#include "support.h"

namespace {

TEST(mesh_builder, becomesAMeshOfTheStage) {
  pv::MeshBuilder builder;
  EXPECT_FALSE(builder.finish("empty"));
  const auto stripes = [&](std::uint32_t vertices) {
    for (std::uint32_t i = 0; i < vertices; ++i) {
      builder.add({static_cast<float>(i), 0, 0}, {0, 1, 0}, pv::vertexColour({2, 0.5f, -1}));
    }
    builder.triangle(0, 1, vertices - 1);
    return *builder.finish("stripes", {1000, 0, 0});
  };
  const pv::TileMesh small = stripes(65535);
  EXPECT_FALSE(small.indices.wide);
  EXPECT_EQ(small.indices.at(2), 65534u);
  EXPECT_EQ(pv::readAt<pv::float3>(small.positions, 7), (pv::float3{1007, 0, 0}));
  EXPECT_EQ(pv::readAt<std::uint32_t>(small.colours, 7), 0xff007fffu);
  EXPECT_EQ(pv::readAt<std::uint32_t>(small.splat, 65534), 0xffu);
  EXPECT_EQ(small.uvs.bytes, 65535u * 4);
  const pv::TileMesh large = stripes(70000);
  EXPECT_TRUE(large.indices.wide);
  EXPECT_EQ(large.indices.at(2), 69999u);
  EXPECT_TRUE(builder.positions.empty());
}

}  // namespace
