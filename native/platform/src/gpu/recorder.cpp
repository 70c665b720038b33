/*
 * Turns bound state and draws into Vulkan command buffers and hands them to the card. The setters
 * mostly just note what is bound and mark it as changed; ready opens a recording if needed and
 * records what the next draw lacks. write puts the contents of dynamic buffers into fresh slices
 * of a shared chunk. submit ends the recording and moves it to running_, from where open takes its
 * command pool again once Passage reports it done. Errors gather in failure_ until submit returns
 * them.
 */
#include "gpu/recorder.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace platform::gpu {
namespace {

constexpr std::size_t mostRunning = 4;  // submissions that the card may be behind
constexpr std::uint64_t chunkBytes = 1 << 20;
constexpr std::uint64_t chunkStep = 64;

}  // namespace

Commands::Recorder::Recorder(std::shared_ptr<Core> core, std::string name)
    : core_(std::move(core)), name_(std::move(name)) {}

Commands::Recorder::~Recorder() {
  // Without this the number would stay unfinished in Passage, and nothing retired after it began
  // could be freed.
  if (now_.recording) core_->passage.abandon(now_.recording);
  if (now_.pool) core_->passage.retire({now_.pool});
  // The card may still be executing these, so their pools are retired and not destroyed here.
  for (const Submission& submission : running_) core_->passage.retire({submission.pool});
}

bool Commands::Recorder::open() {
  if (now_.recording) return true;
  if (core_->lost) {
    fail(core_->lost);
    return false;
  }
  // With four submissions running, waits for the oldest. That bounds how far the processor gets
  // ahead, and the pool just waited for can be taken again below.
  if (running_.size() >= mostRunning) core_->check(core_->passage.waitValue(running_.front().value));
  VkResult result = VK_SUCCESS;
  // A pool may be reset only when the card has finished with its buffers. The buffers stay
  // allocated and are used again from the start.
  if (!running_.empty() && core_->passage.state(running_.front().recording) == Passage::State::done) {
    now_ = std::move(running_.front());
    running_.pop_front();
    result = vkResetCommandPool(core_->device, now_.pool, 0);
  } else {
    now_ = {};
    // Buffer 0 is kept for what submit must put before the rest; buffer 1 is the first that draws
    // are recorded into.
    now_.buffers.resize(2);
    result = makeCommandPool(*core_, now_.pool, now_.buffers);
  }
  now_.used = 1;  // after what goes before
  if (result != VK_SUCCESS || !beginBuffer()) {
    fail(core_->check(result));
    core_->passage.retire({now_.pool});
    now_ = {};
    return false;
  }
  heedBarriers(now_.main);
  // Comes last, so that a failure above leaves no open number behind in Passage.
  now_.recording = core_->passage.begin();
  return true;
}

// Mesa's software device passes over a barrier with which a command buffer begins. Where the processor copies, it must
// wait for what is still being drawn.
void Commands::Recorder::heedBarriers(VkCommandBuffer buffer) const {
  // Some command has to stand before the barrier. Depth bias is not among the dynamic states of
  // our pipelines, so setting it changes no drawing.
  if (core_->info.software) vkCmdSetDepthBias(buffer, 0, 0, 0);  // anything will do
}

bool Commands::Recorder::beginBuffer() {
  VkResult result = VK_SUCCESS;
  // Happens when one recording needs more buffers than the pool has given so far. The added one
  // stays with the pool for later recordings.
  if (now_.used == now_.buffers.size()) {
    now_.buffers.push_back(VK_NULL_HANDLE);
    result = allocateCommands(*core_, now_.pool, std::span(now_.buffers).last(1));
  }
  if (result == VK_SUCCESS) result = beginCommands(now_.buffers[now_.used]);
  if (result != VK_SUCCESS) {
    fail(core_->check(result));
    return false;
  }
  now_.main = now_.buffers[now_.used++];
  core_->name(VK_OBJECT_TYPE_COMMAND_BUFFER, now_.main, name_);
  // A command buffer starts without any bound state, so everything has to be recorded again.
  touchAll();
  return true;
}

