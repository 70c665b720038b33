/*
 * Builds the cast of personas from a JSON document and looks them up by id. readPersonas goes
 * through the "personas" items, and readPersona fills each Persona through the read overloads,
 * which take the field's present value as the fallback. Defaults therefore have to be in place
 * before a read, and the order of some lines matters.
 */
#include "pv/races/persona.h"

#include "pv/base/number.h"
#include "pv/social/race.h"

namespace pv::races {

namespace {

void read(const Json& value, std::string& out) {
  out = jsonStringOr(value, out);
}
void read(const Json& value, double& out) {
  out = value.asNumber().value_or(out);
}
// Without a number the field keeps its value; otherwise toInt32 does the conversion.
void read(const Json& value, std::int32_t& out) {
  if (const auto number = value.asNumber()) out = toInt32(*number);
}
void read(const Json& value, bool& out) {
  out = value.asBool().value_or(out);
}

void readProfile(const Json& profile, Persona& p) {
  read(profile["tempo"], p.tempo);
  read(profile["climb"], p.climb);
  read(profile["attackRate"], p.attackRate);
  read(profile["attackPower"], p.attackPower);
  read(profile["attackSecs"], p.attackSecs);
  read(profile["pull"], p.pull);
  read(profile["surge"], p.surge);
  read(profile["kick"], p.kick);
  read(profile["kickM"], p.kickM);
  read(profile["vary"], p.vary);
  read(profile["cobble"], p.cobble);
  read(profile["fade"], p.fade);
  read(profile["wprime"], p.wprime);
  read(profile["gap"], p.gap);
  read(profile["cda"], p.cda);
  read(profile["lane"], p.lane);
  read(profile["side"], p.side);
  read(profile["terrain"], p.terrain);
  read(profile["chase"], p.chase);
  read(profile["chaseGap"], p.chaseGap);
  read(profile["breakWork"], p.breakWork);
  read(profile["leadout"], p.leadout);
  read(profile["leadoutM"], p.leadoutM);
  read(profile["leadWanted"], p.leadWanted);
  read(profile["chaseWhen"], p.chaseWhen);
}

void readKit(const Json& kit, Persona& p) {
  read(kit["jersey"], p.jersey);
  read(kit["bibs"], p.bibs);
  read(kit["helmet"], p.helmet);
  read(kit["bike"], p.bike);
  read(kit["shoes"], p.shoes);
  read(kit["hair"], p.hair);
  read(kit["hairStyle"], p.hairStyle);
  read(kit["skin"], p.skin);
  read(kit["face"], p.face);
  read(kit["glasses"], p.glasses);
}

Persona readPersona(const Json& value) {
  Persona p;
  read(value["id"], p.id);
  read(value["name"], p.name);
  read(value["country"], p.country);
  // Set before the read below, so a persona without a countryName shows its country instead. style
  // falls back to archetype in the same way.
  p.countryName = p.country;
  read(value["countryName"], p.countryName);
  read(value["category"], p.category);
  read(value["archetype"], p.archetype);
  p.style = p.archetype;
  read(value["style"], p.style);
  read(value["bio"], p.bio);
  read(value["kitString"], p.kitString);
  read(value["design"], p.design);
  read(value["ftp"], p.ftp);
  read(value["kg"], p.kg);
  read(value["wkg"], p.wkg);
  read(value["age"], p.age);
  read(value["heightCm"], p.heightCm);
  readProfile(value["profile"], p);
  readKit(value["kit"], p);
  return p;
}

}  // namespace

std::vector<Persona> readPersonas(const Json& document) {
  std::vector<Persona> cast;
  for (const Json& value : document["personas"].items()) {
    Persona persona = readPersona(value);
    // An entry without an id is dropped, as nothing could look it up. Duplicate ids are kept.
    if (!persona.id.empty()) cast.push_back(std::move(persona));
  }
  return cast;
}

// Returns the first match, or nullptr. The pointer leads into cast, so it lasts only as long as
// the vector is neither changed nor destroyed.
const Persona* findPersona(const std::vector<Persona>& cast, std::string_view id) {
  for (const Persona& persona : cast) {
    if (persona.id == id) return &persona;
  }
  return nullptr;
}

std::string categoryForWkg(double ftp, double massKg) {
  // Rates power per kilogram, so 280 W at 70 kg is looked up as 4.0. The letter is copied into a
  // string of its own.
  return std::string(social::wkgCategoryOf(ftp / massKg).letter);
}

}  // namespace pv::races
