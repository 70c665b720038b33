/*
 * Runs a canvas on a graphics device: it keeps the pictures, opens and closes a frame and turns
 * the collected batches into instanced draws. start() has to succeed before a picture can be made
 * from pixels or a target bound; bind() then sets the target and begin() empties the frame's
 * batches and clips. Drawing calls add records to batches_, and end() joins these into two
 * buffers, uploads what changed and draws batch by batch. A picture's number is its index in
 * pictures_.
 */
#include "canvas/gpu_canvas.h"

#include "platform/error.h"

namespace platform {

gpu::Texture makePicture(gpu::Device device, const std::uint8_t* rgba, int width, int height) {
  gpu::Texture texture;
  // Signs are tested before the casts below, where a width of -1 would become 4294967295.
  if (!device || !rgba || width <= 0 || height <= 0) return texture;
  const gpu::Pixels pixels{rgba, 0};
  gpu::TextureDesc desc;
  desc.name = "canvas picture";
  desc.width = static_cast<std::uint32_t>(width);
  desc.height = static_cast<std::uint32_t>(height);
  desc.levels = gpu::Levels::generated;
  desc.pixels = {&pixels, 1};
  return device.makeTexture(desc, texture) == 0 ? texture : nullptr;
}

std::string GpuCanvas::start(const gpu::Device& device, gpu::Commands& commands) {
  device_ = device;
  commands_ = &commands;
  pictures_.clear();
  target_ = nullptr;
  glyphs_.clear();
  gradients_.clear();
  masks_.open(device);
  pipelines_ = {};
  const std::string error = makeCanvasPipelines(device, pipelines_);
  ready_ = error.empty();
  return ready_ ? error : "canvas device: " + error;
}

std::string GpuCanvas::bind(const gpu::Texture& target, int width, int height) {
  // Dropped first, so that after a refused bind end() reports an error instead of drawing to the
  // previous target.
  target_ = nullptr;
  if (!target) return {};
  const bool fits = width > 0 && height > 0 && static_cast<std::uint32_t>(width) <= target->width &&
                    static_cast<std::uint32_t>(height) <= target->height;
  if (!ready_ || !fits || target->format != gpu::Format::bgra8) {
    return "canvas target: " + errorText(ready_ ? errorInvalidArgument : errorNullPointer);
  }
  target_ = target;
  width_ = width;
  height_ = height;
  return {};
}

void GpuCanvas::begin(std::optional<Colour> clear) {
  clear_ = clear;
  batches_.clear();
  masks_.nextFrame();
  // Records point into the atlas and the gradient rows by position, so both are emptied here,
  // before the frame has any records, and not when they fill up halfway.
  if (glyphs_.full()) glyphs_.clear();
  if (gradients_.full()) gradients_.clear();
  clips_.assign(1, {{0, 0, width_, height_}, {}, 0});
}

void GpuCanvas::pushClip(const Rect& rect, float radius) {
  Clip next = clips_.back();
  // Areas shrink with each push, but a clip holds one rounded rectangle: a new radius replaces the
  // inherited one, and without a radius the inherited one stays in force.
  next.area = common(next.area, centresInside(rect));
  if (radius > 0) {
    next.round = rect;
    next.radius = std::min({radius, rect.w / 2, rect.h / 2});
  }
  clips_.push_back(next);
}

void GpuCanvas::popClip() {
  // The clip from begin() stays at the bottom, so clips_.back() is valid even after one pop too
  // many.
  if (clips_.size() > 1) clips_.pop_back();
}

int GpuCanvas::addPicture(const std::uint8_t* rgba, int width, int height) {
  const gpu::Texture texture = ready_ ? makePicture(device_, rgba, width, height) : nullptr;
  return texture ? keep({texture, false}) : -1;
}

int GpuCanvas::addPicture(const gpu::Texture& texture) {
  if (!texture) return -1;
  // A texture that is already known gets its old number back, so adding it again takes no new
  // slot.
  const auto known = std::find_if(pictures_.begin(), pictures_.end(),
                                  [&](const Picture& picture) { return picture.texture == texture; });
  return known != pictures_.end() ? static_cast<int>(known - pictures_.begin()) : keep({texture, true});
}

void GpuCanvas::dropPicture(int number) {
  // The slot is emptied, not erased: the other numbers keep their meaning, and keep() can hand
  // this one out again.
  if (number >= 0 && number < static_cast<int>(pictures_.size()))
    pictures_[static_cast<std::size_t>(number)] = {};
}

int GpuCanvas::keep(Picture picture) {
  const auto free =
      std::find_if(pictures_.begin(), pictures_.end(), [](const Picture& p) { return !p.texture; });
  // Taken before emplace_back(), which may invalidate the iterator. With slots 0 to 2 and slot 1
  // dropped this gives 1; with none free it gives 3.
  const int number = static_cast<int>(free - pictures_.begin());
  if (free == pictures_.end()) pictures_.emplace_back();
  pictures_[static_cast<std::size_t>(number)] = std::move(picture);
  return number;
}

bool GpuCanvas::replacePicture(int number, const std::uint8_t* rgba, int width, int height) {
  if (!ready_ || number < 0 || number >= static_cast<int>(pictures_.size()) || !rgba || width <= 0 ||
      height <= 0) {
    return false;
  }
  Picture& picture = pictures_[static_cast<std::size_t>(number)];
  const auto w = static_cast<std::uint32_t>(width), h = static_cast<std::uint32_t>(height);
  // A renderer's texture is not written to; it and a picture of another size give way to a new
  // texture under the same number.
  if (picture.texture && !picture.opaque && picture.texture->width == w && picture.texture->height == h) {
    commands_->update(picture.texture, {0, 0, w, h, 0}, {rgba, 0});
    commands_->generateLevels(picture.texture);
    return true;
  }
  const gpu::Texture texture = makePicture(device_, rgba, width, height);
  // If making the texture fails, the old picture stays.
  if (texture) picture = {texture, false};
  return texture != nullptr;
}

std::string GpuCanvas::end() {
  if (!ready_ || !target_) return "canvas frame: " + errorText(errorNullPointer);
  if (const gpu::Code lost = device_.lostReason()) return "canvas frame: " + errorText(lost);
  gpu::Commands& commands = *commands_;
  if (const GlyphAtlas::Rows rows = glyphs_.takeChanged(); rows.end > rows.first) {
    const auto first = static_cast<std::uint32_t>(rows.first);
    // With rows 40 to 56 changed, the region starts at row 40, is 16 rows high, and the pixels are
    // read from 40 whole rows on.
    commands.update(pipelines_.glyphs,
                    {0, first, GlyphAtlas::size, static_cast<std::uint32_t>(rows.end) - first, 0},
                    {glyphs_.pixels() + std::size_t{GlyphAtlas::size} * first, 0});
  }
  if (gradients_.takeChanged()) {
    commands.update(pipelines_.gradients, {0, 0, GradientRows::width, GradientRows::count, 0},
                    {gradients_.pixels(), 0});
  }
  shapes_.clear();
  marks_.clear();
  // Joined in the order in which the draws below walk the batches; their first instances depend on
  // it.
  for (const Batch& batch : batches_.all()) {
    shapes_.insert(shapes_.end(), batch.shapes.begin(), batch.shapes.end());
    marks_.insert(marks_.end(), batch.marks.begin(), batch.marks.end());
  }
  if (!shapes_.empty()) commands.write(pipelines_.shapes, gpu::bytesOf(shapes_));
  if (!marks_.empty()) commands.write(pipelines_.marks, gpu::bytesOf(marks_));
  // Scales pixels to clip space, which is 2 wide and 2 high with y upwards, hence the minus. On a
  // target 800 wide, 400 pixels become 1.
  const pv::float4 toClip{2 / static_cast<float>(width_), -2 / static_cast<float>(height_), 0, 0};
  commands.write(pipelines_.screen, gpu::bytesOf(toClip));

  commands.reset();
  commands.setTargets(target_, nullptr);
  if (clear_) commands.clearColour({clear_->r, clear_->g, clear_->b, 1});
  commands.setViewport(0, 0, static_cast<float>(width_), static_cast<float>(height_));
  commands.setConstants(0, pipelines_.screen);
  commands.setSampler(0, pipelines_.sampler);
  std::uint32_t shape = 0, mark = 0;
  for (const Batch& batch : batches_.all()) {
    const bool marks = batch.ink == Ink::mark;
    const auto count = static_cast<std::uint32_t>(marks ? batch.marks.size() : batch.shapes.size());
    // A reference, so that the count is added to the right one of the two running totals. Batches
    // of 3 shapes, 5 marks and 2 shapes start at shape 0, mark 0 and shape 3.
    std::uint32_t& first = marks ? mark : shape;
    commands.setPipeline(pipelines_.of(batch.ink));
    commands.setStream(0, marks ? pipelines_.marks : pipelines_.shapes);
    commands.setTexture(ShaderStage::pixel, 0, batch.picture);
    commands.setTexture(ShaderStage::pixel, 1, batch.mask);
    if (count > 0) commands.draw(6, count, 0, first);
    first += count;
  }
  commands.reset();  // the next pass finds nothing of ours
  return {};
}

std::unique_ptr<Canvas> createGpuCanvas() {
  return std::make_unique<GpuCanvas>();
}

}  // namespace platform
