#pragma once
#include "ui/ui_impl.h"

// What stands at the top of every full page.
namespace pvw {

void topBar(Ui& ui, Ui::Impl& impl, const UiFrame& frame);
void accountChip(Ui& ui, Ui::Impl& impl, const UiFrame& frame);

// A circle with the name's first letter.
void riderMark(Ui::Impl& impl, std::string_view name, float x, float y, float radius, Colour colour = accent);

bool hasTab(const Ui& ui, Page page);  // it stands in the top bar
void switchTab(Ui& ui, Page page);

}  // namespace pvw
