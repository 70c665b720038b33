/*
 * Creates textures, views, buffers, samplers and timestamps and hands them out as shared pointers.
 * Contents go straight into mapped memory where a buffer allows it, and otherwise through a
 * staging range whose copy is recorded by core_->upload. Each object keeps the core alive, and
 * destructors pass handles and memory to core->passage.retire instead of destroying them on the
 * spot, because the card may still be using them. That also makes early returns simple: a
 * half-built object cleans up whatever it already holds.
 */
#include "gpu/objects.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace platform::gpu {
namespace {

// `of` is passed separately because the same description serves the image and its twin. A plain 2D
// view may cover only one layer, so it shows layer 0, while the array view takes them all.
VkResult makeImageView(const Core& core, const Image& image, VkImage of, VkImageViewType type,
                       std::uint32_t levels, VkImageView& out) {
  VkImageViewCreateInfo info = {VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO};
  info.image = of;
  info.viewType = type;
  info.format = formatInfo(image.format).vulkan;
  info.subresourceRange = {image.parts.aspect, 0, levels, 0,
                           type == VK_IMAGE_VIEW_TYPE_2D ? 1 : VK_REMAINING_ARRAY_LAYERS};
  return vkCreateImageView(core.device, &info, nullptr, &out);
}

// Rows without an image are skipped, and the first failure stops the rest. Views made by then
// already sit in `image`, whose destructor retires them.
VkResult makeImageViews(const Core& core, Image& image, bool target) {
  const struct {
    VkImage of;
    VkImageViewType type;
    std::uint32_t levels;
    VkImageView& view;
  } all[] = {
      {image.parts.image, VK_IMAGE_VIEW_TYPE_2D, VK_REMAINING_MIP_LEVELS, image.flat},
      {image.parts.image, VK_IMAGE_VIEW_TYPE_2D_ARRAY, VK_REMAINING_MIP_LEVELS, image.array},
      {target ? image.parts.image : VK_NULL_HANDLE, VK_IMAGE_VIEW_TYPE_2D, 1, image.attachment},
      {image.parts.twin, VK_IMAGE_VIEW_TYPE_2D, VK_REMAINING_MIP_LEVELS, image.twinFlat},
      {image.parts.twin, VK_IMAGE_VIEW_TYPE_2D_ARRAY, VK_REMAINING_MIP_LEVELS, image.twinArray},
  };
  VkResult result = VK_SUCCESS;
  for (const auto& one : all) {
    if (one.of && result == VK_SUCCESS)
      result = makeImageView(core, image, one.of, one.type, one.levels, one.view);
  }
  return result;
}

// Reads image.levels, so the caller must set it first. Leaves the new handles in image.parts, even
// when making the twin fails after the first image succeeded.
VkResult makeImage(const Core& core, const TextureDesc& desc, Image& image) {
  const FormatInfo& format = formatInfo(desc.format);
  const bool depth = desc.format == Format::depth32;
  VkImageCreateInfo info = {VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO};
  // Without this flag makeView couldn't read the same texels in the partner format.
  if (format.partner != Format::none) info.flags = VK_IMAGE_CREATE_MUTABLE_FORMAT_BIT;
  info.imageType = VK_IMAGE_TYPE_2D;
  info.format = format.vulkan;
  info.extent = {desc.width, desc.height, 1};
  info.mipLevels = image.levels;
  info.arrayLayers = desc.layers;
  // Vulkan's flag for a sample count has the count as its value, 4 for four samples, so the number
  // works both in this cast and in the mask test below.
  info.samples = static_cast<VkSampleCountFlagBits>(desc.samples);
  info.tiling = VK_IMAGE_TILING_OPTIMAL;
  info.usage = VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;
  if (desc.target) {
    info.usage |= depth ? VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT : VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT;
  }
  VkImageFormatProperties limits;
  VkResult result = vkGetPhysicalDeviceImageFormatProperties(core.physical, info.format, info.imageType,
                                                             info.tiling, info.usage, info.flags, &limits);
  if (result != VK_SUCCESS) return result;
  if (desc.width > limits.maxExtent.width || desc.height > limits.maxExtent.height ||
      desc.layers > limits.maxArrayLayers || !(limits.sampleCounts & desc.samples)) {
    return VK_ERROR_FORMAT_NOT_SUPPORTED;
  }
  const std::uint64_t texels = std::uint64_t{desc.width} * desc.height * desc.layers * desc.samples;
  // Dividing the limit avoids an overflow that multiplying the texels could cause. Compressed
  // formats are left out because their blockBytes covers 16 texels, not one.
  if (!isBlockCompressed(desc.format) && texels > limits.maxResourceSize / format.blockBytes) {
    return VK_ERROR_OUT_OF_DEVICE_MEMORY;
  }
  // Whatever texture is bound, Mesa's software device waits until all is drawn if any of those bound was ever drawn to.
  // It draws in order, so there is no need; and of a second name for the same texels it knows no such thing. Nor does
  // the validation layer, which would take them for two textures.
  const bool twin = core.info.software && !core.info.validation && desc.samples == 1 &&
                    (desc.target || desc.levels == Levels::generated);
  // Both images need this flag and the same description, so that they read the shared memory in
  // the same way.
  if (twin) info.flags |= VK_IMAGE_CREATE_ALIAS_BIT;
  result = vkCreateImage(core.device, &info, nullptr, &image.parts.image);
  return twin && result == VK_SUCCESS ? vkCreateImage(core.device, &info, nullptr, &image.parts.twin)
                                      : result;
}

std::uint32_t wholeChain(std::uint32_t width, std::uint32_t height) {
  // Each level halves the longer side down to 1, which makes as many levels as that side has
  // binary digits: 300 × 20 gives 9, from 300, 150, 75 and so on to 1.
  return static_cast<std::uint32_t>(std::bit_width(std::max(width, height)));
}

// The rows of a level without the gaps between them.
void packRows(const Pixels& pixels, std::size_t row, std::uint32_t rows, std::byte* out) {
  const auto* from = static_cast<const std::byte*>(pixels.data);
  // A pitch of 0 means that the rows already lie close together.
  if (pixels.rowPitch == 0 || pixels.rowPitch == row) {
    std::memcpy(out, from, row * rows);
    return;
  }
  for (std::uint32_t y = 0; y < rows; ++y) std::memcpy(out + y * row, from + y * pixels.rowPitch, row);
}

}  // namespace

