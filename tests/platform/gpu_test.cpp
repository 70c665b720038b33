#include "gpu_support.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

#include "platform/error.h"

using namespace platform::gpu;
using platform::ShaderStage;
using support::gpuDevice;
using support::gpuShader;
using support::Picture;
using support::readPicture;

namespace {

const std::string shaders = R"(
cbuffer DrawCB : register(b2) { float4 place; float4 colour; }
Texture2D<float4> photo : register(t0);
SamplerState sClamp : register(s1);
struct Out { float4 position : SV_Position; float2 uv : TEXCOORD; };

// A rectangle from place.xy to place.zw, in the coordinates of the screen.
Out corner_v(uint id : SV_VertexID) {
  Out o;
  o.uv = float2(id == 1 || id == 2 || id == 4, id == 2 || id == 4 || id == 5);
  o.position = float4(lerp(place.xy, place.zw, o.uv), colour.a, 1);
  o.uv.y = 1 - o.uv.y;
  return o;
}
float4 plain_f(Out i) : SV_Target { return float4(colour.rgb, 1); }
float4 photo_f(Out i) : SV_Target { return photo.Sample(sClamp, i.uv); }
)";

struct Rectangle {
  std::array<float, 4> place = {-1, -1, 1, 1};
  std::array<float, 4> colour = {1, 1, 1, 0};
};

Texture makeTarget(std::uint32_t width, std::uint32_t height, Format format = Format::bgra8,
                   std::uint32_t samples = 1) {
  TextureDesc desc;
  desc.name = "target";
  desc.width = width;
  desc.height = height;
  desc.format = format;
  desc.samples = samples;
  desc.target = true;
  Texture texture;
  EXPECT_EQ(gpuDevice().makeTexture(desc, texture), 0u);
  return texture;
}

Pipeline makePipeline(const std::string& pixel, const DepthState& depth = {}) {
  PipelineDesc desc;
  desc.name = pixel;
  desc.vertex = gpuShader(shaders, "corner_v", ShaderStage::vertex);
  desc.pixel = gpuShader(shaders, pixel, ShaderStage::pixel);
  desc.depth = depth;
  Pipeline pipeline;
  EXPECT_EQ(gpuDevice().makePipeline(desc, pipeline), 0u);
  return pipeline;
}

Buffer makeConstants() {
  Buffer buffer;
  EXPECT_EQ(gpuDevice().makeBuffer({.name = "draw constants", .use = BufferUse::constants, .dynamic = true},
                                   buffer),
            0u);
  return buffer;
}

void expectColour(const Picture& picture, std::uint32_t x, std::uint32_t y, int red, int green, int blue) {
  const std::uint8_t* pixel = picture.at(x, y);
  EXPECT_NEAR(pixel[0], red, 1) << x << ", " << y;
  EXPECT_NEAR(pixel[1], green, 1) << x << ", " << y;
  EXPECT_NEAR(pixel[2], blue, 1) << x << ", " << y;
  EXPECT_EQ(pixel[3], 255);
}

// An odd width, whose rows no device stores without a gap; and constants that change between draws.
TEST(gpu, eachDrawKeepsTheConstantsOfItsTime) {
  const Texture target = makeTarget(37, 5);
  const Buffer constants = makeConstants();
  Commands commands(gpuDevice(), "test");
  commands.setTargets(target, nullptr);
  commands.clearColour({0, 0, 0.2f, 1});
  commands.setPipeline(makePipeline("plain_f"));
  commands.setConstants(2, constants);
  for (int column = 0; column < 36; ++column) {
    const float left = static_cast<float>(column) / 37 * 2 - 1;
    const float right = static_cast<float>(column + 1) / 37 * 2 - 1;
    commands.write(constants,
                   bytesOf(Rectangle{{left, 0.2f, right, 1}, {static_cast<float>(column) / 255, 1, 0, 0}}));
    commands.draw(6);
  }
  const Picture picture = readPicture(commands, target);
  ASSERT_EQ(picture.rgba.size(), 37u * 5 * 4);
  for (int column = 0; column < 36; ++column)
    expectColour(picture, column, 0, column, 255, 0);  // above is up
  expectColour(picture, 36, 0, 0, 0, 51);
  expectColour(picture, 3, 4, 0, 0, 51);
}

TEST(gpu, whatWasDrawnCanBeSampledButNotWhileItIsDrawnTo) {
  const Texture first = makeTarget(8, 8), second = makeTarget(8, 8);
  const Pipeline photo = makePipeline("photo_f");
  const Buffer constants = makeConstants();
  Commands commands(gpuDevice(), "test");
  commands.setConstants(2, constants);
  commands.write(constants, bytesOf(Rectangle{{-1, 0, 0, 1}, {}}));  // the upper left quarter
  commands.setTexture(ShaderStage::pixel, 0, first);
  commands.setTargets(first, nullptr);
  commands.clearColour({1, 0, 0, 1});
  commands.setPipeline(photo);
  commands.draw(6);  // reads itself: nothing there
  commands.setTargets(second, nullptr);
  commands.clearColour({0, 0, 1, 1});
  commands.write(constants, bytesOf(Rectangle{{-1, -1, 0, 1}, {}}));  // the left half
  commands.draw(6);
  const Picture own = readPicture(commands, first);
  expectColour(own, 1, 1, 0, 0, 0);
  expectColour(own, 5, 5, 255, 0, 0);
  const Picture sampled = readPicture(commands, second);
  expectColour(sampled, 0, 6, 255, 0, 0);
  expectColour(sampled, 6, 6, 0, 0, 255);
}