void Commands::Recorder::touchAll() {
  changed_ = {~std::uint64_t{0}, ~std::uint64_t{0}};
  pushed_ = nullptr;
  // One bit for each of the eight streams.
  streamsChanged_ = 0xFF;
  indicesChanged_ = pipelineChanged_ = viewportChanged_ = true;
}

void Commands::Recorder::reset() {
  setTargets(nullptr, nullptr);
  pipeline_ = nullptr;
  streams_ = {};
  indices_ = nullptr;
  constants_ = {};
  samplers_ = {};
  textures_ = {};
  buffers_ = {};
  touchAll();
}

// --- dynamic buffers ---

Commands::Recorder::Slice Commands::Recorder::take(std::size_t bytes) {
  // Rounds up to a multiple of 64: 100 bytes take 128, and an empty request counts as 1 byte and
  // takes 64. So chunkUsed_ remains a multiple of 64 too.
  const std::uint64_t needed = (std::max<std::uint64_t>(bytes, 1) + chunkStep - 1) / chunkStep * chunkStep;
  // What is left of the old chunk is not used any more. A request above chunkBytes gets a chunk of
  // its own size.
  if (!chunk_ || chunk_->memory.bytes - chunkUsed_ < needed) {
    Range memory;
    const VkResult result =
        core_->memory.takeBuffer(std::max(needed, chunkBytes), MemoryKind::upload, memory);
    if (result != VK_SUCCESS) {
      fail(core_->check(result));
      return {};
    }
    chunk_ = std::make_shared<RingChunk>(*core_, memory);
    chunkUsed_ = 0;
  }
  const Range& memory = chunk_->memory;
  const Slice slice = {memory.buffer, memory.offset + chunkUsed_, memory.mapped + chunkUsed_};
  chunkUsed_ += needed;
  return slice;
}

// Each write goes to a new slice, so draws recorded earlier keep reading the old contents. The
// buffer then lies elsewhere, and the slots that hold it must be marked, or the next draw would go
// on using the old place.
void Commands::Recorder::write(const Buffer& buffer, Bytes contents) {
  const BufferObject& object = bufferOf(buffer);
  if (!object.dynamic) return fail(errorInvalidArgument);
  const Slice slice = take(contents.size());
  if (!slice.memory) return;
  std::memcpy(slice.memory, contents.data(), contents.size());
  // An empty buffer counts as unbound: push and bindStreams pass a null handle for it, and ready
  // refuses an indexed draw.
  object.buffer = contents.empty() ? VK_NULL_HANDLE : slice.buffer;
  object.offset = slice.offset;
  object.size = contents.size();
  // Sharing the chunk keeps it alive for as long as the buffer points into it, even after take has
  // moved on to another.
  if (object.chunk != chunk_) object.chunk = chunk_;
  if (object.use == BufferUse::constants) {
    for (std::uint32_t slot = 0; slot < constants_.size(); ++slot) {
      if (constants_[slot] == buffer) changed_[0] |= std::uint64_t{1} << slot;
    }
  } else if (object.use == BufferUse::shader) {
    // The view covers the old slice. Draws already recorded may read through it, so it is retired.
    if (object.view) core_->passage.retire({std::exchange(object.view, VK_NULL_HANDLE)});
    for (std::uint32_t slot = 0; slot < buffers_.size(); ++slot) {
      if (buffers_[slot] == buffer) touch(firstTexture + slot);
    }
  } else {
    for (std::uint32_t stream = 0; stream < streams_.size(); ++stream) {
      if (streams_[stream] == buffer) streamsChanged_ |= 1u << stream;
    }
    indicesChanged_ |= indices_ == buffer;
  }
}

// --- what is bound ---

void Commands::Recorder::setPipeline(const Pipeline& pipeline) {
  if (pipeline_ == pipeline) return;
  pipeline_ = pipeline;
  pipelineChanged_ = true;
}

void Commands::Recorder::setStream(std::uint32_t stream, const Buffer& buffer) {
  if (stream >= streams_.size()) return fail(errorInvalidArgument);
  if (streams_[stream] == buffer) return;
  streams_[stream] = buffer;
  streamsChanged_ |= 1u << stream;
}

