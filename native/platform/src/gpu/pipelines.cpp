/*
 * Builds shaders and graphics pipelines. makeShader reads what the code needs and keeps it beside
 * the module; makePipeline checks that the shaders and the input layout fit together and gets the
 * binding layout, but creates no Vulkan pipeline yet. That happens in PipelineObject::variant,
 * which calls make the first time a set of target formats is asked for and keeps the result in a
 * linked list. The list is read without a lock and extended under the mutex, and its pipelines are
 * retired with the object.
 */
#include <bit>
#include <string_view>

#include "gpu/objects.h"
#include "pv/base/text.h"

namespace platform::gpu {
namespace {

constexpr std::uint32_t mostBindings = 32;  // that every device lets us push
constexpr std::uint32_t mostStreams = 8;

// "TEXCOORD" and "TEXCOORD0" are the same input, in any case.
bool sameInput(std::string_view a, std::string_view b) {
  auto stem = [](std::string_view name) {
    return name.ends_with('0') ? name.substr(0, name.size() - 1) : name;
  };
  return pv::equalsIgnoringCase(stem(a), stem(b));
}

// Gives the first element whose name matches, or null. makePipeline refuses a pipeline with an
// unmatched input, which is why make can use the result without a check.
const InputElement* elementFor(const InputLayout& layout, const ShaderInput& input) {
  for (const InputElement& element : layout.elements) {
    if (sameInput(element.name, input.name)) return &element;
  }
  return nullptr;
}

VkCompareOp compareOp(Compare compare) {
  switch (compare) {
    case Compare::lessEqual:
      return VK_COMPARE_OP_LESS_OR_EQUAL;
    case Compare::greaterEqual:
      return VK_COMPARE_OP_GREATER_OR_EQUAL;
    case Compare::equal:
      return VK_COMPARE_OP_EQUAL;
    default:
      return VK_COMPARE_OP_ALWAYS;
  }
}

// Takes source 0.8 with alpha 0.5 over a target of 0.4. Blend::alpha gives 0.8 * 0.5 + 0.4 * 0.5 =
// 0.6; additive gives 0.8 + 0.4 = 1.2 and leaves the target's alpha as it was. The remaining
// blending case expects colour already multiplied by alpha: 0.8 + 0.4 * 0.5 = 1.0. Without
// writeColour the mask stays 0 and nothing is written.
VkPipelineColorBlendAttachmentState blendState(const BlendState& state) {
  VkPipelineColorBlendAttachmentState out = {};
  if (state.writeColour) out.colorWriteMask = 0xF;
  out.blendEnable = state.blend != Blend::off;
  out.srcColorBlendFactor = state.blend == Blend::alpha ? VK_BLEND_FACTOR_SRC_ALPHA : VK_BLEND_FACTOR_ONE;
  out.dstColorBlendFactor = VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
  out.srcAlphaBlendFactor = VK_BLEND_FACTOR_ONE;
  out.dstAlphaBlendFactor = VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA;
  if (state.blend == Blend::additive) {
    out.dstColorBlendFactor = out.dstAlphaBlendFactor = VK_BLEND_FACTOR_ONE;
    out.srcAlphaBlendFactor = VK_BLEND_FACTOR_ZERO;
  }
  return out;
}

}  // namespace

Code Device::makeShader(const std::string& name, std::span<const std::uint32_t> code, Shader& out) {
  out = nullptr;
  // Read from the code as passed in, because the input names that elementFor compares are taken
  // out of the module's copy below.
  auto needs = shaderNeeds(code);
  if (!needs) return errorInvalidArgument;
  for (const ShaderSlot& slot : needs->slots) {
    // The recorder uses bindings as indices into the layout's tables, so one out of range is
    // refused here.
    if (slot.binding < 0 || slot.binding >= static_cast<int>(bindingCount)) return errorInvalidArgument;
  }
  const ShaderCode plain = withoutInputNames(code);  // not every driver takes them
  VkShaderModuleCreateInfo info = {VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO};
  // Vulkan wants the size in bytes, and a SPIR-V word has 4.
  info.codeSize = plain.size() * 4;
  info.pCode = plain.data();
  auto shader = std::make_shared<ShaderObject>();
  shader->core = core_;
  shader->name = name;
  shader->stage = needs->stage;
  shader->inputs = std::move(needs->inputs);
  shader->entry = std::move(needs->entry);
  shader->slots = std::move(needs->slots);
  const VkResult result = vkCreateShaderModule(core_->device, &info, nullptr, &shader->module);
  if (result != VK_SUCCESS) return core_->check(result);
  core_->name(VK_OBJECT_TYPE_SHADER_MODULE, shader->module, name);
  out = std::move(shader);
  return errorNone;
}

Code Device::makePipeline(const PipelineDesc& desc, Pipeline& out) {
  out = nullptr;
  if (!desc.vertex || desc.vertex->stage != ShaderStage::vertex ||
      (desc.pixel && desc.pixel->stage != ShaderStage::pixel) || desc.layout.streams.size() > mostStreams) {
    return errorInvalidArgument;
  }
  for (const ShaderInput& input : desc.vertex->inputs) {
    const InputElement* element = elementFor(desc.layout, input);
    // Together with the limit on streams above, this keeps the stream number below 8, so it fits
    // the bit masks made from it.
    if (!element || element->stream >= desc.layout.streams.size()) return errorInvalidArgument;
  }
  std::vector<ShaderSlot> slots = shaderOf(desc.vertex).slots;
  if (desc.pixel) {
    const auto& more = shaderOf(desc.pixel).slots;
    slots.insert(slots.end(), more.begin(), more.end());
  }
  auto pipeline = std::make_shared<PipelineObject>(desc);
  pipeline->core = core_;
  const VkResult result = core_->bindingLayout(slots, pipeline->bindings);
  if (result != VK_SUCCESS) return core_->check(result);
  const auto& named = pipeline->bindings->named;
  // Counts the bindings that both shaders name, over both 64-bit halves. Recorder::push has room
  // for 32 writes, so raising mostBindings means enlarging its arrays too.
  if (std::popcount(named[0]) + std::popcount(named[1]) > static_cast<int>(mostBindings)) {
    return errorInvalidArgument;
  }
  out = std::move(pipeline);
  return errorNone;
}

PipelineObject::~PipelineObject() {
  for (Variant* variant = variants; variant;) {
    // Retired rather than destroyed, because a recording may still draw with it.
    core->passage.retire({variant->pipeline});
    // Steps to the next variant before the current one is deleted.
    delete std::exchange(variant, variant->next);
  }
}

// Variants are added at the head and stay until the object is destroyed, so a reader can walk the
// list without the lock. The acquiring load pairs with the releasing store below: whoever sees a
// new head also sees its formats, pipeline and next.
Code PipelineObject::variant(const TargetFormats& targets, VkPipeline& out) const {
  auto find = [&] {
    for (const Variant* it = variants.load(std::memory_order_acquire); it; it = it->next) {
      if (it->targets.colour == targets.colour && it->targets.depth == targets.depth &&
          it->targets.samples == targets.samples) {
        out = it->pipeline;
        return true;
      }
    }
    return false;
  };
  if (find()) return errorNone;
  std::lock_guard lock(mutex);
  // Another thread may have made the same variant while this one waited for the lock.
  if (find()) return errorNone;
  auto fresh = std::make_unique<Variant>();
  fresh->targets = targets;
  fresh->next = variants;
  const VkResult result = make(targets, fresh->pipeline);
  // On failure the new node is freed and the list is unchanged, so a later call tries again.
  if (result != VK_SUCCESS) return core->check(result);
  out = fresh->pipeline;
  variants.store(fresh.release(), std::memory_order_release);
  return errorNone;
}

VkResult PipelineObject::make(const TargetFormats& targets, VkPipeline& out) const {
  std::array<VkPipelineShaderStageCreateInfo, 2> stages = {};
  std::uint32_t stageCount = 0;
  for (const Shader& shader : {vertex, pixel}) {
    if (!shader) continue;
    VkPipelineShaderStageCreateInfo& stage = stages[stageCount++];
    stage.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO;
    stage.stage =
        shader->stage == ShaderStage::vertex ? VK_SHADER_STAGE_VERTEX_BIT : VK_SHADER_STAGE_FRAGMENT_BIT;
    stage.module = shaderOf(shader).module;
    stage.pName = shaderOf(shader).entry.c_str();
  }

  // Only what the shader reads.
  std::vector<VkVertexInputAttributeDescription> attributes;
  // One bit for each stream that is read. Inputs from streams 0 and 2 give 1 | 4 = 5, so the loop
  // below describes these two and leaves out stream 1.
  std::uint32_t used = 0;
  for (const ShaderInput& input : vertex->inputs) {
    const InputElement& element = *elementFor(layout, input);
    attributes.push_back({static_cast<std::uint32_t>(input.location), element.stream,
                          formatInfo(element.format).vulkan, element.offset});
    used |= 1u << element.stream;
  }
  std::vector<VkVertexInputBindingDescription> streams;
  for (std::uint32_t i = 0; i < layout.streams.size(); ++i) {
    const InputStream& stream = layout.streams[i];
    if (used >> i & 1) {
      streams.push_back({i, stream.stride,
                         stream.perInstance ? VK_VERTEX_INPUT_RATE_INSTANCE : VK_VERTEX_INPUT_RATE_VERTEX});
    }
  }
  VkPipelineVertexInputStateCreateInfo inputs = {VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO};
  inputs.vertexBindingDescriptionCount = static_cast<std::uint32_t>(streams.size());
  inputs.pVertexBindingDescriptions = streams.data();
  inputs.vertexAttributeDescriptionCount = static_cast<std::uint32_t>(attributes.size());
  inputs.pVertexAttributeDescriptions = attributes.data();

  VkPipelineInputAssemblyStateCreateInfo assembly = {
      VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO};
  assembly.topology = topology == Topology::triangles ? VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST
                                                      : VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP;
  VkPipelineViewportStateCreateInfo viewport = {VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO};
  // Just the counts are fixed here; the rectangles are dynamic state, which the recorder sets
  // before drawing.
  viewport.viewportCount = viewport.scissorCount = 1;

  VkPipelineRasterizationStateCreateInfo rasterizer = {
      VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO};
  // Clamping replaces clipping at the near and far planes: depth is forced into the viewport's
  // range, whose lower end Recorder::ready lifts slightly above 0 for this case.
  rasterizer.depthClampEnable = !raster.depthClip;
  rasterizer.cullMode = raster.cull == Cull::back ? VK_CULL_MODE_BACK_BIT : VK_CULL_MODE_NONE;
  // Winding is judged after the viewport transform, so the recorder's negative viewport height has
  // a part in which side is the front.
  rasterizer.frontFace = VK_FRONT_FACE_COUNTER_CLOCKWISE;
  rasterizer.depthBiasEnable = raster.depthBias != 0 || raster.slopeBias != 0;
  rasterizer.depthBiasConstantFactor = raster.depthBias;
  rasterizer.depthBiasSlopeFactor = raster.slopeBias;
  rasterizer.lineWidth = 1;

  VkPipelineMultisampleStateCreateInfo samples = {VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO};
  samples.rasterizationSamples = static_cast<VkSampleCountFlagBits>(targets.samples);
  // Coverage is taken from the alpha that the pixel shader puts out, so without one it stays off.
  samples.alphaToCoverageEnable = blend.alphaToCoverage && pixel;

  VkPipelineDepthStencilStateCreateInfo depthTest = {
      VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO};
  // Vulkan writes no depth while the test is disabled. Writing with Compare::always therefore
  // still enables the test, with an operation that passes everything.
  depthTest.depthTestEnable = depth.write || depth.compare != Compare::always;
  depthTest.depthWriteEnable = depth.write;
  depthTest.depthCompareOp = compareOp(depth.compare);

  const VkPipelineColorBlendAttachmentState attachment = blendState(blend);
  const bool colour = targets.colour != Format::none;
  VkPipelineColorBlendStateCreateInfo blending = {VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO};
  // Must agree with colorAttachmentCount below; a target with depth alone has 0 in both.
  blending.attachmentCount = colour ? 1 : 0;
  blending.pAttachments = &attachment;

  constexpr std::array dynamic = {VK_DYNAMIC_STATE_VIEWPORT, VK_DYNAMIC_STATE_SCISSOR};
  VkPipelineDynamicStateCreateInfo changing = {VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO};
  changing.dynamicStateCount = static_cast<std::uint32_t>(dynamic.size());
  changing.pDynamicStates = dynamic.data();

  const VkFormat colourFormat = formatInfo(targets.colour).vulkan;
  VkPipelineRenderingCreateInfo rendering = {VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO};
  rendering.colorAttachmentCount = colour ? 1 : 0;
  rendering.pColorAttachmentFormats = &colourFormat;
  rendering.depthAttachmentFormat = formatInfo(targets.depth).vulkan;

  // Dynamic rendering: the formats chained in here stand in for a render pass, which is why a
  // pipeline fits one set of target formats and variants are needed.
  VkGraphicsPipelineCreateInfo info = {VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO, &rendering};
  info.stageCount = stageCount;
  info.pStages = stages.data();
  info.pVertexInputState = &inputs;
  info.pInputAssemblyState = &assembly;
  info.pViewportState = &viewport;
  info.pRasterizationState = &rasterizer;
  info.pMultisampleState = &samples;
  info.pDepthStencilState = &depthTest;
  info.pColorBlendState = &blending;
  info.pDynamicState = &changing;
  info.layout = bindings->pipeline;
  const VkResult result =
      vkCreateGraphicsPipelines(core->device, core->pipelineCache, 1, &info, nullptr, &out);
  if (result == VK_SUCCESS) core->name(VK_OBJECT_TYPE_PIPELINE, out, name);
  return result;
}

}  // namespace platform::gpu
