#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/ids.h"
#include "pv/base/json.h"

namespace pvw {

// A folder with one JSON document a file. It remembers which file an id came from: riders rename and copy the
// files, and a document may carry any id.
class DocumentFolder {
 public:
  // Everything in the folder that reads as a document. Where an id is missing or comes twice, prefix begins a
  // new one.
  template <typename T>
  std::vector<T> load(const std::string& folder, const std::string& prefix,
                      std::optional<T> (*read)(const pv::Json&, pv::RandomSource), pv::RandomSource random) {
    open(folder);
    std::vector<T> all;
    for (const std::string& path : files_) {
      std::optional<T> document = read(content(path), random);
      if (!document) continue;
      if (document->id.empty() || paths_.contains(document->id)) document->id = pv::makeId(prefix, random);
      paths_[document->id] = path;
      all.push_back(std::move(*document));
    }
    return all;
  }

  // The id must be fit for a file's name. Answers why the document is not on disk, "" when it is.
  [[nodiscard]] std::string write(const std::string& id, const pv::Json& document);
  [[nodiscard]] bool remove(const std::string& id);  // a file that is missing already counts as removed

 private:
  void open(const std::string& folder);
  static pv::Json content(const std::string& path);

  std::string folder_;
  std::vector<std::string> files_;
  std::map<std::string, std::string> paths_;  // by id
};

}  // namespace pvw
