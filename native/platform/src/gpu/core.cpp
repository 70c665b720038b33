#include "gpu/core.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace platform::gpu {
namespace {

VkDescriptorType descriptorType(ShaderSlotKind kind) {
  switch (kind) {
    case ShaderSlotKind::constants:
      return VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    case ShaderSlotKind::sampler:
      return VK_DESCRIPTOR_TYPE_SAMPLER;
    case ShaderSlotKind::texelBuffer:
      return VK_DESCRIPTOR_TYPE_UNIFORM_TEXEL_BUFFER;
    case ShaderSlotKind::structuredBuffer:
      return VK_DESCRIPTOR_TYPE_STORAGE_BUFFER;
    default:
      return VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
  }
}

}  // namespace

Code codeOf(VkResult result) {
  switch (result) {
    case VK_SUCCESS:
    case VK_SUBOPTIMAL_KHR:
      return errorNone;
    case VK_NOT_READY:
    case VK_TIMEOUT:
      return errorStillDrawing;
    case VK_ERROR_OUT_OF_HOST_MEMORY:
    case VK_ERROR_OUT_OF_DEVICE_MEMORY:
    case VK_ERROR_OUT_OF_POOL_MEMORY:
    case VK_ERROR_FRAGMENTATION:
      return errorOutOfMemory;
    case VK_ERROR_DEVICE_LOST:
      return errorDeviceRemoved;
    case VK_ERROR_SURFACE_LOST_KHR:
      return errorDeviceReset;
    case VK_ERROR_FORMAT_NOT_SUPPORTED:
      return errorInvalidArgument;
    default:
      return errorUnspecified;
  }
}

Core::~Core() {
  if (device) {
    submitUploads();  // so that no recording stays open
    vkDeviceWaitIdle(device);
    passage.close();
    for (const UploadCommands& commands : uploadCommands_)
      vkDestroyCommandPool(device, commands.pool, nullptr);
    for (const auto& [key, layout] : layouts_) {
      vkDestroyPipelineLayout(device, layout->pipeline, nullptr);
      vkDestroyDescriptorSetLayout(device, layout->set, nullptr);
    }
    vkDestroySampler(device, plainSampler, nullptr);
    vkDestroyPipelineCache(device, pipelineCache, nullptr);
    memory.close();
    vkDestroyDevice(device, nullptr);
  }
  if (messenger) {
    const auto destroy = reinterpret_cast<PFN_vkDestroyDebugUtilsMessengerEXT>(
        vkGetInstanceProcAddr(instance, "vkDestroyDebugUtilsMessengerEXT"));
    destroy(instance, messenger, nullptr);
  }
  if (instance) vkDestroyInstance(instance, nullptr);
  // Of objects that were never destroyed, for instance: too late for anybody to ask.
  for (const std::string& message : messages_) std::fprintf(stderr, "%s\n", message.c_str());
}

void Core::addMessage(std::string line) {
  constexpr std::size_t most = 512;
  std::lock_guard lock(messageMutex_);
  if (messages_.size() < most) messages_.push_back(std::move(line));
}

std::vector<std::string> Core::takeMessages() {
  std::lock_guard lock(messageMutex_);
  return std::exchange(messages_, {});
}

Code Core::check(VkResult result) {
  const Code code = codeOf(result);
  if (code == errorDeviceRemoved) {
    lost = code;
    passage.lose();
  }
  return code;
}

void Core::nameObject(VkObjectType type, std::uint64_t object, const std::string& text) const {
  VkDebugUtilsObjectNameInfoEXT naming = {VK_STRUCTURE_TYPE_DEBUG_UTILS_OBJECT_NAME_INFO_EXT};
  naming.objectType = type;
  naming.objectHandle = object;
  naming.pObjectName = text.c_str();
  setName(device, &naming);
}

VkResult Core::bindingLayout(std::span<const ShaderSlot> slots, const BindingLayout*& out) {
  std::vector<std::uint32_t> key;
  for (const ShaderSlot& slot : slots) {
    key.push_back(static_cast<std::uint32_t>(slot.binding) << 8 | static_cast<std::uint32_t>(slot.kind) << 1 |
                  slot.layers);
  }
  std::sort(key.begin(), key.end());
  key.erase(std::unique(key.begin(), key.end()), key.end());
  std::lock_guard lock(layoutMutex_);
  auto& layout = layouts_[key];
  if (layout) {
    out = layout.get();
    return VK_SUCCESS;
  }

  auto fresh = std::make_unique<BindingLayout>();
  std::vector<VkDescriptorSetLayoutBinding> bindings;
  for (const std::uint32_t entry : key) {
    const std::uint32_t binding = entry >> 8;
    const auto kind = static_cast<ShaderSlotKind>(entry >> 1 & 0x7F);
    const std::uint64_t bit = std::uint64_t{1} << binding % 64;
    bindings.push_back({binding, descriptorType(kind), 1,
                        VK_SHADER_STAGE_VERTEX_BIT | VK_SHADER_STAGE_FRAGMENT_BIT, nullptr});
    fresh->kinds[binding] = kind;
    fresh->types[binding] = descriptorType(kind);
    fresh->named[binding / 64] |= bit;
    if (entry & 1) fresh->layered[binding / 64] |= bit;
  }
  VkDescriptorSetLayoutCreateInfo set = {VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO};
  set.flags = VK_DESCRIPTOR_SET_LAYOUT_CREATE_PUSH_DESCRIPTOR_BIT_KHR;
  set.bindingCount = static_cast<std::uint32_t>(bindings.size());
  set.pBindings = bindings.data();
  VkResult result = vkCreateDescriptorSetLayout(device, &set, nullptr, &fresh->set);
  if (result != VK_SUCCESS) return result;
  VkPipelineLayoutCreateInfo pipeline = {VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO};
  pipeline.setLayoutCount = 1;
  pipeline.pSetLayouts = &fresh->set;
  result = vkCreatePipelineLayout(device, &pipeline, nullptr, &fresh->pipeline);
  if (result != VK_SUCCESS) {
    vkDestroyDescriptorSetLayout(device, fresh->set, nullptr);
    return result;
  }
  layout = std::move(fresh);
  out = layout.get();
  return VK_SUCCESS;
}

