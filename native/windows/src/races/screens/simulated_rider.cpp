#include "pv/base/format.h"
#include "pv/base/number.h"
#include "races/screens/race_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"

namespace pvw {
namespace {

// "16711680,65280": up to three colours as decimal numbers.
std::vector<Colour> kitColours(std::string_view text) {
  std::vector<Colour> colours;
  while (!text.empty() && colours.size() < 3) {
    std::size_t used = 0;
    const auto rgb = static_cast<std::uint32_t>(pv::toInt64(pv::parseNumberPrefix(text, used)));
    const auto part = [&](int shift) { return static_cast<float>(rgb >> shift & 255) / 255; };
    colours.push_back({part(16), part(8), part(0), 1});
    const std::size_t comma = text.find(',');
    text = comma == std::string_view::npos ? "" : text.substr(comma + 1);
  }
  return colours;
}

void drawRider(Ui::Impl& impl, const pv::races::Persona& rider, const Dialog& dialog) {
  const float s = impl.scale, x = dialog.content.x, width = dialog.content.w;
  float y = dialog.panel.y + 78 * s;
  const std::string age = rider.age >= 1 ? wholeText(rider.age) : "";
  impl.label(joinDots({rider.country, age, rider.style}, "  ·  "), x, y, {.size = 17 * s, .maxWidth = width},
             accent);
  y += 44 * s;
  const std::pair<std::string, std::string_view> figures[] = {
      {wholeText(rider.ftp) + " W", "FTP"},
      {pv::formatNumber("%.1f kg", rider.kg), "WEIGHT"},
      {pv::formatNumber("%.2f", rider.wkg), "W/KG"},
      {rider.category, "CAT"}};
  UiRect box{x, y, (width - 24 * s) / 4, 76 * s};
  for (const auto& [value, caption] : figures) {
    figure(impl, value, caption, box, {.size = 20});
    box.x += box.w + 8 * s;
  }
  y += 104 * s;
  if (const std::vector<Colour> colours = kitColours(rider.kitString); !colours.empty()) {
    impl.sectionLabel("KIT", x, y, faded(ink, 0.62f));
    UiRect swatch{x, y + 12 * s, 68 * s, 40 * s};
    for (const Colour& colour : colours) {
      impl.fillRoundRect(swatch, 8 * s, colour);
      impl.strokeInside(swatch, 8 * s, faded(ink, 0.15f), std::max(s, 1.0f));  // dark ones, too
      swatch.x += 76 * s;
    }
    y += 68 * s;
  }
  if (!rider.bio.empty()) y += impl.paragraph(rider.bio, x, y, width, 16 * s, ink) + 12 * s;
  impl.label("A simulated rider: invented, not a real person.", x, y, {.size = 14 * s, .maxWidth = width},
             faded(ink, 0.5f));
}

}  // namespace

void drawSimulatedRider(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const SocialRaces& races = communityOf(frame).races;
  const auto index = static_cast<std::size_t>(races.persona);
  const pv::races::Persona* rider = index < races.simulated.size() ? &races.simulated[index] : nullptr;
  const Dialog dialog =
      dialogFrame(impl, rider ? std::string_view(rider->name) : "", 620, 640, {.titleSize = 30});
  if (rider) drawRider(impl, *rider, dialog);
  const UiRect close{dialog.content.x, dialog.panel.y + dialog.panel.h - 82 * s, dialog.content.w, 54 * s};
  if (impl.button("Close", close, ButtonStyle::Secondary)) ui.leaveSheet();
}

}  // namespace pvw
