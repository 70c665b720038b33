#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

namespace pv::races {

// A simulated rider of the cast: who it is, its body, how it races and what it wears. Each member is named as
// in the document.
struct Persona {
  std::string id;  // seeds the rider, and stored tours name it: never changed
  std::string name;
  std::string country, countryName;
  std::string category;  // "A" to "D"
  std::string archetype;
  std::string style;
  std::string bio;
  std::string kitString;
  std::string design;  // as the kit designer writes it; may be empty
  double ftp = 200;    // watts
  double kg = 70;
  double wkg = 0;  // as the document says it; only shown
  double age = 30;
  double heightCm = 175;

  // How it rides. Powers are shares of what it can sustain.
  double tempo = 0.8;
  double climb = 0.01;    // more tempo for each percent of slope
  double attackRate = 0;  // an hour
  double attackPower = 1.3;
  double attackSecs = 30;
  double pull = 0.5;   // 0 to 1: strength and length of turns at the front
  double surge = 0.5;  // chance of answering a move
  double kick = 2;
  double kickM = 300;  // before the finish, where the sprint starts
  double vary = 0.02;
  double cobble = 0;            // more power on cobbles
  double fade = 0;              // of the FTP, lost in an hour
  double wprime = 20000;        // joules above what it can sustain
  double gap = 0.5;             // metres to the wheel ahead
  double cda = 0.3;             // m²
  double lane = 0;              // metres beside the road's middle
  double side = 1;              // metres aside when it passes
  std::string terrain = "any";  // where it attacks: "climb", "punch", "cobble", "flat"
  double chase = 0.5;
  double chaseGap = 50;  // metres
  double breakWork = 0.5;
  double leadout = 0;
  double leadoutM = 1500;
  double leadWanted = 0;             // 1: a sprinter whom the group leads out
  std::string chaseWhen = "always";  // "late", "threat"

  // Choices among the rider model's parts; -1: none made.
  std::int32_t jersey = -1, bibs = -1, helmet = -1, bike = -1, shoes = -1, hair = -1;
  std::int32_t hairStyle = 0;
  std::int32_t skin = -1;
  std::int32_t face = 0;
  bool glasses = true;
};

// The cast, in the document's order. Empty when it is no personas document; a rider without an id is left
// out.
std::vector<Persona> readPersonas(const Json& document);

const Persona* findPersona(const std::vector<Persona>& cast, std::string_view id);

// "A" to "D" by the bare quotient. For a rider's own category ask pv::social::raceCategoryFor, which rounds.
std::string categoryForWkg(double ftp, double massKg);

}  // namespace pv::races
