#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "ui/ui_impl.h"

// One of several. Each answers the clicked index, -1 for none. Lengths are units of scale.
namespace pvw {

enum class ChoiceLook { Ring, Pill, Primary };  // how the chosen one stands out
struct ChoiceOptions {
  int columns = 0;  // 0: all in one row
  float gap = 10;
  float height = 46;
  ChoiceLook look = ChoiceLook::Ring;
  bool chosenClickable = false;
};
// Equal choices over the whole width; tabs too. area.h is not read.
int choices(Ui::Impl& impl, const UiRect& area, std::span<const std::string_view> labels, int chosen,
            const ChoiceOptions& options = {});

// Labels of their own width, wrapped at the right edge. bottom becomes the y below the last line.
int chips(Ui::Impl& impl, float x, float y, float maxWidth, std::span<const std::string_view> labels,
          int chosen, float* bottom = nullptr, float padding = 16, float height = 38);

// The same where each is on or off for itself. Answers the clicked one.
int toggleChips(Ui::Impl& impl, float x, float y, float maxWidth, std::span<const std::string_view> labels,
                const std::vector<bool>& on, float* bottom = nullptr);

// "−  value  +", right-aligned in the rectangle, with the label at its left. Answers -1, 0 or 1.
int stepper(Ui::Impl& impl, const UiRect& rect, std::string_view label, std::string_view value,
            std::string_view note = {});

}  // namespace pvw
