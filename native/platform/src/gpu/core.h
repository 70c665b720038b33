#pragma once
#include <vulkan/vulkan.h>

#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "gpu/formats.h"
#include "gpu/memory.h"
#include "gpu/passage.h"
#include "gpu/transfers.h"
#include "platform/error.h"
#include "platform/gpu.h"

namespace platform::gpu {

Code codeOf(VkResult result);

// Where the compiler puts the registers of each kind; the vertex stage has textures of its own.
inline constexpr std::uint32_t firstSampler = 32;
inline constexpr std::uint32_t firstTexture = 64;
inline constexpr std::uint32_t firstVertexTexture = 96;
inline constexpr std::uint32_t bindingCount = 128;

// The bindings of a set of shaders. Pipelines with the same needs share one, so that what is bound stays
// bound when the pipeline changes.
struct BindingLayout {
  VkDescriptorSetLayout set = VK_NULL_HANDLE;
  VkPipelineLayout pipeline = VK_NULL_HANDLE;
  std::array<std::uint64_t, 2> named = {};  // a bit for each binding
  std::array<ShaderSlotKind, bindingCount> kinds = {};
  std::array<VkDescriptorType, bindingCount> types = {};
  std::array<std::uint64_t, 2> layered = {};  // those that want a texture with layers
};

// What all objects of a device share. The last of them takes it down.
class Core {
 public:
  Core() = default;
  ~Core();
  Core(const Core&) = delete;
  Core& operator=(const Core&) = delete;

  // --- set once, by openDevice ---
  VkInstance instance = VK_NULL_HANDLE;
  VkDebugUtilsMessengerEXT messenger = VK_NULL_HANDLE;
  VkPhysicalDevice physical = VK_NULL_HANDLE;
  VkDevice device = VK_NULL_HANDLE;
  VkQueue queue = VK_NULL_HANDLE;
  std::uint32_t family = 0;
  DeviceInfo info;
  double timestampPeriod = 1;  // nanoseconds a tick
  bool memoryBudget = false;
  VkPipelineCache pipelineCache = VK_NULL_HANDLE;
  VkSampler plainSampler = VK_NULL_HANDLE;  // where a shader names one that nobody bound
  PFN_vkCmdPushDescriptorSetKHR pushDescriptors = nullptr;
  PFN_vkSetDebugUtilsObjectNameEXT setName = nullptr;

  Memory memory;
  Passage passage;

  void addMessage(std::string line);
  std::vector<std::string> takeMessages();

  // Remembers a loss of the device. Every result of a call that talks to the card goes through here.
  Code check(VkResult result);
  std::atomic<Code> lost = 0;

  template <class T>
  void name(VkObjectType type, T* object, const std::string& text) const {
    if (setName) nameObject(type, reinterpret_cast<std::uint64_t>(object), text);
  }

  [[nodiscard]] VkResult bindingLayout(std::span<const ShaderSlot> slots, const BindingLayout*& out);

  // --- work for the card ---
  struct Work {
    std::uint64_t recording = 0;
    std::span<const VkCommandBuffer> buffers = {};
    VkSemaphore waitFor = VK_NULL_HANDLE;  // before anything is written
    VkSemaphore signal = VK_NULL_HANDLE;
  };
  // First contents that wait are handed in before it. value becomes what Passage::waitValue takes.
  Code submit(const Work& work, std::uint64_t* value = nullptr);
  Code submitUploads();

  // First contents of new objects; see Transfers. fill is called with the waiting batch under its lock.
  template <class Fill>
  void upload(Fill fill) {
    bool full = false;
    {
      std::lock_guard lock(uploadMutex_);
      if (!uploadRecording_) uploadRecording_ = passage.begin();
      fill(uploads_);
      full = uploads_.large();
    }
    if (full) flushUploads();
  }

  std::mutex queueMutex;  // around the queue: submitting and presenting

 private:
  void nameObject(VkObjectType type, std::uint64_t object, const std::string& text) const;
  struct UploadCommands {
    VkCommandPool pool = VK_NULL_HANDLE;
    VkCommandBuffer buffer = VK_NULL_HANDLE;
    std::uint64_t recording = 0;
  };
  VkCommandBuffer recordUploads(std::uint64_t& recording);
  void flushUploads();

  std::mutex messageMutex_;
  std::vector<std::string> messages_;

  std::mutex layoutMutex_;
  std::map<std::vector<std::uint32_t>, std::unique_ptr<BindingLayout>> layouts_;

  std::uint64_t submittedValue_ = 0;
  std::vector<VkCommandBufferSubmitInfo> batch_;
  std::deque<UploadCommands> uploadCommands_;
  std::mutex uploadMutex_;
  Transfers uploads_;
  std::uint64_t uploadRecording_ = 0;
};

// A command buffer in a pool of its own, which is reset as a whole.
[[nodiscard]] VkResult makeCommandPool(const Core& core, VkCommandPool& pool,
                                       std::span<VkCommandBuffer> buffers);
[[nodiscard]] VkResult allocateCommands(const Core& core, VkCommandPool pool,
                                        std::span<VkCommandBuffer> buffers);
[[nodiscard]] VkResult beginCommands(VkCommandBuffer buffer);

}  // namespace platform::gpu
