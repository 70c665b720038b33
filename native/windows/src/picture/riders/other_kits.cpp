#include "picture/riders/other_kits.h"

#include <array>
#include <iterator>
#include <utility>

#include "pv/apparel/club_kits.h"
#include "pv/base/parallel.h"
#include "pv/base/random.h"
#include "pv/races/persona.h"

namespace pvw {
namespace {

using pv::apparel::KitDesign;

// The design of somebody of the cast. Who has only colours, and a club's on the jersey, wears what that club does.
std::optional<KitDesign> kitOf(const pv::races::Persona& persona) {
  if (auto design = pv::apparel::parseKitDesign(persona.design)) return design;
  const std::array colours = {persona.jersey, persona.bibs, persona.helmet, persona.bike, persona.shoes};
  KitDesign design = pv::apparel::designFromLegacyColours(colours, persona.name);
  if (design.colours.empty()) return std::nullopt;
  if (const KitDesign* const club = pv::apparel::clubKitOf(persona.jersey)) {
    KitDesign worn = *club;
    for (const char* const own : {"helmet", "bike", "shoes"})
      if (const auto colour = design.colours.find(own); colour != design.colours.end())
        worn.colours.insert(*colour);
    return worn;
  }
  return design;
}

// Rooms don't tell what their people wear. In one jersey they would look like a team.
KitOrder clothesOf(std::int32_t id) {
  constexpr std::uint32_t white = 0xEDEAE2, black = 0x17181B;
  constexpr std::uint32_t helmets[] = {white, black, 0xB3262B, white, 0x2F74B5, 0xE8C23A, black, 0x3F8F6A};
  constexpr std::uint32_t bicycles[] = {0xE6E3DB, 0x7A1E2C, 0x23262B, 0x1C8E93, 0xD8461C, 0x2F5FA8, 0xE0B030};
  pv::RngState random = pv::hashMix(static_cast<std::uint32_t>(id), 0x6B17);
  const auto oneOf = [&](const auto& list) -> const auto& {
    return list[static_cast<std::size_t>(pv::nextUnit(random) * static_cast<double>(std::size(list)))];
  };
  KitOrder order = {.design = oneOf(pv::apparel::clubKits()), .atlasSize = 512, .wholeModel = true};
  order.design.colours["helmet"] = oneOf(helmets);
  order.design.colours["bike"] = oneOf(bicycles);
  order.design.colours["shoes"] = pv::nextUnit(random) < 0.6 ? white : black;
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

OtherKits::Known& OtherKits::knownOf(const pv::mp::Rider& rider, const DrawnCompany& company) {
  if (std::exchange(raceNumber_, company.race) != company.race)
    known_.clear();  // the same ids are other riders now
  const auto [at, isNew] = known_.try_emplace(rider.key());
  if (isNew) at->second.order = orderOf(rider, company);
  return at->second;
}

void OtherKits::dressField(const DrawnCompany& company, Wardrobe& wardrobe) {
  std::vector<Known*> field;
  for (std::size_t i = 0; i < company.field.size(); ++i) {
    Known& known =
        knownOf({.kind = pv::mp::Rider::Kind::simulated, .id = static_cast<std::int32_t>(i)}, company);
    if (known.order) field.push_back(&known);
  }
  pv::parallelFor(static_cast<int>(field.size()), [&](int i) {
    Known& known = *field[static_cast<std::size_t>(i)];
    known.kit = wardrobe.paint(*known.order);
  });
}

const std::vector<KitPtr>& OtherKits::dress(const std::vector<pv::mp::Rider>& riders,
                                            const DrawnCompany& company, Wardrobe& wardrobe) {
  worn_.clear();
  for (const pv::mp::Rider& rider : riders) {
    Known& known = knownOf(rider, company);
    // The coach sets out beside the user, who would see him change clothes.
    const bool now = rider.kind == pv::mp::Rider::Kind::coach;
    if (known.order && !known.kit)
      known.kit = now ? wardrobe.paint(*known.order) : wardrobe.find(*known.order);
    worn_.push_back(known.kit);
  }
  return worn_;
}

}  // namespace pvw