void Commands::Recorder::setIndices(const Buffer& buffer) {
  if (indices_ == buffer) return;
  indices_ = buffer;
  indicesChanged_ = true;
}

void Commands::Recorder::setConstants(std::uint32_t slot, const Buffer& buffer) {
  if (slot >= constants_.size()) return fail(errorInvalidArgument);
  if (constants_[slot] == buffer) return;
  constants_[slot] = buffer;
  touch(slot);
}

void Commands::Recorder::setSampler(std::uint32_t slot, const Sampler& sampler) {
  if (slot >= samplers_.size()) return fail(errorInvalidArgument);
  if (samplers_[slot] == sampler) return;
  samplers_[slot] = sampler;
  touch(firstSampler + slot);
}

void Commands::Recorder::setResource(std::uint32_t binding, const Texture& texture, const Buffer& buffer) {
  // A binding below firstTexture wraps round to a huge number, so the one comparison below refuses
  // it as well.
  const std::uint32_t slot = binding - firstTexture;
  if (slot >= textures_.size()) return fail(errorInvalidArgument);
  // A texture and a buffer share the slot, and setting it replaces both.
  if (textures_[slot] == texture && buffers_[slot] == buffer) return;
  textures_[slot] = texture;
  buffers_[slot] = buffer;
  touch(binding);
}

// --- before a draw ---

bool Commands::Recorder::ready(bool indexed) {
  // False means that the draw can't be recorded. open is asked last, so a draw that lacks
  // something starts no recording.
  if (!pipeline_ || (!colour_ && !depth_) || (indexed && !indices_) || !open()) return false;
  const PipelineObject& pipeline = pipelineOf(pipeline_);
  const BindingLayout& layout = *pipeline.bindings;
  // Answers which changed bindings this pipeline names. If another layout was pushed last,
  // everything counts as changed. Changes that the pipeline does not name stay marked for a later
  // one.
  const auto follow = [&] {
    if (pushed_ != &layout) changed_ = {~std::uint64_t{0}, ~std::uint64_t{0}};
    pushed_ = &layout;
    return std::array{changed_[0] & layout.named[0], changed_[1] & layout.named[1]};
  };
  if (const std::uint64_t textures = follow()[1]) settleTextures(textures);
  if (!rendering_) beginRendering();
  const std::array<std::uint64_t, 2> wanted = follow();  // a new command buffer knows nothing yet
  if (pipelineChanged_) {
    VkPipeline variant = VK_NULL_HANDLE;
    if (const Code code = pipeline.variant(formats_, variant)) {
      fail(code);
      return false;
    }
    vkCmdBindPipeline(now_.main, VK_PIPELINE_BIND_POINT_GRAPHICS, variant);
    pipelineChanged_ = false;
  }
  if (wanted[0] | wanted[1]) push(layout, wanted);
  // What isn't clipped stays just inside, and so tells itself from a depth that was cleared to 0.
  const float least = pipeline.raster.depthClip ? 0 : 1e-9f;
  if (viewport_.minDepth != least) {
    viewport_.minDepth = least;
    viewportChanged_ = true;
  }
  if (viewportChanged_) {
    // A negative height keeps the picture as matrices and shaders mean it: upwards is up.
    VkViewport flipped = viewport_;
    // For y = 0 and a height of 720 this gives y = 720 and height -720: a vertex at y = 1 lands on
    // row 0, one at y = -1 on row 720.
    flipped.y += viewport_.height;
    flipped.height = -viewport_.height;
    const VkRect2D scissor = {{0, 0}, extent_};
    vkCmdSetViewport(now_.main, 0, 1, &flipped);
    vkCmdSetScissor(now_.main, 0, 1, &scissor);
    viewportChanged_ = false;
  }
  if (streamsChanged_) bindStreams();
  if (indexed && indicesChanged_) {
    const BufferObject& indices = bufferOf(indices_);
    // indicesChanged_ stays set, so the next indexed draw looks at the buffer again.
    if (!indices.buffer) return false;
    vkCmdBindIndexBuffer(now_.main, indices.buffer, indices.offset,
                         indices.use == BufferUse::indices32 ? VK_INDEX_TYPE_UINT32 : VK_INDEX_TYPE_UINT16);
    indicesChanged_ = false;
  }
  return true;
}