// A glyph that joins its atlas between two draws must not reach the draw before it, and a buffer that was
// written once is still there in the next frame.
TEST(gpu, updatesFallBetweenTheirDraws) {
  const Texture target = makeTarget(8, 8);
  const std::uint32_t red = 0xFF0000FF, green = 0xFF00FF00;
  const Pixels pixels[] = {{&red}};
  TextureDesc desc;
  desc.pixels = pixels;
  Texture photo;
  ASSERT_EQ(gpuDevice().makeTexture(desc, photo), 0u);
  const Buffer left = makeConstants(), right = makeConstants();
  Commands commands(gpuDevice(), "test");
  commands.write(left, bytesOf(Rectangle{{-1, -1, 0, 1}, {}}));
  commands.write(right, bytesOf(Rectangle{{0, -1, 1, 1}, {}}));
  for (int frame = 0; frame < 2; ++frame) {
    SCOPED_TRACE(frame);
    commands.update(photo, {.width = 1, .height = 1}, {&red});
    commands.setTargets(target, nullptr);
    commands.setPipeline(makePipeline("photo_f"));
    commands.setTexture(ShaderStage::pixel, 0, photo);
    commands.setConstants(2, left);
    commands.draw(6);
    commands.update(photo, {.width = 1, .height = 1}, {&green});
    commands.setConstants(2, right);
    commands.draw(6);
    const Picture picture = readPicture(commands, target);
    expectColour(picture, 1, 1, 255, 0, 0);
    expectColour(picture, 6, 1, 0, 255, 0);
  }
}

// The software device draws one frame while the next is handed in.
TEST(gpu, aTextureKeepsItsTexelsUntilTheFrameThatShowsThemIsDrawn) {
  const support::WithoutValidation plain;
  const Texture target = makeTarget(1024, 1024);
  const std::uint32_t red = 0xFF0000FF, green = 0xFF00FF00;
  const Pixels pixels[] = {{&red}};
  TextureDesc desc;
  desc.levels = Levels::generated;
  desc.pixels = pixels;
  Texture photo;
  ASSERT_EQ(gpuDevice().makeTexture(desc, photo), 0u);
  const Buffer constants = makeConstants();
  Commands commands(gpuDevice(), "test");
  commands.write(constants, bytesOf(Rectangle{}));
  commands.setTargets(target, nullptr);
  commands.setPipeline(makePipeline("photo_f"));
  commands.setTexture(ShaderStage::pixel, 0, photo);
  commands.setConstants(2, constants);
  for (int i = 0; i < 50; ++i) commands.draw(6);
  ASSERT_EQ(commands.submit(), 0u);
  commands.update(photo, {.width = 1, .height = 1}, {&green});
  const Picture picture = readPicture(commands, target);
  for (std::uint32_t at = 0; at < 1024; at += 31) expectColour(picture, at, at, 255, 0, 0);
}

TEST(gpu, texturesHalveThemselvesAndAreSeenInBothFormsOfTheirFormat) {
  const std::uint32_t chequered[] = {0xFFFFFFFF, 0xFF000000, 0xFF000000, 0xFFFFFFFF};
  const Pixels pixels[] = {{chequered}};
  TextureDesc desc;
  desc.width = desc.height = 2;
  desc.format = Format::rgba8Srgb;
  desc.levels = Levels::generated;
  desc.pixels = pixels;
  Texture chain, plain;
  ASSERT_EQ(gpuDevice().makeTexture(desc, chain), 0u);
  ASSERT_EQ(gpuDevice().makeView(chain, Format::rgba8, plain), 0u);
  Sampler sampler;
  ASSERT_EQ(gpuDevice().makeSampler({.filter = Filter::linearLevels}, sampler), 0u);
  const Texture target = makeTarget(1, 1);  // so small that the second level is taken
  Commands commands(gpuDevice(), "test");
  const Buffer constants = makeConstants();
  commands.write(constants, bytesOf(Rectangle{}));
  commands.setConstants(2, constants);
  commands.setPipeline(makePipeline("photo_f"));
  commands.setSampler(1, sampler);
  commands.setTargets(target, nullptr);
  commands.setTexture(ShaderStage::pixel, 0, chain);
  commands.draw(6);
  expectColour(readPicture(commands, target), 0, 0, 128, 128, 128);  // half the light
  commands.setTexture(ShaderStage::pixel, 0, plain);
  commands.draw(6);
  expectColour(readPicture(commands, target), 0, 0, 188, 188, 188);  // which is stored as this
}

