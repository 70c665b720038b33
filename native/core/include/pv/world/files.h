#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"

namespace pv {

// Where files come from by their path on the content server: a download store, or a folder.
class Files {
 public:
  virtual ~Files() = default;
  // The local path of the file, fetched when needed; none when it cannot be had. refresh asks for a new
  // download even when a copy is there.
  virtual std::optional<std::string> fetch(const std::string& serverPath, bool refresh) = 0;
  // The file can't be read as what it should be. True when a downloaded copy was removed for it: fetch may
  // find a better one.
  virtual bool refuse(const std::string&) { return false; }

  std::string lastError;  // of the last failure; a success leaves it
};

// What read(path) makes of the file; a value that counts as false when it can't be read. Then it is had once
// more.
template <typename Read>
auto readFetched(Files& files, const std::string& serverPath, bool refresh, Read read) {
  std::optional<std::string> path = files.fetch(serverPath, refresh);
  auto value = path ? read(*path) : decltype(read(*path))();
  if (value || !path || !files.refuse(serverPath)) return value;
  path = files.fetch(serverPath, false);
  return path ? read(*path) : std::move(value);
}

// A folder laid out as on the server.
class FolderFiles : public Files {
 public:
  explicit FolderFiles(std::string root) : root_(std::move(root)) {}
  std::optional<std::string> fetch(const std::string& serverPath, bool refresh) override;

 private:
  std::string root_;
};

// Null when the document cannot be had or read: callers treat both as a missing one.
Json readJsonFile(Files& files, const std::string& serverPath, bool refresh);
Json readJsonFile(const std::string& path);  // on disk
// Without white space; by writeFileAtomically.
[[nodiscard]] bool writeJsonAtomically(const std::string& path, const Json& document);

}  // namespace pv
