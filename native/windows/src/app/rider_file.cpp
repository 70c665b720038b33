/*
 * Reads and writes small JSON documents by name in the data folder, so that callers get an object
 * whatever the file holds.
 */
#include "app/rider_file.h"

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/world/files.h"

namespace pvw {

pv::Json readRiderFile(const std::string& name) {
  return readRiderFileAt(pv::joinPath(platform::dataFolder(), name));
}

pv::Json readRiderFileAt(const std::string& path) {
  const pv::Json document = pv::readJsonFile(path);
  if (document.type() == pv::Json::Object) return document;
  // A valid array or number is moved aside too; a missing file leaves nothing to move.
  if (pv::isFile(path)) pv::moveAside(path);
  return pv::Json::object();
}

bool writeRiderFile(const std::string& name, const std::string& text) {
  return pv::writeFileAtomically(pv::joinPath(platform::dataFolder(), name), text);
}

}  // namespace pvw
