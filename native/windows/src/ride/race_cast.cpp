#include "ride/race_cast.h"

#include <utility>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/world/files.h"
#include "toolbox/client_log.h"

namespace pvw {

const std::vector<pv::races::Persona>& RaceCast::all() {
  if (std::exchange(read_, true)) return cast_;
  cast_ = pv::races::readPersonas(pv::readJsonFile(pv::joinPath(platform::exeDir(), "assets/personas.json")));
  if (cast_.empty())
    log_.event("race-bots", pv::Json::object().set("error", "assets/personas.json not read"));
  return cast_;
}

std::vector<pv::races::Persona> RaceCast::field(const pv::races::RaceField& field) {
  std::vector<pv::races::Persona> riders;
  for (const std::string& id : pv::races::drawField(field.seed, field.category, field.count, all()))
    riders.push_back(*pv::races::findPersona(cast_, id));
  return riders;
}

std::string RaceCast::nameOf(const std::string& id) {
  const pv::races::Persona* rider = pv::races::findPersona(all(), id);
  return rider ? rider->name : id;
}

void RaceCast::use(std::vector<pv::races::Persona> cast) {
  cast_ = std::move(cast);
  read_ = true;
}

}  // namespace pvw
