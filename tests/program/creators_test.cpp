#include "picture/layers/creators.h"

#include "gpu_support.h"
#include "program/renderer_setup.h"
#include "shared/glb_writer.h"
#include "small_stage.h"
#include "support.h"

namespace {

pvw::Device& withGpu(pvw::Device& device) {
  device.gpu = support::gpuDevice();
  return device;
}

struct creators : testing::Test {
  pvw::Device device;
  pvw::Renderer renderer{withGpu(device)};
  pv::FolderFiles files{"/nowhere"};

  void SetUp() override {
    ASSERT_TRUE(renderer.createPipelines());
    ASSERT_TRUE(renderer.setOutputSize(160, 90));
    ASSERT_TRUE(renderer.uploadWorld(support::smallStage(), files, "", nullptr));
  }

  // The middle of the picture, where the models below stand.
  bool middleIsRed() {
    pvw::PictureSwitches switches = pvw::pictureSwitches({});
    switches.pinned = pvw::PinnedCamera{{-30, 2, 0}, {0, 2, 0}};
    platform::gpu::Commands commands(device.gpu, "test frame");
    pv::Ride ride;
    renderer.renderAlone(commands, ride, switches);
    support::Picture picture;
    EXPECT_TRUE(renderer.readback(commands, picture.rgba, picture.width, picture.height));
    const std::uint8_t* pixel = picture.at(80, 45);
    return pixel[0] > 2 * pixel[1] && pixel[0] > 2 * pixel[2];
  }
};

// A red wall of 8 × 8 m across the road.
std::shared_ptr<const pv::ModelVariant> redWall() {
  pv::GLB::Mesh mesh;
  for (const pv::float3 corner : {pv::float3{0, 0, -4}, {0, 0, 4}, {0, 8, 4}, {0, 8, -4}}) {
    pv::GLB::Vertex& vertex = mesh.vertices.emplace_back();
    vertex.position = corner;
    vertex.normal = {-1, 0, 0};
  }
  mesh.indices = {0, 1, 2, 0, 2, 3};
  mesh.material.baseColor = {0.8f, 0.02f, 0.02f, 1};
  pv::ModelVariant model;
  model.glb = pv::GLB::fromBytes(tools::glbBytes({}));
  model.meshes = {mesh};
  return std::make_shared<const pv::ModelVariant>(std::move(model));
}

pv::CreatorCardBatch cards(const std::string& texture, std::size_t count) {
  return {.texture = texture, .instances = std::vector<pv::CardInstance>(count), .draw = {}};
}

pv::CreatorModelBatch models(std::shared_ptr<const pv::ModelVariant> model, float x) {
  return {.model = std::move(model),
          .instances = {{.position = {x, 0, 0, 1}, .params = {}}},
          .draw = {.a = {}, .b = {}, .tint = {1, 1, 1, 1}, .c = {}, .e = {}}};
}

TEST_F(creators, aHandOverReplacesTheOneBefore) {
  const std::size_t ownCards = renderer.world.cards.size(), ownModels = renderer.world.models.size();
  ASSERT_GT(ownCards, 0u);
  EXPECT_FALSE(middleIsRed());

  const auto wall = redWall();
  pvw::applyCreatorBatches(
      renderer,
      {.models = {models(wall, 0), models(wall, 5)}, .cards = {cards("#crown", 1)}, .objectCount = 3}, files);
  ASSERT_EQ(renderer.world.models.size(), ownModels + 2);
  const pvw::PrimitiveList shared = renderer.world.models[ownModels].primitives;
  EXPECT_EQ(renderer.world.models[ownModels + 1].primitives, shared);
  EXPECT_TRUE(middleIsRed());

  // A picture that is missing takes only its own batch away.
  pvw::applyCreatorBatches(renderer,
                           {.models = {models(wall, -60)},
                            .cards = {cards("#crown", 2), cards("/missing.png", 1), cards("#white", 3)},
                            .objectCount = 7},
                           files);
  ASSERT_EQ(renderer.world.cards.size(), ownCards + 2);
  EXPECT_EQ(renderer.world.cards[ownCards].count, 2u);
  EXPECT_EQ(renderer.world.cards[ownCards + 1].count, 3u);
  ASSERT_EQ(renderer.world.models.size(), ownModels + 1);
  EXPECT_EQ(renderer.world.models[ownModels].primitives, shared);
  EXPECT_EQ(renderer.world.creators.objectCount, 7);
  EXPECT_FALSE(middleIsRed());

  // The next world has rows of its own to keep.
  ASSERT_TRUE(renderer.uploadWorld(support::smallStage(), files, "", nullptr));
  pvw::applyCreatorBatches(renderer, {}, files);
  EXPECT_EQ(renderer.world.cards.size(), ownCards);
  EXPECT_TRUE(renderer.world.models.empty());
}

}  // namespace
