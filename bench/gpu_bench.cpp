// Recording 10,000 draws, each with constants of its own. What the device does with them is not measured.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <span>

#include "gpu/objects.h"
#include "platform/gpu.h"

using namespace platform::gpu;
using platform::ShaderStage;

namespace {

constexpr std::uint32_t drawCount = 10'000;
// The corners come from more, indexed by the vertex number, so no vertex buffer is needed. The
// block is bound at b2 and holds five float4, the 20 floats of DrawBlock; the two layouts have to
// change together.
constexpr const char* shader = R"(
cbuffer DrawCB : register(b2) { float4 place; float4 tint; float4 more[3]; }
float4 point_v(uint id : SV_VertexID) : SV_Position { return place + more[id]; }
float4 point_f() : SV_Target { return tint; }
)";

using DrawBlock = std::array<float, 20>;  // as large as the world's

// Everything both benchmarks draw with, so that they differ only in how the draws are recorded. A
// step that fails ends the program.
struct Setup {
  Device device;
  Pipeline pipeline;
  Texture target;
  Buffer constants;

  Setup() {
    std::vector<std::string> notes;
    PipelineDesc desc;
    auto require = [](Code code) {
      if (code) std::abort();
    };
    require(openDevice({}, device, notes));
    // Both shaders must be in the description before the pipeline is made from it.
    require(device.makeShader("v", platform::compileShader(shader, "", "point_v", ShaderStage::vertex).code,
                              desc.vertex));
    require(device.makeShader("f", platform::compileShader(shader, "", "point_f", ShaderStage::pixel).code,
                              desc.pixel));
    require(device.makePipeline(desc, pipeline));
    TextureDesc texture;
    // Sixteen pixels, so that filling them hardly occupies the device.
    texture.width = texture.height = 4;
    texture.format = Format::bgra8;
    texture.target = true;
    require(device.makeTexture(texture, target));
    // Dynamic, because it is rewritten before every draw.
    require(device.makeBuffer({.use = BufferUse::constants, .dynamic = true}, constants));
  }
};

double secondsSince(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void ours(benchmark::State& state) {
  Setup setup;
  Commands commands(setup.device, "bench");
  // Constants and pipeline are set once, and the loop counts on their staying set from one
  // submission to the next. Only the targets are set again.
  commands.setConstants(2, setup.constants);
  commands.setPipeline(setup.pipeline);
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    commands.setTargets(setup.target, nullptr);
    for (std::uint32_t i = 0; i < drawCount; ++i) {
      // Only the first float is given and the other nineteen become zero. The three corners
      // therefore fall on one point, and no pixel is filled.
      DrawBlock block = {static_cast<float>(i)};
      // The write must come before its draw, and each draw has to see its own values although they
      // all go through one buffer.
      commands.write(setup.constants, bytesOf(block));
      commands.draw(3);
    }
    // The clock is read before submitting, so only the recording counts.
    state.SetIterationTime(secondsSince(start));
    if (commands.submit()) state.SkipWithError("drawing failed");
    setup.device.waitIdle();
  }
}
BENCHMARK(ours)->Name("gpu_10000_draws/ours")->UseManualTime()->Unit(benchmark::kMillisecond);

// Does by hand what ours leaves to Commands: one mapped buffer holds the constants of all draws,
// and each draw points to its own part of it.
void vulkan(benchmark::State& state) {
  Setup setup;
  Core& core = *setup.device.core();
  const PipelineObject& pipeline = pipelineOf(setup.pipeline);
  const Image& target = imageOf(setup.target);
  VkPipeline variant = VK_NULL_HANDLE;
  Range memory;
  VkCommandPool pool = VK_NULL_HANDLE;
  std::array<VkCommandBuffer, 1> buffers = {};
  // A block takes 80 bytes and starts at every 128th, which leaves room for the alignment of
  // uniform buffers. All draws together need 1,280,000 bytes.
  constexpr std::uint64_t step = 128;
  setup.device.waitIdle();
  // The variant has to fit the target made in Setup: the same colour format, no depth and one
  // sample.
  if (pipeline.variant({Format::bgra8, Format::none, 1}, variant) ||
      core.memory.takeBuffer(drawCount * step, MemoryKind::upload, memory) != VK_SUCCESS ||
      makeCommandPool(core, pool, buffers) != VK_SUCCESS) {
    return state.SkipWithError("no device");
  }
  const VkCommandBuffer commands = buffers[0];
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    vkResetCommandPool(core.device, pool, 0);
    if (beginCommands(commands) != VK_SUCCESS) break;
    // The image rests in homeLayout between uses. It is brought into the layout for drawing here
    // and taken back after the draws, so that each iteration finds it as the first one did.
    recordBarriers(commands,
                   {imageBarrier(target.parts, homeLayout, VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL)});
    VkRenderingAttachmentInfo attachment = {VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO};
    attachment.imageView = target.attachment;
    attachment.imageLayout = VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL;
    attachment.loadOp = VK_ATTACHMENT_LOAD_OP_LOAD;
    VkRenderingInfo rendering = {VK_STRUCTURE_TYPE_RENDERING_INFO};
    rendering.renderArea.extent = {4, 4};
    rendering.layerCount = rendering.colorAttachmentCount = 1;
    rendering.pColorAttachments = &attachment;
    vkCmdBeginRendering(commands, &rendering);
    vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, variant);
    // Starting at the bottom with a negative height turns the picture over, so that y points up as
    // the HLSL shader expects; Vulkan's own y points down.
    const VkViewport viewport = {0, 4, 4, -4, 0, 1};
    vkCmdSetViewport(commands, 0, 1, &viewport);
    vkCmdSetScissor(commands, 0, 1, &rendering.renderArea);
    for (std::uint32_t i = 0; i < drawCount; ++i) {
      DrawBlock block = {static_cast<float>(i)};
      std::memcpy(memory.mapped + i * step, &block, sizeof block);
      const VkDescriptorBufferInfo buffer = {memory.buffer, memory.offset + i * step, sizeof block};
      VkWriteDescriptorSet write = {VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET};
      write.dstBinding = 2;
      write.descriptorCount = 1;
      write.descriptorType = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
      write.pBufferInfo = &buffer;
      // Pushed into the command buffer for this draw alone, which saves allocating a descriptor
      // set for each.
      core.pushDescriptors(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline.bindings->pipeline, 0, 1,
                           &write);
      vkCmdDraw(commands, 3, 1, 0, 0);
    }
    // Taken right after the last draw; the closing barrier and the submission stay outside the
    // time.
    state.SetIterationTime(secondsSince(start));
    vkCmdEndRendering(commands);
    recordBarriers(commands,
                   {imageBarrier(target.parts, VK_IMAGE_LAYOUT_COLOR_ATTACHMENT_OPTIMAL, homeLayout)});
    if (vkEndCommandBuffer(commands) != VK_SUCCESS ||
        core.submit({core.passage.begin(), std::span(&commands, 1)})) {
      state.SkipWithError("drawing failed");
    }
    // The next iteration resets the pool and overwrites the constants, and neither may happen
    // while the device still uses them.
    setup.device.waitIdle();
  }
  core.passage.retire({pool}, memory);
}
BENCHMARK(vulkan)->Name("gpu_10000_draws/vulkan")->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
