/*
 * Sets headings at a running y and then lowers y by a fixed step in scaled units, so the next
 * piece starts below without the text being measured for height.
 */
#include "ui/kit/page_column.h"

namespace pvw {

void PageColumn::header(std::string_view title, std::string_view subtitle) {
  const float titleWidth = impl.label(title, x, y, {.size = units(26), .weight = 600}, ink);
  impl.label(subtitle, x + titleWidth + units(16), y + units(9),
             {.size = units(15.5f), .maxWidth = width - titleWidth - units(200)}, faded(ink, 0.6f));
  y += units(50);
}

void PageColumn::smallCapitals(std::string_view text) {
  impl.sectionLabel(text, x, y + units(4), faded(ink, 0.62f));
  y += units(20);
}

}  // namespace pvw