// What an earlier draw has drawn, this one may sample.
void Commands::Recorder::settleTextures(std::uint64_t bindings) {
  // Clears the lowest set bit each round: 1010 in binary visits slots 1 and 3. Bit i of this half
  // stands for texture slot i.
  for (; bindings; bindings &= bindings - 1) {
    const Texture& texture = textures_[static_cast<std::size_t>(std::countr_zero(bindings))];
    if (!texture) continue;
    const Image& image = imageOf(texture).texels();
    image.usedIn.store(now_.recording, std::memory_order_relaxed);
    const bool drawnTo =
        (colour_ && &image == &imageOf(colour_).texels()) || (depth_ && &image == &imageOf(depth_).texels());
    // A texture that is also being drawn to keeps its layout; push binds nothing in its place.
    if (!drawnTo && !away_.empty()) want(image, homeLayout);
  }
  if (!barriers_.empty()) pauseRendering();  // they are recorded when it begins again
}

void Commands::Recorder::push(const BindingLayout& layout, const std::array<std::uint64_t, 2>& bindings) {
  union Info {
    VkDescriptorBufferInfo buffer;
    VkDescriptorImageInfo image;
    VkBufferView view;
  };
  // Left uninitialised, so add must fill in what Vulkan reads for the type. The arrays don't move,
  // so the pointers from writes into infos hold until the descriptors are pushed. makePipeline
  // refuses more than 32 bindings.
  std::array<VkWriteDescriptorSet, 32> writes;
  std::array<Info, 32> infos;
  std::uint32_t count = 0;
  auto add = [&](std::uint32_t binding) {
    VkWriteDescriptorSet& write = writes[count];
    Info& info = infos[count++];
    write.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET;
    write.pNext = nullptr;
    write.dstSet = VK_NULL_HANDLE;
    write.dstBinding = binding;
    write.dstArrayElement = 0;
    write.descriptorCount = 1;
    write.descriptorType = layout.types[binding];
    // Meaningful for textures and buffers alone; for lower bindings it wraps round, and the cases
    // for constants and samplers don't use it.
    const std::uint32_t slot = binding - firstTexture;
    auto range = [&](const Buffer& buffer) {
      const BufferObject* object = buffer ? &bufferOf(buffer) : nullptr;
      const bool filled = object && object->buffer;
      info.buffer.buffer = filled ? object->buffer : VK_NULL_HANDLE;
      info.buffer.offset = filled ? object->offset : 0;
      // Vulkan demands offset 0 and the whole size along with a null buffer.
      info.buffer.range = filled ? object->size : VK_WHOLE_SIZE;
      write.pBufferInfo = &info.buffer;
    };
    switch (layout.kinds[binding]) {
      case ShaderSlotKind::constants:
        // Bindings that lie a multiple of the slot count apart read the same slot.
        range(constants_[binding % constants_.size()]);
        break;
      case ShaderSlotKind::structuredBuffer:
        range(buffers_[slot]);
        break;
      case ShaderSlotKind::sampler: {
        const Sampler& sampler = samplers_[(binding - firstSampler) % samplers_.size()];
        // Unlike images and buffers, a sampler can't be a null descriptor, so an empty slot gets a
        // plain one.
        info.image = {sampler ? sampler->sampler : core_->plainSampler, VK_NULL_HANDLE, homeLayout};
        write.pImageInfo = &info.image;
        break;
      }
      case ShaderSlotKind::texelBuffer:
        info.view = buffers_[slot] ? bufferOf(buffers_[slot]).texelView() : VK_NULL_HANDLE;
        write.pTexelBufferView = &info.view;
        break;
      default: {
        const Image* image = textures_[slot] ? &imageOf(textures_[slot]) : nullptr;
        // Compares the underlying texels, so another image object over the same texels is caught
        // too. Sampling what is being drawn to is undefined here, so the shader gets a null image.
        if (image && ((colour_ && &image->texels() == &imageOf(colour_).texels()) ||
                      (depth_ && &image->texels() == &imageOf(depth_).texels()))) {
          image = nullptr;
        }
        info.image = {VK_NULL_HANDLE, VK_NULL_HANDLE, homeLayout};
        if (image) {
          // Bindings from firstVertexTexture on use the image's own views, even where it has a
          // twin.
          const bool corners = binding >= firstVertexTexture;  // worked out at once, not in their turn
          const bool twin = image->parts.twin && !corners;
          const bool layers = layout.layered[1] >> (binding - 64) & 1;
          if (twin)
            info.image.imageView = layers ? image->twinArray : image->twinFlat;
          else
            info.image.imageView = layers ? image->array : image->flat;
        }
        write.pImageInfo = &info.image;
      }
    }
  };
  for (std::uint32_t half = 0; half < 2; ++half) {
    for (std::uint64_t bits = bindings[half]; bits; bits &= bits - 1) {
      // Bit 3 of half 1 is binding 64 + 3 = 67.
      add(half * 64 + static_cast<std::uint32_t>(std::countr_zero(bits)));
    }
    changed_[half] &= ~bindings[half];
  }
  core_->pushDescriptors(now_.main, VK_PIPELINE_BIND_POINT_GRAPHICS, layout.pipeline, 0, count,
                         writes.data());
}

