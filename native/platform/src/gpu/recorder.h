#pragma once
#include <array>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "gpu/objects.h"

namespace platform::gpu {

// What stands behind Commands. The first command buffer of each submission holds texture updates and resets of
// timestamps that nothing drawn so far depends on, so that they don't interrupt the drawing in the others.
class Commands::Recorder {
 public:
  Recorder(std::shared_ptr<Core> core, std::string name);
  ~Recorder();

  void setTargets(const Texture& colour, const Texture& depth);
  void clearColour(const std::array<float, 4>& colour);
  void clearDepth(float depth);
  void setViewport(const VkViewport& viewport);
  void setPipeline(const Pipeline& pipeline);
  void setStream(std::uint32_t stream, const Buffer& buffer);
  void setIndices(const Buffer& buffer);
  void setConstants(std::uint32_t slot, const Buffer& buffer);
  void setSampler(std::uint32_t slot, const Sampler& sampler);
  void setResource(std::uint32_t binding, const Texture& texture, const Buffer& buffer);
  void write(const Buffer& buffer, Bytes contents);
  // Makes everything that is bound known to the card. False when there is nothing to draw with or to.
  bool ready(bool indexed);
  VkCommandBuffer main() const { return now_.main; }

  void resolve(const Image& from, const Image& to);
  void copy(const Image& from, const Image& to);
  void update(const Image& image, const Region& region, const Pixels& pixels);
  void generateLevels(const Image& image);
  void read(const Image& image, Readback::Copy& out);
  void stamp(const Timestamps& stamps, std::uint32_t index);
  void drew(std::uint64_t corners);
  void startDrawing();
  // To a picture of the window, which may have another size by now.
  void copyOut(const Image& from, VkImage to, VkExtent2D size);

  Code submit(VkSemaphore waitFor = VK_NULL_HANDLE, VkSemaphore signal = VK_NULL_HANDLE);
  Code finish();
  void reset();

 private:
  struct Submission {
    VkCommandPool pool = VK_NULL_HANDLE;
    std::vector<VkCommandBuffer> buffers = {};  // all that the pool has
    std::size_t used = 0;
    VkCommandBuffer main = VK_NULL_HANDLE;  // the last of those used
    std::uint64_t recording = 0;
    std::uint64_t value = 0;
  };
  struct Slice {
    VkBuffer buffer = VK_NULL_HANDLE;
    std::uint64_t offset = 0;
    std::byte* memory = nullptr;
  };
  struct Away {
    ImageParts parts;  // not the texture: it may be dropped before the recording is handed in
    VkImageLayout layout = homeLayout;
  };

  bool open();         // a recording, if none is
  bool beginBuffer();  // after the one before, of the same recording
  void heedBarriers(VkCommandBuffer buffer) const;
  void fail(Code code) {
    if (!failure_) failure_ = code;
  }
  Slice take(std::size_t bytes);

  void beginRendering();
  void pauseRendering();
  void endRendering();  // and applies clears that no draw followed
  void want(const Image& image, VkImageLayout layout, bool contents = true);
  void flushBarriers();
  void allHome();

  void settleTextures(std::uint64_t bindings);
  void push(const BindingLayout& layout, const std::array<std::uint64_t, 2>& bindings);
  void bindStreams();
  void touch(std::uint32_t binding) { changed_[binding / 64] |= std::uint64_t{1} << binding % 64; }
  void touchAll();

  std::shared_ptr<Core> core_;
  std::string name_;
  Code failure_ = errorNone;

  Submission now_;
  std::deque<Submission> running_;
  Transfers before_;
  std::vector<std::pair<Timestamps, std::uint32_t>> resets_, lateStamps_;

  // The software device's: corners since it began to draw, and the stamps that make it begin.
  static constexpr std::uint32_t mostStarts = 256;
  std::uint64_t kept_ = 0;
  Timestamps starts_;
  std::uint32_t nextStart_ = 0;

  std::shared_ptr<RingChunk> chunk_;
  std::uint64_t chunkUsed_ = 0;

  // Targets.
  Texture colour_, depth_;
  TargetFormats formats_;
  VkExtent2D extent_ = {};
  bool rendering_ = false;
  bool clearColour_ = false, clearDepth_ = false;  // when the rendering begins
  VkClearValue colourValue_ = {}, depthValue_ = {};
  VkViewport viewport_ = {};

  // Textures that are not ready to be sampled, and the barriers that wait to be recorded.
  std::vector<Away> away_;
  std::vector<VkImageMemoryBarrier2> barriers_;

  // What is bound, and what of it the card doesn't know yet.
  Pipeline pipeline_;
  std::array<Buffer, 8> streams_;
  Buffer indices_;
  std::array<Buffer, 4> constants_;
  std::array<Sampler, 16> samplers_;
  std::array<Texture, 64> textures_;  // by binding, from firstTexture
  std::array<Buffer, 64> buffers_;
  std::array<std::uint64_t, 2> changed_ = {};  // a bit for each binding
  const BindingLayout* pushed_ = nullptr;
  std::uint32_t streamsChanged_ = 0;
  bool indicesChanged_ = false, pipelineChanged_ = false, viewportChanged_ = false;
};

}  // namespace platform::gpu

// The memory that a texture was copied to, and which recording does it.
struct platform::gpu::Readback::Copy {
  std::shared_ptr<Core> core;
  Range memory;
  std::uint32_t width = 0, height = 0;
  Format format = Format::none;
  std::uint64_t recording = 0;

  ~Copy() {
    if (core) core->passage.retire({}, memory);
  }
};
