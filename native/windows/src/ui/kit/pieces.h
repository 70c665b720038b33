#pragma once
#include <string>
#include <string_view>

#include "ui/ui_impl.h"

// Small pieces of the studio, training and social screens. A running place is taken by reference and moved on.
namespace pvw {

// "Done" at the content's right edge; closes the sheet and forgets the world that was to be built.
bool doneButton(Ui::Impl& impl, const UiRect& content, float y, bool& buildPending);

// A land or a world in a list. One that cannot be opened takes no focus.
bool worldListEntry(Ui::Impl& impl, std::string_view title, std::string_view subtitle, bool enabled, float x,
                    float& y, float width);

// On the picture of a card, at its lower left or right.
void statusPill(Ui::Impl& impl, std::string_view text, const UiRect& card, Align side);

// A number with "−" and "+", which post the command with the step to the rider's numbers.
void stepperRow(Ui::Impl& impl, std::string_view label, std::string_view value, std::string_view command,
                double step, const UiRect& rect);

// The typed weight follows the units; what is no weight stays as it was typed.
void switchWeightUnits(std::string& weight, bool& pounds, bool imperial);

// A coloured swatch and what it stands for.
void legendChip(Ui::Impl& impl, std::string_view swatch, std::string_view text, Colour colour, float& x,
                float y);

}  // namespace pvw
