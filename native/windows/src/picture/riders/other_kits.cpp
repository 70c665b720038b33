#include "picture/riders/other_kits.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "pv/base/random.h"
#include "pv/races/persona.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;

// The design of somebody of the cast, or its colours alone.
std::optional<KitDesign> kitOf(const pv::races::Persona& persona) {
  if (auto design = pv::apparel::parseKitDesign(persona.design)) return design;
  const std::array colours = {persona.jersey, persona.bibs, persona.helmet, persona.bike, persona.shoes};
  KitDesign design = pv::apparel::designFromLegacyColours(colours, persona.name);
  if (design.colours.empty()) return std::nullopt;
  return design;
}

// Rooms don't tell what their people wear. In one jersey they would look like a team.
KitOrder clothesOf(std::int32_t id) {
  constexpr std::uint32_t jerseys[] = {0xB3262B, 0xDDAF2A, 0x2F74B5, 0xD6D6D0, 0x5C2E6B, 0x3F8F6A};
  constexpr std::uint32_t bicycles[] = {0xC9CCD1, 0x7A1E2C, 0x23262B, 0x1C8E93, 0xD8461C};
  const std::vector<pv::apparel::KitPreset>& designed = pv::apparel::kitPresets();
  const std::size_t number =
      pv::hashMix(static_cast<std::uint32_t>(id), 0x6B17) % (designed.size() + std::size(jerseys));
  KitOrder order = {.design = {}, .atlasSize = 512, .wholeModel = true};
  if (number < designed.size()) {
    order.design = designed[number].design;
  } else {
    order.design.colours = {{"jersey.body", jerseys[number - designed.size()]}, {"bibs.body", 0x101113}};
  }
  order.design.colours["bike"] = bicycles[number % std::size(bicycles)];
  return order;
}

std::optional<KitOrder> orderOf(const pv::mp::Rider& rider, const DrawnCompany& company) {
  using Kind = pv::mp::Rider::Kind;
  if (rider.kind == Kind::coach) return KitOrder{.design = pv::apparel::coachKitDesign(), .wholeModel = true};
  if (rider.kind == Kind::person) return clothesOf(rider.id);
  const auto index = static_cast<std::size_t>(rider.id);
  if (index >= company.field.size()) return std::nullopt;
  const pv::races::Persona& persona = *company.field[index];
  std::optional<KitDesign> design = kitOf(persona);
  if (company.jerseys)
    if (const auto jersey = company.jerseys->find(persona.id); jersey != company.jerseys->end())
      design = pv::apparel::tourJersey(jersey->second, design ? &*design : nullptr);
  if (!design) return std::nullopt;
  return KitOrder{.design = std::move(*design), .atlasSize = 512, .wholeModel = true};
}

}  // namespace

const std::vector<KitPtr>& OtherKits::dress(const std::vector<pv::mp::Rider>& riders,
                                            const DrawnCompany& company, Wardrobe& wardrobe) {
  if (raceNumber_ != company.race) known_.clear();  // the same ids are other riders now
  raceNumber_ = company.race;
  worn_.clear();
  for (const pv::mp::Rider& rider : riders) {
    const auto [at, isNew] = known_.try_emplace(rider.key());
    Known& known = at->second;
    if (isNew) known.order = orderOf(rider, company);
    if (known.order && !known.kit) known.kit = wardrobe.find(*known.order);
    worn_.push_back(known.kit);
  }
  return worn_;
}

}  // namespace pvw