// --- textures ---

Image::~Image() {
  // Views go before the image they show. A view made by makeView borrows its handles from `shown`,
  // so only the texture itself may retire the image and the memory.
  core->passage.retire({flat, array, attachment, twinFlat, twinArray});
  if (!shown) core->passage.retire({parts.image, parts.twin}, memory);
}

Code Device::makeTexture(const TextureDesc& desc, Texture& out) {
  out = nullptr;
  if (core_->lost) return core_->lost;
  const FormatInfo& format = formatInfo(desc.format);
  const std::size_t given = desc.pixels.size();
  // The pixels must divide evenly among the layers. A compressed format needs them, because Vulkan
  // can't clear such an image, and a multisampled one refuses them, because it can't be copied to
  // from a buffer.
  if (format.format == Format::none || desc.width == 0 || desc.height == 0 || desc.layers == 0 ||
      !std::has_single_bit(desc.samples) || given % desc.layers != 0 ||
      (given == 0 && isBlockCompressed(desc.format)) || (given != 0 && desc.samples > 1)) {
    return errorInvalidArgument;
  }
  const std::uint32_t chain = wholeChain(desc.width, desc.height);
  const auto givenLevels = static_cast<std::uint32_t>(given / desc.layers);
  // Six pictures for two layers make three given levels. With no pictures, Levels::given still
  // yields one level.
  const std::uint32_t levels = desc.levels == Levels::one         ? 1
                               : desc.levels == Levels::generated ? chain
                                                                  : std::max(givenLevels, 1u);
  if (levels > chain || (givenLevels > 1 && desc.levels != Levels::given)) return errorInvalidArgument;

  auto image = std::make_shared<Image>();
  // Set before anything can fail, since the destructor reaches the passage through it.
  image->core = core_;
  image->name = desc.name;
  image->width = desc.width;
  image->height = desc.height;
  image->layers = desc.layers;
  image->levels = levels;
  image->samples = desc.samples;
  image->format = desc.format;
  image->parts = {VK_NULL_HANDLE,
                  desc.format == Format::depth32 ? VkImageAspectFlags{VK_IMAGE_ASPECT_DEPTH_BIT}
                                                 : VkImageAspectFlags{VK_IMAGE_ASPECT_COLOR_BIT},
                  desc.width,
                  desc.height,
                  levels,
                  desc.layers,
                  format.integer};
  VkResult result = makeImage(*core_, desc, *image);
  if (result == VK_SUCCESS) result = core_->memory.takeImage(image->parts.image, image->memory);
  // The twin gets no memory of its own: both images are bound to the same range. This must precede
  // the views, which need an image with memory behind it.
  for (const VkImage each : {image->parts.image, image->parts.twin}) {
    if (each && result == VK_SUCCESS)
      result = vkBindImageMemory(core_->device, each, image->memory.memory, image->memory.offset);
  }
  if (result == VK_SUCCESS) result = makeImageViews(*core_, *image, desc.target);
  if (result != VK_SUCCESS) return core_->check(result);
  image->bytes = image->memory.bytes;
  core_->name(VK_OBJECT_TYPE_IMAGE, image->parts.image, desc.name);

  // All levels behind each other in one piece of staging memory.
  struct Level {
    std::uint32_t width, height;
    std::size_t row;
    std::uint32_t rows;
    std::uint64_t offset;
  };
  std::vector<Level> sizes;
  std::uint64_t total = 0;
  for (std::size_t i = 0; i < given; ++i) {
    // Pictures come layer by layer, each with its levels in order: with three levels, number 4 is
    // level 1 of layer 1. Without pictures the loop doesn't run, so there is no division by zero.
    const auto level = static_cast<std::uint32_t>(i % givenLevels);
    const std::uint32_t width = std::max(desc.width >> level, 1u),
                        height = std::max(desc.height >> level, 1u);
    sizes.push_back({width, height, rowBytes(desc.format, width), rowCount(desc.format, height), total});
    // Copies must start at a multiple of the texel or block size, which a step of 16 ensures for
    // sizes of 1, 2, 4, 8 and 16. A level of 5 rows of 20 bytes takes 112 instead of 100.
    total += (sizes.back().row * sizes.back().rows + 15) / 16 * 16;
  }
  Range staging;
  if (given) {
    result = core_->memory.takeBuffer(total, MemoryKind::upload, staging);
    if (result != VK_SUCCESS) return core_->check(result);
    for (std::size_t i = 0; i < given; ++i) {
      // Mapped for certain here: typeFor accepts only visible memory for uploads, and makeBlock
      // maps such buffer blocks.
      packRows(desc.pixels[i], sizes[i].row, sizes[i].rows, staging.mapped + sizes[i].offset);
    }
  }
  core_->upload([&](Transfers& transfers) {
    transfers.image(image->parts, Transfers::Was::fresh);
    if (!given) transfers.clear(desc.clear);
    for (std::size_t i = 0; i < given; ++i) {
      // Row length and image height stay 0, which tells Vulkan that the rows are tightly packed,
      // as packRows left them.
      VkBufferImageCopy region = {};
      region.bufferOffset = staging.offset + sizes[i].offset;
      region.imageSubresource = {image->parts.aspect, static_cast<std::uint32_t>(i % givenLevels),
                                 static_cast<std::uint32_t>(i / givenLevels), 1};
      region.imageExtent = {sizes[i].width, sizes[i].height, 1};
      transfers.copy(staging.buffer, region, sizes[i].row * sizes[i].rows);
    }
    if (desc.levels == Levels::generated && given) transfers.generateLevels();
  });
  // Not given back directly, since the recorded copy still has to read it.
  core_->passage.retire({}, staging);
  out = std::move(image);
  return errorNone;
}

