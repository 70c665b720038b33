#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// Words in a face of their own, drawn into a mask on the processor: what is printed on kits. From any thread;
// one object belongs to one thread at a time.
class Lettering {
 public:
  // The face that is really there for this name and weight. For the name of a condensed face that is missing
  // any condensed bold one stands in, for other names any upright one of that weight. Null when there is
  // none.
  static std::unique_ptr<Lettering> pick(std::string_view face, int weight, int emPixels);
  virtual ~Lettering() = default;

  virtual const std::string& faceName() const = 0;
  virtual float capHeight() const = 0;  // in pixels; 0.7 of the size when the font does not say

  // With spacing extra pixels after every character, the last one too.
  virtual int width(std::string_view text, int spacing) const = 0;
  // Coverage of white text, the larger value kept where something is; cut at the mask's edges.
  virtual void draw(std::string_view text, int spacing, int x, int baseline, std::span<std::uint8_t> mask,
                    int maskWidth) const = 0;
};

// One character for one, whatever the locale: "ß" stays.
std::string upperCaseSimple(std::string_view text);

}  // namespace platform
