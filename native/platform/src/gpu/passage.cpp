/*
 * Tracks recordings by number and puts off destroying what was retired while they might use it.
 * begin hands out rising numbers, submitted adds the timeline semaphore value that marks the end,
 * and update compares these values with the counter. retire stamps things with next_, and collect
 * destroys from the front of the queue as the oldest unfinished recording moves on. mutex_ guards
 * both lists, and update expects its caller to hold it. open has to come first, since the rest
 * relies on device_ and semaphore_.
 */
#include "gpu/passage.h"

#include <algorithm>
#include <vector>

namespace platform::gpu {

VkResult Passage::open(VkDevice device, Memory& memory) {
  device_ = device;
  memory_ = &memory;
  VkSemaphoreTypeCreateInfo type = {VK_STRUCTURE_TYPE_SEMAPHORE_TYPE_CREATE_INFO};
  type.semaphoreType = VK_SEMAPHORE_TYPE_TIMELINE;
  const VkSemaphoreCreateInfo info = {VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO, &type, 0};
  return vkCreateSemaphore(device_, &info, nullptr, &semaphore_);
}

void Passage::close() {
  for (const Retired& retired : retired_) destroy(retired);
  retired_.clear();
  vkDestroySemaphore(device_, semaphore_, nullptr);
}

std::uint64_t Passage::begin() {
  std::lock_guard lock(mutex_);
  // Numbers rise and entries join at the back, so the front is the oldest unfinished recording;
  // collect relies on that.
  unfinished_.push_back({next_, 0});
  return next_++;
}

void Passage::submitted(std::uint64_t recording, std::uint64_t value) {
  std::lock_guard lock(mutex_);
  for (Recording& entry : unfinished_) {
    if (entry.number == recording) entry.value = value;
  }
}

void Passage::abandon(std::uint64_t recording) {
  std::lock_guard lock(mutex_);
  std::erase_if(unfinished_, [&](const Recording& entry) { return entry.number == recording; });
}

// Takes finished recordings out of the list.
void Passage::update() {
  std::uint64_t reached = 0;
  if (!lost_ && vkGetSemaphoreCounterValue(device_, semaphore_, &reached) != VK_SUCCESS) lost_ = true;
  // An open recording has value 0 and stays listed even after a loss, until it is abandoned or
  // gets a value.
  std::erase_if(unfinished_, [&](const Recording& entry) {
    return entry.value != 0 && (lost_ || entry.value <= reached);
  });
}

Passage::State Passage::state(std::uint64_t recording) {
  std::lock_guard lock(mutex_);
  update();
  for (const Recording& entry : unfinished_) {
    if (entry.number == recording) return entry.value == 0 ? State::open : State::running;
  }
  return State::done;
}

VkResult Passage::wait(std::uint64_t recording) {
  // Stays 0 when the recording is no longer listed; a timeline counter is at least 0, so the wait
  // then returns at once. The lock is released before waiting, so that other threads can go on.
  std::uint64_t value = 0;
  {
    std::lock_guard lock(mutex_);
    for (const Recording& entry : unfinished_) {
      if (entry.number == recording) value = entry.value;
    }
  }
  return waitValue(value);
}

VkResult Passage::waitValue(std::uint64_t value) {
  VkSemaphoreWaitInfo info = {VK_STRUCTURE_TYPE_SEMAPHORE_WAIT_INFO};
  info.semaphoreCount = 1;
  info.pSemaphores = &semaphore_;
  info.pValues = &value;
  return vkWaitSemaphores(device_, &info, UINT64_MAX);
}

void Passage::retire(std::initializer_list<Handle> handles, const Range& memory) {
  std::lock_guard lock(mutex_);
  for (const Handle& handle : handles) {
    if (handle.value) retired_.push_back({next_, handle, {}});
  }
  // Queued after the handles, so that an image is destroyed before its memory is given back.
  if (memory.block) retired_.push_back({next_, Handle(VK_OBJECT_TYPE_DEVICE_MEMORY, memory.memory), memory});
}

void Passage::collect() {
  std::vector<Retired> free;
  {
    std::lock_guard lock(mutex_);
    update();
    // With recordings 1 and 2 begun, a retired handle is stamped 3. While 2 is unfinished, 3 > 2
    // keeps it; once 3 is the oldest, or none is left, it goes. Stamps never fall along the queue,
    // so the search can stop at the first that must wait.
    const std::uint64_t oldest = unfinished_.empty() ? next_ : unfinished_.front().number;
    const auto end = std::find_if(retired_.begin(), retired_.end(),
                                  [&](const Retired& retired) { return retired.before > oldest; });
    free.assign(retired_.begin(), end);
    retired_.erase(retired_.begin(), end);
  }
  for (const Retired& retired : free) destroy(retired);
}

void Passage::lose() {
  std::lock_guard lock(mutex_);
  lost_ = true;
}

void Passage::destroy(const Retired& retired) const {
  const std::uint64_t value = retired.handle.value;
  switch (retired.handle.type) {
    case VK_OBJECT_TYPE_IMAGE:
      return vkDestroyImage(device_, reinterpret_cast<VkImage>(value), nullptr);
    case VK_OBJECT_TYPE_IMAGE_VIEW:
      return vkDestroyImageView(device_, reinterpret_cast<VkImageView>(value), nullptr);
    case VK_OBJECT_TYPE_BUFFER_VIEW:
      return vkDestroyBufferView(device_, reinterpret_cast<VkBufferView>(value), nullptr);
    case VK_OBJECT_TYPE_SAMPLER:
      return vkDestroySampler(device_, reinterpret_cast<VkSampler>(value), nullptr);
    case VK_OBJECT_TYPE_PIPELINE:
      return vkDestroyPipeline(device_, reinterpret_cast<VkPipeline>(value), nullptr);
    case VK_OBJECT_TYPE_QUERY_POOL:
      return vkDestroyQueryPool(device_, reinterpret_cast<VkQueryPool>(value), nullptr);
    case VK_OBJECT_TYPE_COMMAND_POOL:
      return vkDestroyCommandPool(device_, reinterpret_cast<VkCommandPool>(value), nullptr);
    default:
      return memory_->give(retired.memory);
  }
}

}  // namespace platform::gpu