Code Device::makeView(const Texture& texture, Format format, Texture& out) {
  out = nullptr;
  if (!texture) return errorInvalidArgument;
  if (texture->format == format) {
    out = texture;
    return errorNone;
  }
  // The second test matters for formats without a partner: theirs is Format::none, which would
  // otherwise match a request for none.
  if (formatInfo(texture->format).partner != format || format == Format::none) return errorInvalidArgument;
  const Image& from = imageOf(texture);
  // Goes back to the texture itself, so views never form chains. Asking an sRGB view for the plain
  // format of its texture returns that texture, not a new view.
  if (from.shown) return makeView(from.shown, format, out);
  auto image = std::make_shared<Image>();
  // Copies only the public description. The handles and the memory in the rest of Image have a
  // different owner.
  static_cast<TextureInfo&>(*image) = from;
  image->format = format;
  image->core = core_;
  image->shown = texture;
  image->parts = from.parts;
  const VkResult result = makeImageViews(*core_, *image, from.attachment != VK_NULL_HANDLE);
  if (result != VK_SUCCESS) return core_->check(result);
  out = std::move(image);
  return errorNone;
}

// --- buffers ---

BufferObject::~BufferObject() {
  core->passage.retire({view}, memory);
}

VkBufferView BufferObject::texelView() const {
  // Several threads may want the view of the same buffer at once; the lock lets only one of them
  // make it.
  std::lock_guard lock(viewMutex);
  const std::uint32_t texel = formatInfo(format).blockBytes;
  if (view || texel == 0 || size < texel) return view;
  VkBufferViewCreateInfo info = {VK_STRUCTURE_TYPE_BUFFER_VIEW_CREATE_INFO};
  info.buffer = buffer;
  info.format = formatInfo(format).vulkan;
  info.offset = offset;
  // The range must be a whole number of texels: 100 bytes at 16 a texel gives 96, and the last 4
  // can't be read through the view.
  info.range = size / texel * texel;
  core->check(vkCreateBufferView(core->device, &info, nullptr, &view));
  return view;
}

