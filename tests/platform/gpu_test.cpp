#include "gpu_support.h"

#include <gtest/gtest.h>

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

}  // namespace
