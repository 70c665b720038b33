#pragma once
#include <vulkan/vulkan.h>

#include <cstdint>
#include <deque>
#include <initializer_list>
#include <mutex>
#include <utility>

#include "gpu/memory.h"

namespace platform::gpu {

// A handle of the card's interface that is to be destroyed.
struct Handle {
  VkObjectType type = VK_OBJECT_TYPE_UNKNOWN;
  std::uint64_t value = 0;

  Handle(VkImage image) : Handle(VK_OBJECT_TYPE_IMAGE, image) {}
  Handle(VkImageView view) : Handle(VK_OBJECT_TYPE_IMAGE_VIEW, view) {}
  Handle(VkBufferView view) : Handle(VK_OBJECT_TYPE_BUFFER_VIEW, view) {}
  Handle(VkSampler sampler) : Handle(VK_OBJECT_TYPE_SAMPLER, sampler) {}
  Handle(VkPipeline pipeline) : Handle(VK_OBJECT_TYPE_PIPELINE, pipeline) {}
  Handle(VkQueryPool pool) : Handle(VK_OBJECT_TYPE_QUERY_POOL, pool) {}
  Handle(VkCommandPool pool) : Handle(VK_OBJECT_TYPE_COMMAND_POOL, pool) {}
  template <class T>
  Handle(VkObjectType what, T* object) : type(what), value(reinterpret_cast<std::uint64_t>(object)) {}
};

// Knows which recordings the card has not finished yet, and frees what was dropped once it has passed them.
// A recording may use whatever was alive while it was open, so what is dropped waits for every recording that
// had begun by then; nothing has to be counted while drawing. Any thread.
class Passage {
 public:
  [[nodiscard]] VkResult open(VkDevice device, Memory& memory);
  void close();  // the card must be idle

  std::uint64_t begin();  // a recording begins; answers its number, never 0
  void submitted(std::uint64_t recording, std::uint64_t value);
  void abandon(std::uint64_t recording);

  enum class State : std::uint8_t { open, running, done };
  State state(std::uint64_t recording);
  // Waits for a recording that was submitted.
  VkResult wait(std::uint64_t recording);
  VkResult waitValue(std::uint64_t value);

  void retire(std::initializer_list<Handle> handles, const Range& memory = {});
  void collect();  // frees what can be freed
  void lose();     // after the loss of the device everything counts as done

  VkSemaphore semaphore() const { return semaphore_; }

 private:
  struct Recording {
    std::uint64_t number = 0;
    std::uint64_t value = 0;  // of the semaphore when it is done; 0 while it is open
  };
  struct Retired {
    std::uint64_t before = 0;  // waits for all recordings with a smaller number
    Handle handle;
    Range memory;
  };
  void update();
  void destroy(const Retired& retired) const;

  VkDevice device_ = VK_NULL_HANDLE;
  Memory* memory_ = nullptr;
  VkSemaphore semaphore_ = VK_NULL_HANDLE;
  std::mutex mutex_;
  std::uint64_t next_ = 1;
  bool lost_ = false;
  std::deque<Recording> unfinished_;  // by number
  std::deque<Retired> retired_;
};

}  // namespace platform::gpu
