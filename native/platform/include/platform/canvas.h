#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pv/math/vector.h"

// The flat drawing surface that every screen is drawn on. Units are pixels, y grows downwards; colours blend
// as they are given. Main thread only.
namespace platform {

namespace gpu {
class Device;
class Commands;
struct TextureInfo;
using Texture = std::shared_ptr<const TextureInfo>;
}  // namespace gpu
struct TextLayout;

using Point = pv::float2;

struct Rect {
  float x = 0, y = 0, w = 0, h = 0;
};

struct Colour {  // not premultiplied, 0 to 1
  float r = 0, g = 0, b = 0, a = 1;
  bool operator==(const Colour&) const = default;
};

inline constexpr Colour frameColour{0.059f, 0.078f, 0.106f, 1};

// A row of colours. Plain data: made once, and cheap enough to make again with every move of a slider.
struct Gradient {
  struct Stop {
    float at = 0;  // 0 to 1, rising
    Colour colour;
  };
  std::vector<Stop> stops;  // at least 2; 127 are told apart
};

// What a shape is filled with. A gradient or picture is read during the call alone.
struct Paint {
  Paint() = default;
  Paint(Colour solid) : colour(solid) {}  // NOLINT: a colour is the commonest paint
  // From start to end in the canvas's pixels, the outermost colours beyond them.
  Paint(const Gradient& row, Point from, Point to, float alpha = 1)
      : gradient(&row), start(from), end(to), opacity(alpha) {}
  // The picture's pixel (u, v) lies at (u, v) * scale + shift; its edge goes on beyond it.
  static Paint picture(int number, float scale, Point shift, float alpha = 1);

  Colour colour;
  const Gradient* gradient = nullptr;
  Point start, end;
  int pictureNumber = -1;
  float pictureScale = 1;
  Point pictureShift;
  float opacity = 1;  // of a gradient or picture
};

// x' = xx * x + xy * y + shift.x, y' = yx * x + yy * y + shift.y
struct Transform {
  float xx = 1, xy = 0, yx = 0, yy = 1;
  Point shift;

  static Transform scaled(float scale, Point shift) { return {scale, 0, 0, scale, shift}; }
  static Transform turned(float scale, float clockwiseRadians, Point shift);
  Point operator()(Point p) const { return {xx * p.x + xy * p.y + shift.x, yx * p.x + yy * p.y + shift.y}; }
  bool operator==(const Transform&) const = default;
};

// Straight lines through up to several thousand points. Keep it for as many frames as its points stay: what
// was worked out for drawing it is kept with it.
struct PathPoints;
using Path = std::shared_ptr<const PathPoints>;
enum class PathEnd { open, closed };
// Null for fewer than two points or a place that is not a number. A null path draws nothing.
Path makePath(std::span<const Point> points, PathEnd end);

// Two of them: on the GPU, and a recording one for tests (recording_canvas.h).
//
// A frame is begin, any number of calls, end. Sizes and places that are not numbers draw nothing.
class Canvas {
 public:
  virtual ~Canvas() = default;

  // Each answers an error text, empty when all is well: "canvas device: …", "canvas target: …",
  // "canvas frame: …". After a failed frame the next one goes on.
  //
  // Frames are recorded into these commands, behind what is there; submitting them stays with their owner,
  // who keeps them as long as the canvas. start may be called again after the device was lost: pictures are
  // then gone and their numbers free.
  [[nodiscard]] virtual std::string start(const gpu::Device& device, gpu::Commands& commands) = 0;
  // Any BGRA8 UNORM texture; its alpha is ignored. Null lets go of the old one, before a window's resize.
  [[nodiscard]] virtual std::string bind(const gpu::Texture& target, int width, int height) = 0;
  virtual void begin(std::optional<Colour> clear = std::nullopt) = 0;
  [[nodiscard]] virtual std::string end() = 0;

  // A radius of half the height and more gives a pill. The stroke is centred on the outline.
  virtual void fill(const Rect& rect, float radius, const Paint& paint) = 0;
  virtual void stroke(const Rect& rect, float radius, float width, const Paint& paint) = 0;
  virtual void circle(Point centre, float radius, const Paint& paint) = 0;
  virtual void line(Point from, Point to, float width, Colour colour) = 0;  // with round ends

  virtual void fill(const Path& path, const Transform& transform, const Paint& paint) = 0;
  // The width is the one on the screen. One shape: where a translucent line crosses itself it is no darker.
  virtual void stroke(const Path& path, const Transform& transform, float width, Colour colour) = 0;

  // The layout's upper left corner, moved to the nearest whole pixel.
  virtual void text(const TextLayout& layout, float x, float y, Colour colour) = 0;

  // Each clip cuts the one before it. Rectangles cut hard, at the pixels whose centre lies inside; of the
  // rounded ones only the innermost rounds.
  virtual void pushClip(const Rect& rect, float radius = 0) = 0;
  virtual void popClip() = 0;

  // RGBA, colours premultiplied, rows from the top. Answers the picture's number, -1 when it cannot be made.
  virtual int addPicture(const std::uint8_t* rgba, int width, int height) = 0;
  // May be called every frame. False keeps the old picture.
  virtual bool replacePicture(int number, const std::uint8_t* rgba, int width, int height) = 0;
  // Shows whatever the texture holds when the frame is drawn; its alpha is ignored. The same texture has the
  // same number.
  virtual int addPicture(const gpu::Texture& texture) = 0;
  virtual void dropPicture(int number) = 0;  // its number may be given again
};

std::unique_ptr<Canvas> createGpuCanvas();

// A texture for addPicture, from RGBA. On any thread: copying a large picture takes longer than a frame may. Null when
// it cannot be made.
gpu::Texture makePicture(gpu::Device device, const std::uint8_t* rgba, int width, int height);

}  // namespace platform
