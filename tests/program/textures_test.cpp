#include "picture/textures.h"

#include <gtest/gtest.h>

#include "gpu_support.h"
#include "support.h"

using platform::gpu::Format;

namespace {

std::span<const std::uint8_t> bytesOf(const std::string& picture) {
  return {reinterpret_cast<const std::uint8_t*>(picture.data()), picture.size()};
}

}  // namespace

// Two renderers side by side, one with and one without compression, must not take over each other's textures.
TEST(textures, compressedPicturesAreKeptOnDiskAndApartFromPlainOnes) {
  const support::TemporaryHome home;
  const std::vector<std::uint8_t> pixels(16 * 16 * 4, 200);
  const std::string picture = pv::encodePng(16, 16, pixels.data());
  pvw::RenderLog log;
  log.gpu = support::gpuDevice();
  const auto load = [&](pvw::TextureStore& store) {
    return store.fromImage("textures_test", bytesOf(picture), pvw::TextureStore::Content::colour);
  };
  {
    pvw::TextureStore compressing(log), plain(log);
    compressing.compressInto(home.file("bc"));
    const auto compressed = load(compressing), whole = load(plain);
    ASSERT_TRUE(compressed && whole);
    EXPECT_EQ(compressed->format, Format::bc7Srgb);
    EXPECT_EQ(compressed->levels, 5u);
    EXPECT_EQ(whole->format, Format::rgba8Srgb);
    EXPECT_LT(compressing.bytes() * 3, plain.bytes());
  }
  pvw::sharedTextures().clear();
  pvw::TextureStore next(log);
  next.compressInto(home.file("bc"));
  EXPECT_TRUE(load(next));
  EXPECT_EQ(next.cacheStats().cached, 1u);
  EXPECT_TRUE(log.warnings.empty());
}

TEST(textures, theReasonStandsBehindAMissingOne) {
  const support::TemporaryHome home;
  pvw::RenderLog log;
  pvw::TextureStore store(log);
  pv::FolderFiles files(home.path());
  EXPECT_FALSE(store.byPath({}, files, "/textures/bark.png", pvw::TextureStore::Content::colour,
                            pvw::TextureStore::Need::required));
  EXPECT_EQ(log.errors, std::vector<std::string>{"texture not loaded: /textures/bark.png (no such file)"});
}
