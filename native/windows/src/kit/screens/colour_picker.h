#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pv/rider/look.h"
#include "ui/ui_impl.h"

// Colours are 0xRRGGBB; -1: none.
namespace pvw {

// What a picker remembers. One may serve several colours, of which one is shown at a time.
struct ColourPicker {
  enum class Drag { None, Field, Strip };
  Drag drag = Drag::None;
  pv::look::Hsv hsv{0, 0, 0.5f};
  std::int32_t id = -1;      // of the colour that it shows
  std::int32_t colour = -2;  // that hsv was taken from, or that was handed out last
  std::uint32_t frame = 0;   // when it was: the application needs a moment to take it over
  std::string hex;           // as typed
  std::int32_t hexOf = -2;   // the colour that the text was filled from
};

struct ColourPickerLook {
  std::int32_t id = 0;  // tells the colours apart; controlId() makes one from a text
  std::span<const std::int32_t> palette;
  std::string_view resetLabel = {};  // what no colour means; none: there must be one
  bool field = true;                 // for every shade; else the hues alone
};
// Fills the area. Answers the colour in the frames in which the rider picks one, -1 for none.
std::optional<std::int32_t> colourPicker(Ui::Impl& impl, ColourPicker& state, const UiRect& area,
                                         std::int32_t colour, const ColourPickerLook& look);

// A row of colours to click, each as large as the cell, with a gap in pixels. Answers the clicked one.
std::optional<std::int32_t> swatches(Ui::Impl& impl, float x, float y, float cell, float gap,
                                     std::span<const std::int32_t> palette, std::int32_t colour);

void colourDot(Ui::Impl& impl, float x, float y, std::int32_t colour);  // marks a place on a field or strip

Colour toColour(std::int32_t rgb);

}  // namespace pvw
