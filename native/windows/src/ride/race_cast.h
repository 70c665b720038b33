#pragma once
#include <string>
#include <vector>

#include "pv/races/field.h"
#include "pv/races/persona.h"

namespace pvw {

class ClientLog;

// The simulated riders of all races, read once from the file beside the program. Main thread.
class RaceCast {
 public:
  explicit RaceCast(ClientLog& log) : log_(log) {}

  const std::vector<pv::races::Persona>& all();
  std::vector<pv::races::Persona> field(const pv::races::RaceField& field);  // who rides a race
  std::string nameOf(const std::string& id);                                 // the id of one that isn't there
  void use(std::vector<pv::races::Persona> cast);                            // another one

 private:
  ClientLog& log_;
  bool read_ = false;
  std::vector<pv::races::Persona> cast_;
};

}  // namespace pvw
