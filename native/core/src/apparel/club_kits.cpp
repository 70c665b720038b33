#include "pv/apparel/club_kits.h"

#include <algorithm>

namespace pv::apparel {
namespace {

using Colours = std::map<std::string, std::uint32_t>;

constexpr std::uint32_t white = 0xF1EEE6, black = 0x121316;

// Most are seen from behind: the name stands there, and on the shorts' legs.
KitDesign club(const char* name, std::uint32_t ink, Colours colours, KitPattern pattern) {
  KitDesign design;
  design.name = name;
  design.colours = std::move(colours);
  if (pattern.on.empty()) pattern.on = {"jersey.front", "jersey.back", "jersey.sides"};
  design.pattern = std::move(pattern);
  design.marks = {{.slot = "back", .text = name, .colour = ink, .height = 80},
                  {.slot = "chest", .text = name, .colour = ink, .height = 55},
                  {.slot = "leg.left", .text = name, .colour = white, .height = 55},
                  {.slot = "leg.right", .text = name, .colour = white, .height = 55}};
  return design;
}

std::vector<KitDesign> makeClubs() {
  const std::vector<std::string> trunkAndArms = {"jersey.front", "jersey.back", "jersey.sides",
                                                 "jersey.sleeves"};
  return {
      club("HARBOUR CC", 0x1B2A4A,
           {{"jersey.body", 0x1B2A4A},
            {"jersey.front", 0xC42F2D},
            {"jersey.back", 0xC42F2D},
            {"jersey.shoulders", 0xC42F2D},
            {"jersey.cuffs", white},
            {"jersey.collar", 0x1B2A4A},
            {"bibs.body", 0x111722},
            {"bibs.grippers", 0xC42F2D},
            {"socks", white}},
           {.kind = "band",
            .on = {"jersey.front", "jersey.back"},
            .colours = {white, 0x1B2A4A},
            .params = {{"pos", 530}, {"width", 170}, {"pin", 26}}}),
      club("HIGH TARN", white,
           {{"jersey.body", 0x7FA8DC},
            {"jersey.sleeves", 0x16305E},
            {"jersey.cuffs", white},
            {"jersey.collar", 0x16305E},
            {"bibs.body", 0x10182A},
            {"bibs.grippers", 0x7FA8DC},
            {"socks", 0x16305E}},
           {.kind = "gradient", .colours = {0x16305E}, .params = {{"from", 250}, {"to", 850}}}),
      club("EMBER ROAD", white,
           {{"jersey.body", 0xD8461C},
            {"jersey.cuffs", white},
            {"jersey.collar", 0x23262B},
            {"bibs.body", black},
            {"bibs.grippers", 0xD8461C},
            {"socks", black}},
           {.kind = "diagonal",
            .colours = {0x23262B, white},
            .params = {{"offset", 0}, {"angle", 32}, {"stripe", 22}}}),
      club("VINEYARD CC", 0x7A1E2C,
           {{"jersey.body", 0x7A1E2C},
            {"jersey.shoulders", 0xEBDCC0},
            {"jersey.collar", 0x7A1E2C},
            {"jersey.cuffs", 0xEBDCC0},
            {"bibs.body", 0x17141A},
            {"bibs.grippers", 0xEBDCC0},
            {"socks", 0xEBDCC0}},
           {.kind = "band",
            .colours = {0xEBDCC0, 0xC99A3A},
            .params = {{"pos", 530}, {"width", 150}, {"pin", 20}}}),
      club("HEATHER HILL", white,
           {{"jersey.body", 0x4B2A63},
            {"jersey.cuffs", 0xC9B6E0},
            {"jersey.collar", 0xC9B6E0},
            {"bibs.body", 0x17121F},
            {"bibs.grippers", 0xC9B6E0},
            {"socks", 0xC9B6E0}},
           {.kind = "geometric",
            .on = {"jersey.shoulders", "jersey.sleeves", "jersey.back", "jersey.front"},
            .colours = {0xB58AD6, 0xE3D6F0},
            .params = {{"cell", 70}, {"from", 560}, {"to", 1000}, {"seed", 3}}}),
      club("LANTERN CC", 0xF0B93A,
           {{"jersey.body", 0xD9A01E},
            {"jersey.sides", black},
            {"jersey.sleeves", black},
            {"jersey.cuffs", 0xD9A01E},
            {"jersey.collar", black},
            {"bibs.body", black},
            {"bibs.grippers", 0xD9A01E},
            {"socks", 0xD9A01E}},
           {.kind = "band",
            .on = {"jersey.front", "jersey.back"},
            .colours = {black, white},
            .params = {{"pos", 530}, {"width", 170}, {"pin", 0}}}),
      club("OLD FOREST", 0x1F5A41,
           {{"jersey.body", 0x1F5A41},
            {"jersey.sleeves", 0xE8E0C8},
            {"jersey.cuffs", 0x1F5A41},
            {"jersey.collar", 0xE8E0C8},
            {"bibs.body", 0x111814},
            {"bibs.grippers", 0xE8E0C8},
            {"socks", white}},
           {.kind = "band",
            .on = {"jersey.front", "jersey.back"},
            .colours = {0xE8E0C8, 0xE8E0C8},
            .params = {{"pos", 530}, {"width", 170}, {"pin", 24}}}),
      club("SLATE & SUN", white,
           {{"jersey.body", 0x3A4048},
            {"jersey.sides", 0xFF9A6A},
            {"jersey.cuffs", 0xFF9A6A},
            {"jersey.collar", 0xFF9A6A},
            {"bibs.body", black},
            {"bibs.grippers", 0xFF9A6A},
            {"socks", 0xFF9A6A}},
           {.kind = "gradient",
            .on = {"jersey.front", "jersey.back"},
            .colours = {0x1B1E23},
            .params = {{"from", 300}, {"to", 800}}}),
      club("CHALK DOWN", 0x18294A,
           {{"jersey.body", 0xECE8DF},
            {"jersey.sleeves", 0x18294A},
            {"jersey.cuffs", 0xD33A2C},
            {"jersey.collar", 0x18294A},
            {"bibs.body", 0x18294A},
            {"bibs.grippers", 0xD33A2C},
            {"socks", 0xECE8DF}},
           {.kind = "band",
            .colours = {0xD33A2C, 0x18294A},
            .params = {{"pos", 390}, {"width", 40}, {"pin", 16}}}),
      club("LAKESIDE", white,
           {{"jersey.body", 0x1C8E93},
            {"jersey.cuffs", 0xF3C24B},
            {"jersey.collar", 0x0E3F52},
            {"bibs.body", 0x0E1A22},
            {"bibs.grippers", 0x1C8E93},
            {"socks", 0xF3C24B}},
           {.kind = "split",
            .on = trunkAndArms,
            .colours = {0x0E4A5C, 0xF3C24B},
            .params = {{"offset", 0}, {"stripe", 26}}}),
  };
}

}  // namespace

const std::vector<KitDesign>& clubKits() {
  static const std::vector<KitDesign> clubs = makeClubs();
  return clubs;
}

const KitDesign* clubKitOf(std::int32_t jersey) {
  const auto found = std::ranges::find(
      clubKits(), jersey, [](const KitDesign& club) { return designColour(club, "jersey.body"); });
  return found == clubKits().end() ? nullptr : &*found;
}

}  // namespace pv::apparel