VkResult makeCommandPool(const Core& core, VkCommandPool& pool, std::span<VkCommandBuffer> buffers) {
  VkCommandPoolCreateInfo info = {VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO};
  info.flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT;
  info.queueFamilyIndex = core.family;
  const VkResult result = vkCreateCommandPool(core.device, &info, nullptr, &pool);
  return result == VK_SUCCESS ? allocateCommands(core, pool, buffers) : result;
}

VkResult allocateCommands(const Core& core, VkCommandPool pool, std::span<VkCommandBuffer> buffers) {
  VkCommandBufferAllocateInfo wanted = {VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO};
  wanted.commandPool = pool;
  wanted.commandBufferCount = static_cast<std::uint32_t>(buffers.size());
  return vkAllocateCommandBuffers(core.device, &wanted, buffers.data());
}

VkResult beginCommands(VkCommandBuffer buffer) {
  VkCommandBufferBeginInfo info = {VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
  info.flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT;
  return vkBeginCommandBuffer(buffer, &info);
}

// The first contents that wait, as commands. Called with the queue locked, so that they go in before whatever
// may use them.
VkCommandBuffer Core::recordUploads(std::uint64_t& recording) {
  Transfers waiting;
  {
    std::lock_guard lock(uploadMutex_);
    if (!uploadRecording_) return VK_NULL_HANDLE;
    waiting = std::exchange(uploads_, {});
    recording = std::exchange(uploadRecording_, 0);
  }
  UploadCommands commands;
  if (!uploadCommands_.empty() && passage.state(uploadCommands_.front().recording) == Passage::State::done) {
    commands = uploadCommands_.front();
    uploadCommands_.pop_front();
    vkResetCommandPool(device, commands.pool, 0);
  } else if (makeCommandPool(*this, commands.pool, std::span(&commands.buffer, 1)) != VK_SUCCESS) {
    vkDestroyCommandPool(device, commands.pool, nullptr);
    return VK_NULL_HANDLE;
  }
  commands.recording = recording;
  uploadCommands_.push_back(commands);
  if (beginCommands(commands.buffer) != VK_SUCCESS) return VK_NULL_HANDLE;
  waiting.record(commands.buffer);
  return vkEndCommandBuffer(commands.buffer) == VK_SUCCESS ? commands.buffer : VK_NULL_HANDLE;
}

Code Core::submitUploads() {
  return submit({});
}

// Whoever loads a whole world waits for the card now and then: what is on its way takes memory twice.
void Core::flushUploads() {
  constexpr std::size_t mostWaiting = 2;
  submitUploads();
  std::uint64_t recording = 0;
  {
    std::lock_guard lock(queueMutex);
    if (uploadCommands_.size() > mostWaiting) recording = uploadCommands_.end()[-3].recording;
  }
  if (recording && passage.state(recording) == Passage::State::running) check(passage.wait(recording));
}

Code Core::submit(const Work& work, std::uint64_t* value) {
  Code code = lost;
  {
    std::lock_guard lock(queueMutex);
    std::uint64_t uploadRecording = 0;
    batch_.clear();
    const auto add = [&](VkCommandBuffer buffer) {
      batch_.push_back({VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO, nullptr, buffer, 0});
    };
    if (const VkCommandBuffer uploads = recordUploads(uploadRecording)) add(uploads);
    std::ranges::for_each(work.buffers, add);
    if (!uploadRecording && !work.recording) return code;

    VkSemaphoreSubmitInfo before = {VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO};
    before.semaphore = work.waitFor;
    before.stageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT;
    std::array<VkSemaphoreSubmitInfo, 2> after = {before, before};
    after[0].semaphore = passage.semaphore();
    after[0].value = submittedValue_ + 1;
    after[0].stageMask = after[1].stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT;
    after[1].semaphore = work.signal;
    VkSubmitInfo2 batch = {VK_STRUCTURE_TYPE_SUBMIT_INFO_2};
    batch.waitSemaphoreInfoCount = work.waitFor ? 1 : 0;
    batch.pWaitSemaphoreInfos = &before;
    batch.commandBufferInfoCount = static_cast<std::uint32_t>(batch_.size());
    batch.pCommandBufferInfos = batch_.data();
    batch.signalSemaphoreInfoCount = work.signal ? 2 : 1;
    batch.pSignalSemaphoreInfos = after.data();
    if (!code) code = check(vkQueueSubmit2(queue, 1, &batch, VK_NULL_HANDLE));
    if (!code) ++submittedValue_;
    for (const std::uint64_t recording : {uploadRecording, work.recording}) {
      if (!recording) continue;
      if (code) {
        passage.abandon(recording);
      } else {
        passage.submitted(recording, submittedValue_);
      }
    }
    if (value) *value = code ? 0 : submittedValue_;
  }
  passage.collect();
  return code;
}

}  // namespace platform::gpu
