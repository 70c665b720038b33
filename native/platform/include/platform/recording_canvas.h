#pragma once
#include <deque>
#include <string_view>

#include "platform/canvas.h"

namespace platform {

// Writes down what a screen draws, so that it is tested without a GPU: "where is the text 'Pause'", "what
// colour lies here". Texts are laid out for real, so their places are those of the screen.
class RecordingCanvas final : public Canvas {
 public:
  enum class Kind { fill, stroke, circle, line, pathFill, pathStroke, text };
  struct Call {
    Kind kind = Kind::fill;
    Rect rect;         // what it covers on the screen, before the clip
    float radius = 0;  // of the corners
    float width = 0;   // of a stroke or line
    Paint paint = {};
    std::string text = {};
    Rect clip = {};
  };

  // Since the last begin, in drawing order.
  const std::vector<Call>& calls() const { return calls_; }
  // The place of a text that is drawn at least partly inside its clip: of the last one, which lies on top.
  // The whole text counts, as it was before it was cut to its width.
  std::optional<Rect> placeOf(std::string_view text) const;
  bool shows(std::string_view text) const { return placeOf(text).has_value(); }
  // Every visible text, one a line, in drawing order: for messages of failed tests.
  std::string texts() const;
  // The blended colour at a place. Texts, paths and lines are left out; a picture counts as its mean colour.
  Colour colourAt(Point place) const;

  std::string start(const gpu::Device& device, gpu::Commands& commands) override;
  std::string bind(const gpu::Texture& target, int width, int height) override;
  void begin(std::optional<Colour> clear = std::nullopt) override;
  std::string end() override;
  void fill(const Rect& rect, float radius, const Paint& paint) override;
  void stroke(const Rect& rect, float radius, float width, const Paint& paint) override;
  void circle(Point centre, float radius, const Paint& paint) override;
  void line(Point from, Point to, float width, Colour colour) override;
  void fill(const Path& path, const Transform& transform, const Paint& paint) override;
  void stroke(const Path& path, const Transform& transform, float width, Colour colour) override;
  void text(const TextLayout& layout, float x, float y, Colour colour) override;
  void pushClip(const Rect& rect, float radius = 0) override;
  void popClip() override;
  int addPicture(const std::uint8_t* rgba, int width, int height) override;
  bool replacePicture(int number, const std::uint8_t* rgba, int width, int height) override;
  int addPicture(const gpu::Texture& texture) override;
  void dropPicture(int number) override;

 private:
  struct Picture {
    Colour mean;
    gpu::Texture texture;
  };
  void add(Call call);

  Colour background_;
  std::vector<Call> calls_;
  std::vector<Rect> clips_;
  std::deque<Gradient> gradients_;  // the paints in calls_ point here
  std::vector<Picture> pictures_;
};

}  // namespace platform
