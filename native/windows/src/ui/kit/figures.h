#pragma once
#include <string_view>

#include "ui/ui_impl.h"

// Small things that only show. Lengths are units of scale.
namespace pvw {

struct PillLook {
  Colour colour = accent;
  float fillAlpha = 0.16f;           // 1: a plate, with the text in textColour
  Colour textColour = {0, 0, 0, 0};  // unset: the pill's own colour
  float size = 12.5f;
  int weight = 600;
  float padding = 9, height = 24;
  float radius = -1;  // -1: round ends
  float spacing = 0.8f;
};
float pillWidth(Ui::Impl& impl, std::string_view text, const PillLook& look = {});
// Answers its right edge.
float pill(Ui::Impl& impl, std::string_view text, float x, float y, const PillLook& look = {});

// One line that gets smaller, in two steps, before it is cut at its maxWidth. Answers its width.
float fittedLabel(Ui::Impl& impl, std::string_view text, float x, float y, const TextStyle& style,
                  Colour colour, Align align = Align::Left);

struct FigureLook {
  float size = 28;  // of the value, 18 to 30
  bool box = true;
  Colour colour = ink;
};
// A large value with small capitals under it.
void figure(Ui::Impl& impl, std::string_view value, std::string_view caption, const UiRect& rect,
            const FigureLook& look = {});

void progressBar(Ui::Impl& impl, const UiRect& rect, double fraction);
void sampleMark(Ui::Impl& impl, float x, float y);  // "SAMPLE DATA (capture only)"

}  // namespace pvw
