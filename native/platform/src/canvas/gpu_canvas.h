#pragma once
#include <optional>
#include <vector>

#include "canvas/area.h"
#include "canvas/batches.h"
#include "canvas/canvas_pipelines.h"
#include "canvas/gradient_rows.h"
#include "canvas/mask_store.h"
#include "platform/canvas.h"
#include "platform/text.h"
#include "text/glyph_atlas.h"

namespace platform {

// Calls become instance records, sorted into batches; end() hands them to the card. What a call looks like is
// in gpu_shapes.cpp, device, pictures and frames are in gpu_canvas.cpp.
class GpuCanvas final : public Canvas {
 public:
  std::string start(const gpu::Device& device, gpu::Commands& commands) override;
  std::string bind(const gpu::Texture& target, int width, int height) override;
  void begin(std::optional<Colour> clear) override;
  std::string end() override;
  void fill(const Rect& rect, float radius, const Paint& paint) override;
  void stroke(const Rect& rect, float radius, float width, const Paint& paint) override;
  void circle(Point centre, float radius, const Paint& paint) override;
  void line(Point from, Point to, float width, Colour colour) override;
  void fill(const Path& path, const Transform& transform, const Paint& paint) override;
  void stroke(const Path& path, const Transform& transform, float width, Colour colour) override;
  void text(const TextLayout& layout, float x, float y, Colour colour) override;
  void pushClip(const Rect& rect, float radius) override;
  void popClip() override;
  int addPicture(const std::uint8_t* rgba, int width, int height) override;
  int addPicture(const gpu::Texture& texture) override;
  bool replacePicture(int number, const std::uint8_t* rgba, int width, int height) override;
  void dropPicture(int number) override;

 private:
  struct Picture {
    gpu::Texture texture;
    bool opaque = false;  // a renderer's texture
  };

  int keep(Picture picture);

  void shape(const Rect& box, Point direction, float radius, float rim, const Area& drawn, const Paint& paint,
             Ink simplest = Ink::fill);
  // Completes a record for the general shader; false when its gradient or picture is missing.
  bool paintRecord(const Paint& paint, ShapeRecord& record, gpu::Texture& picture);
  void drawPath(const Path& path, const Transform& transform, float width, const Paint& paint);
  enum class Corners { cut, asTheyAre };  // by the rounded clip
  // parts: where the mask holds anything, in its own pixels.
  void drawMask(const gpu::Texture& mask, std::span<const Area> parts, Point corner, const Paint& paint,
                Corners corners);
  void largeGlyph(const TextLayout::Glyph& glyph, int x, int y, int quarter, Colour colour);

  gpu::Device device_;
  gpu::Commands* commands_ = nullptr;
  bool ready_ = false;
  CanvasPipelines pipelines_;
  gpu::Texture target_;
  int width_ = 0, height_ = 0;
  std::vector<Picture> pictures_;

  GlyphAtlas glyphs_;
  GradientRows gradients_;
  MaskStore masks_;

  // of the frame
  std::optional<Colour> clear_;
  std::vector<Clip> clips_ = std::vector<Clip>(1);
  Batches batches_;
  std::vector<ShapeRecord> shapes_;
  std::vector<MarkRecord> marks_;
  std::vector<MarkRecord> glyphMarks_;  // of one text
};

}  // namespace platform