Code Device::makeBuffer(const BufferDesc& desc, Buffer& out) {
  out = nullptr;
  if (core_->lost) return core_->lost;
  // Contents that can't be written later must come now; a dynamic buffer may start empty, with a
  // null handle and size 0.
  if (desc.contents.empty() && !desc.dynamic) return errorInvalidArgument;
  auto object = std::make_shared<BufferObject>();
  object->core = core_;
  object->name = desc.name;
  object->use = desc.use;
  object->format = desc.format;
  object->dynamic = desc.dynamic;
  const std::size_t bytes = desc.contents.size();
  if (!desc.dynamic) object->bytes = bytes;
  if (bytes) {
    Range& memory = object->memory;
    VkResult result = core_->memory.takeBuffer(bytes, MemoryKind::device, memory);
    if (result != VK_SUCCESS) return core_->check(result);
    // Where the device memory is mapped, the processor writes it in place and saves the staging
    // range and the copy.
    if (memory.mapped) {
      std::memcpy(memory.mapped, desc.contents.data(), bytes);
    } else {
      Range staging;
      result = core_->memory.takeBuffer(bytes, MemoryKind::upload, staging);
      if (result != VK_SUCCESS) return core_->check(result);
      std::memcpy(staging.mapped, desc.contents.data(), bytes);
      core_->upload([&](Transfers& transfers) {
        transfers.buffer(staging.buffer, memory.buffer, {staging.offset, memory.offset, bytes});
      });
      core_->passage.retire({}, staging);
    }
    // The handle belongs to the whole block, so it is useful only together with the offset. The
    // size is what was asked for, not the rounded length of the range.
    object->buffer = memory.buffer;
    object->offset = memory.offset;
    object->size = bytes;
  }
  out = std::move(object);
  return errorNone;
}

// --- samplers and timestamps ---

