#pragma once
#include <cstdint>
#include <span>

#include "ui/kit/cards.h"
#include "ui/kit/page_scroll.h"

// Worlds as cards. Lengths are pixels.
namespace pvw {

// indexes are those of the catalogue's list. False when a click has left the page: return at once.
[[nodiscard]] bool roadGrid(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PageScroll& page,
                            const CardGrid& grid, std::span<const std::int32_t> indexes, float x, float y);
// Behind all grids of a page: what has arrived above a card doesn't take the focus from it.
void keepFocusOnItsRoad(Ui::Impl& impl);

}  // namespace pvw