void Commands::Recorder::bindStreams() {
  // Binds one run from the lowest changed stream to the highest. Changes in 2 and 4 give first = 2
  // and end = 5, so 3 is bound again as it was. At least one bit must be set, or the count would
  // wrap round.
  const auto first = static_cast<std::uint32_t>(std::countr_zero(streamsChanged_));
  const auto end = static_cast<std::uint32_t>(std::bit_width(streamsChanged_));
  std::array<VkBuffer, 8> buffers = {};
  std::array<VkDeviceSize, 8> offsets = {};
  for (std::uint32_t stream = first; stream < end; ++stream) {
    const BufferObject* object = streams_[stream] ? &bufferOf(streams_[stream]) : nullptr;
    if (!object || !object->buffer) continue;
    buffers[stream] = object->buffer;
    offsets[stream] = object->offset;
  }
  vkCmdBindVertexBuffers(now_.main, first, end - first, &buffers[first], &offsets[first]);
  streamsChanged_ = 0;
}

// --- handing in ---

Code Commands::Recorder::submit(VkSemaphore waitFor, VkSemaphore signal) {
  if (now_.recording || clearColour_ || clearDepth_ || !before_.empty()) {
    if (open()) {
      endRendering();
      allHome();
      fail(core_->check(vkEndCommandBuffer(now_.main)));
      std::span<const VkCommandBuffer> buffers(now_.buffers.data(), now_.used);
      // Buffer 0 is recorded last but runs first, when what it must contain is known. Query resets
      // belong here because Vulkan forbids them while rendering. If there is nothing for it, it
      // was never begun and is left out.
      if (!before_.empty() || !resets_.empty()) {
        fail(core_->check(beginCommands(buffers[0])));
        heedBarriers(buffers[0]);
        for (const auto& [stamps, index] : resets_) vkCmdResetQueryPool(buffers[0], stamps->pool, index, 1);
        resets_.clear();
        before_.record(buffers[0]);
        fail(core_->check(vkEndCommandBuffer(buffers[0])));
      } else {
        buffers = buffers.subspan(1);
      }
      // Stores the semaphore value of this submission in now_.value, which open and finish later
      // wait for.
      fail(core_->submit({now_.recording, buffers, waitFor, signal}, &now_.value));
      // Leaves now_ empty, so the next draw opens a new recording.
      running_.push_back(std::exchange(now_, {}));
    }
  }
  return std::exchange(failure_, errorNone);
}

Code Commands::Recorder::finish() {
  const Code code = submit();
  if (code || running_.empty()) return code;
  // The timeline only rises, so reaching the newest value means that the earlier submissions are
  // done as well.
  return core_->check(core_->passage.waitValue(running_.back().value));
}

}  // namespace platform::gpu
