#include <gtest/gtest.h>

#include <cmath>

#include "gpu_support.h"
#include "pv/texture/compress.h"
#include "pv/texture/mips.h"
#include "shared/block_decoder.h"

using namespace platform::gpu;
using platform::ShaderStage;
using support::gpuDevice;

namespace {

constexpr std::uint32_t side = 128;

const std::string shaders = R"(
Texture2D<float4> photo : register(t0);
float4 whole_v(uint id : SV_VertexID) : SV_Position {
  return float4(id == 1 ? 3 : -1, id == 2 ? 3 : -1, 0, 1);
}
float4 colour_f(float4 at : SV_Position) : SV_Target { return float4(photo.Load(int3(at.xy, 0)).rgb, 1); }
float4 alpha_f(float4 at : SV_Position) : SV_Target { return float4(photo.Load(int3(at.xy, 0)).aaa, 1); }
)";

// Soft shapes, noise, hard edges and clear parts: every mode and partition occurs.
std::vector<std::uint8_t> makePicture() {
  std::vector<std::uint8_t> pixels(std::size_t{side} * side * 4);
  std::uint32_t noise = 1;
  for (std::uint32_t i = 0; i < side * side; i++) {
    const std::uint32_t x = i % side, y = i / side;
    noise = noise * 1664525 + 1013904223;
    const double wave = std::sin(x * 0.31 + y * 0.17) * std::cos(y * 0.23 - x * 0.05);
    const bool inside = std::sin(x * 0.9 + y * 0.4) + std::sin(y * 0.7) > 0;
    std::uint8_t* pixel = &pixels[std::size_t{i} * 4];
    pixel[0] = static_cast<std::uint8_t>(120 + 90 * wave);
    pixel[1] = static_cast<std::uint8_t>(inside ? 200 : 40 + (noise >> 28));
    pixel[2] = static_cast<std::uint8_t>((x + y) / 2 + (noise >> 27));
    pixel[3] = static_cast<std::uint8_t>(x < side / 2 ? 255 : inside ? 255 - y : noise >> 26);
  }
  return pixels;
}

support::Picture drawn(const Texture& texture, const char* entry) {
  Texture target;
  const TextureDesc targetDesc = {
      .name = "target", .width = side, .height = side, .format = Format::rgba8, .target = true};
  EXPECT_EQ(gpuDevice().makeTexture(targetDesc, target), 0u);
  PipelineDesc desc;
  desc.name = entry;
  desc.vertex = support::gpuShader(shaders, "whole_v", ShaderStage::vertex);
  desc.pixel = support::gpuShader(shaders, entry, ShaderStage::pixel);
  Pipeline pipeline;
  EXPECT_EQ(gpuDevice().makePipeline(desc, pipeline), 0u);
  Commands commands(gpuDevice(), "blocks");
  commands.setTargets(target, nullptr);
  commands.setPipeline(pipeline);
  commands.setTexture(ShaderStage::pixel, 0, texture);
  commands.draw(3);
  return support::readPicture(commands, target);
}

}  // namespace

// The device's decoder was written by others: it finds what our encoder and our decoder both get wrong.
TEST(texture_blocks, theDeviceReadsWhatOurDecoderReads) {
  pv::PreparedTexture mips;
  pv::buildMips(makePicture().data(), side, side, pv::MipAverage::plain, mips);
  const struct {
    pv::TextureFormat format;
    std::size_t channels;
    int tolerance;  // of BC4 and BC5 the steps between the ends may be rounded either way
  } rows[] = {{pv::TextureFormat::bc4, 1, 1}, {pv::TextureFormat::bc5, 2, 1}, {pv::TextureFormat::bc7, 4, 0}};
  for (const auto& row : rows) {
    SCOPED_TRACE(static_cast<int>(row.format));
    pv::PreparedTexture blocks;
    pv::compressTexture(mips, row.format, 0, blocks);
    const Pixels contents[] = {{blocks.data.data(), blocks.levels[0].rowPitch}};
    TextureDesc desc;
    desc.name = "blocks";
    desc.width = desc.height = side;
    desc.format = static_cast<Format>(row.format);
    desc.pixels = contents;
    Texture texture;
    ASSERT_EQ(gpuDevice().makeTexture(desc, texture), 0u);
    const support::Picture colour = drawn(texture, "colour_f"), alpha = drawn(texture, "alpha_f");
    const std::vector<std::uint8_t> ours = tools::decodeLevel(blocks, 0);
    for (std::size_t i = 0; i < ours.size(); i++) {
      const std::size_t channel = i % 4;
      if (channel >= row.channels) continue;
      const int theirs = channel == 3 ? alpha.rgba[i - 3] : colour.rgba[i];
      ASSERT_NEAR(ours[i], theirs, row.tolerance) << "pixel " << i / 4 << ", channel " << channel;
    }
  }
}