TEST(gpu, whatCannotBeMadeIsNullAndHarmsNothingElse) {
  TextureDesc huge;
  huge.width = gpuDevice().info().maxTextureSize + 1;
  Texture texture = makeTarget(1, 1);
  EXPECT_EQ(gpuDevice().makeTexture(huge, texture), platform::errorInvalidArgument);
  EXPECT_EQ(texture, nullptr);
  huge.width = huge.height = gpuDevice().info().maxTextureSize;
  huge.layers = 64;
  huge.format = Format::rgba16Float;
  EXPECT_EQ(gpuDevice().makeTexture(huge, texture), platform::errorOutOfMemory);

  std::vector<std::uint32_t> code =
      platform::compileShader(shaders, "test.hlsl", "photo_f", ShaderStage::pixel).code;
  code.resize(code.size() / 2);  // a file that was cut
  Shader shader;
  EXPECT_EQ(gpuDevice().makeShader("cut", code, shader), platform::errorInvalidArgument);
  EXPECT_EQ(shader, nullptr);

  Commands commands(gpuDevice(), "test");
  const Texture target = makeTarget(2, 2);
  const std::uint32_t texel = 0;
  commands.update(target, {.x = 1, .width = 2, .height = 1}, {&texel});  // beyond the edge
  commands.setTargets(target, nullptr);
  commands.clearColour({0, 1, 0, 1});
  EXPECT_EQ(commands.submit(), platform::errorInvalidArgument);
  expectColour(readPicture(commands, target), 1, 1, 0, 255, 0);
}

TEST(gpu, timestampsAreReadWhenTheCardHasPassedThem) {
  Timestamps stamps;
  ASSERT_EQ(gpuDevice().makeTimestamps(2, stamps), 0u);
  Commands commands(gpuDevice(), "test");
  std::uint64_t first = 0, second = 0;
  for (int frame = 0; frame < 2; ++frame) {
    commands.stamp(stamps, 0);
    commands.setTargets(makeTarget(256, 256), nullptr);
    commands.clearColour({});
    commands.stamp(stamps, 1);
    EXPECT_EQ(gpuDevice().readTimestamp(stamps, 1, true, second), platform::errorStillDrawing)
        << "not submitted";
    ASSERT_EQ(commands.submit(), 0u);
    ASSERT_EQ(gpuDevice().readTimestamp(stamps, 1, true, second), 0u);
    ASSERT_EQ(gpuDevice().readTimestamp(stamps, 0, false, first), 0u);
    EXPECT_LT(first, second);
  }
  EXPECT_GT(gpuDevice().timestampFrequency(), 1e6);
}

// What the program does when a next stage is linked: one thread draws, another makes textures for later, a
// third drops whole sets of objects that were in use a moment ago.
TEST(gpu, threadsMakeDrawAndDropSideBySide) {
  const Pipeline photo = makePipeline("photo_f");
  std::mutex mutex;
  std::vector<std::vector<Texture>> fresh, used;
  std::atomic<bool> done = false;
  auto take = [&](auto& list) {
    std::lock_guard lock(mutex);
    std::vector<Texture> out;
    if (!list.empty()) {
      out = std::move(list.back());
      list.pop_back();
    }
    return out;
  };
  constexpr int frames = 40;
  const auto pause = [] { std::this_thread::sleep_for(std::chrono::microseconds(200)); };
  std::thread maker([&] {
    const std::vector<std::uint32_t> texels(32 * 32, 0xFF00FF00);
    const Pixels pixels[] = {{texels.data()}};
    for (int i = 0; i < frames; ++i) {
      std::vector<Texture> set(8);
      for (Texture& texture : set) {
        TextureDesc desc;
        desc.width = desc.height = 32;
        desc.levels = Levels::generated;
        desc.pixels = pixels;
        EXPECT_EQ(gpuDevice().makeTexture(desc, texture), 0u);
      }
      std::lock_guard lock(mutex);
      fresh.push_back(std::move(set));
    }
  });
  std::thread dropper([&] {
    for (; !done; pause()) take(used);
  });
  Commands commands(gpuDevice(), "test");
  const Texture target = makeTarget(16, 16);
  const Buffer constants = makeConstants();
  commands.setConstants(2, constants);
  commands.setPipeline(photo);
  for (int frame = 0; frame < frames; ++frame) {
    std::vector<Texture> set = take(fresh);
    for (; set.empty(); set = take(fresh)) pause();
    commands.setTargets(target, nullptr);
    commands.clearColour({1, 0, 0, 1});
    for (std::size_t i = 0; i < set.size(); ++i) {
      const float left = static_cast<float>(i) / 4 - 1;
      commands.write(constants, bytesOf(Rectangle{{left, -1, left + 0.25f, 1}, {}}));
      commands.setTexture(ShaderStage::pixel, 0, set[i]);
      commands.draw(6);
    }
    {
      std::lock_guard lock(mutex);
      used.push_back(std::move(set));  // dropped while the card may not have begun
    }
    const Picture picture = readPicture(commands, target);
    for (std::uint32_t x = 0; x < 16; x += 2) expectColour(picture, x, 8, 0, 255, 0);
  }
  done = true;
  maker.join();
  dropper.join();
}

}  // namespace
