/*
 * Takes paths apart and joins them as plain text, never asking the file system. Both slashes count
 * as separators when reading; joinPath writes forward ones into the part it adds.
 */
#include <algorithm>

#include "pv/base/file.h"
#include "pv/base/text.h"

namespace pv {

namespace {
constexpr std::string_view separators = "/\\";
}

std::string joinPath(std::string_view folder, std::string_view part) {
  // A part made of separators alone becomes empty, since npos is cut to its size. "a/b" and "\c\d"
  // give "a/b/c/d".
  part.remove_prefix(std::min(part.find_first_not_of(separators), part.size()));
  if (folder.empty() || part.empty()) return std::string(folder.empty() ? part : folder);
  std::string path = withTrailingSlash(folder);
  const std::size_t joint = path.size();
  path += part;
  std::replace(path.begin() + static_cast<std::ptrdiff_t>(joint), path.end(), '\\', '/');
  return path;
}

std::string fileName(std::string_view path) {
  return std::string(path.substr(path.find_last_of(separators) + 1));  // npos + 1 is 0
}

std::string parentFolder(std::string_view path) {
  const std::size_t end = path.find_last_of(separators);
  if (end == std::string_view::npos) return {};
  return std::string(path.substr(0, std::max<std::size_t>(end, 1)));  // of "/name" it is "/"
}

std::string fileExtension(std::string_view path) {
  const std::string name = fileName(path);
  const std::size_t dot = name.rfind('.');
  // A leading dot starts a name, not an extension: ".profile" has none.
  return dot == std::string::npos || dot == 0 ? "" : toLower(std::string_view(name).substr(dot));
}

std::string withTrailingSlash(std::string_view folder) {
  std::string path(folder);
  if (!path.ends_with('/')) path += '/';
  return path;
}

}  // namespace pv
