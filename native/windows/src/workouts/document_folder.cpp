/*
 * Lists, reads, writes and removes the JSON files of one folder. open() has to come first, as it
 * sets the folder and drops the ids of the one before; load() and write() then fill paths_, which
 * leads write() and remove() to the file an id came from.
 */
#include "workouts/document_folder.h"

#include "pv/base/file.h"
#include "pv/base/file_problem.h"

namespace pvw {

void DocumentFolder::open(const std::string& folder) {
  folder_ = folder;
  paths_.clear();
  files_.clear();
  for (const pv::FolderEntry& entry : pv::listFolder(folder))
    if (!entry.folder && pv::fileExtension(entry.name) == ".json")
      files_.push_back(pv::joinPath(folder, entry.name));
}

pv::Json DocumentFolder::content(const std::string& path) {
  constexpr std::size_t largest = 4'000'000;
  pv::Bytes bytes;
  // A failed read gives a default Json, and read() in load() decides about it.
  return pv::readFileLimited(path, largest, bytes) ? pv::Json::parse(bytes.data(), bytes.size()) : pv::Json();
}

std::string DocumentFolder::write(const std::string& id, const pv::Json& document) {
  const auto known = paths_.find(id);
  const std::string path = known == paths_.end() ? pv::joinPath(folder_, id + ".json") : known->second;
  if (!pv::writeFileAtomically(path, document.dump())) return pv::writeProblem(path);
  paths_[id] = path;
  return "";
}

bool DocumentFolder::remove(const std::string& id) {
  const auto known = paths_.find(id);
  if (known == paths_.end()) return true;
  // If the file is still there the id keeps its path, so removing can be tried again.
  if (!pv::removeFile(known->second) && pv::isFile(known->second)) return false;
  paths_.erase(known);
  return true;
}

}  // namespace pvw