Code Device::makeSampler(const SamplerDesc& desc, Sampler& out) {
  out = nullptr;
  auto address = [](Address value) {
    return value == Address::wrap ? VK_SAMPLER_ADDRESS_MODE_REPEAT : VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
  };
  const bool levels = desc.filter == Filter::linearLevels || desc.filter == Filter::anisotropic;
  VkSamplerCreateInfo info = {VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO};
  info.magFilter = info.minFilter = desc.filter == Filter::nearest ? VK_FILTER_NEAREST : VK_FILTER_LINEAR;
  info.mipmapMode = levels ? VK_SAMPLER_MIPMAP_MODE_LINEAR : VK_SAMPLER_MIPMAP_MODE_NEAREST;
  info.addressModeU = address(desc.u);
  info.addressModeV = address(desc.v);
  info.addressModeW = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
  // The software device takes up to a thousand times as long for an anisotropic read. A sharper level instead
  // keeps roads from blurring.
  const bool anisotropic = desc.filter == Filter::anisotropic && desc.maxAnisotropy > 1;
  info.anisotropyEnable = anisotropic && !core_->info.software;
  // A negative bias picks a finer level: a computed 2 becomes 1.25.
  info.mipLodBias = anisotropic && core_->info.software ? -0.75f : 0;
  info.maxAnisotropy = std::clamp(desc.maxAnisotropy, 1.0f, 16.0f);
  info.compareEnable = desc.compare;
  // With comparison on, a read passes where the reference is not greater than the stored depth.
  info.compareOp = desc.compare ? VK_COMPARE_OP_LESS_OR_EQUAL : VK_COMPARE_OP_NEVER;
  // No upper limit, so the smallest levels stay within reach.
  info.maxLod = VK_LOD_CLAMP_NONE;
  auto sampler = std::make_shared<SamplerInfo>();
  sampler->core = core_;
  const VkResult result = vkCreateSampler(core_->device, &info, nullptr, &sampler->sampler);
  if (result != VK_SUCCESS) return core_->check(result);
  core_->name(VK_OBJECT_TYPE_SAMPLER, sampler->sampler, desc.name);
  out = std::move(sampler);
  return errorNone;
}

Code Device::makeTimestamps(std::uint32_t count, Timestamps& out) {
  out = nullptr;
  VkQueryPoolCreateInfo info = {VK_STRUCTURE_TYPE_QUERY_POOL_CREATE_INFO};
  info.queryType = VK_QUERY_TYPE_TIMESTAMP;
  info.queryCount = count;
  auto stamps = std::make_shared<TimestampsInfo>();
  stamps->core = core_;
  // The new entries are 0, by which readTimestamp recognises stamps that were never written.
  stamps->writtenIn.resize(count);
  const VkResult result = vkCreateQueryPool(core_->device, &info, nullptr, &stamps->pool);
  if (result != VK_SUCCESS) return core_->check(result);
  out = std::move(stamps);
  return errorNone;
}

double Device::timestampFrequency() const {
  // The period counts nanoseconds in a tick, so 10 gives 1e8 ticks a second.
  return 1e9 / core_->timestampPeriod;
}

Code Device::readTimestamp(const Timestamps& stamps, std::uint32_t index, bool wait, std::uint64_t& ticks) {
  if (!stamps || index >= stamps->writtenIn.size() || !stamps->writtenIn[index]) return errorInvalidArgument;
  const std::uint64_t recording = stamps->writtenIn[index];
  Passage::State state = core_->passage.state(recording);
  // Only a running recording is waited for. In any other unfinished state the call returns
  // errorStillDrawing, even with `wait` set.
  if (state == Passage::State::running && wait) {
    core_->check(core_->passage.wait(recording));
    state = Passage::State::done;
  }
  // Comes after the wait because that may be where the loss shows, and `done` would then be
  // untrue.
  if (core_->lost) return core_->lost;
  if (state != Passage::State::done) return errorStillDrawing;
  // Asks without a wait flag, as the recording that wrote the stamp has finished by now.
  return core_->check(vkGetQueryPoolResults(core_->device, stamps->pool, index, 1, sizeof ticks, &ticks,
                                            sizeof ticks, VK_QUERY_RESULT_64_BIT));
}

}  // namespace platform::gpu
