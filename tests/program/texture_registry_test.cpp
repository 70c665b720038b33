#include "picture/texture_registry.h"

#include "gpu_support.h"
#include "support.h"

namespace {

platform::gpu::Texture texture() {
  platform::gpu::Texture made;
  EXPECT_EQ(support::gpuDevice().makeTexture({.name = "shared"}, made), 0u);
  return made;
}

TEST(texture_registry, sharesFilesAndForgetsWhatNobodyUses) {
  pvw::TextureRegistry registry;
  const platform::gpu::Device& device = support::gpuDevice();
  auto tree = texture();
  registry.publish("rgba|/tree.png", "/tree.png", device, tree, 10);
  registry.publish("rgba|#canopy", "#canopy", device, texture(), 10);
  registry.publish("rgba|", "", device, texture(), 10);
  EXPECT_EQ(registry.size(), 1u);
  EXPECT_EQ(registry.find("rgba|/tree.png", device).texture, tree);
  EXPECT_FALSE(registry.find("bc|/tree.png", device).texture);
  EXPECT_FALSE(registry.find("rgba|/tree.png", {}).texture);  // made by another device

  tree = nullptr;
  const auto rock = texture();
  registry.publish("rgba|/rock.png", "/rock.png", device, rock, 10);
  EXPECT_FALSE(registry.find("rgba|/tree.png", device).texture);
  EXPECT_EQ(registry.size(), 1u);
}

}  // namespace
