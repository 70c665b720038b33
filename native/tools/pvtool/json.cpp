/*
 * Parses a JSON file and prints it again, indented or with --compact without indentation. An
 * unreadable file or a parse error gives a message and exit status 1.
 */
#include "pv/base/json.h"

#include <cstdio>

#include "pv/base/file.h"
#include "shared/command.h"

int jsonCommand(tools::Arguments& arguments) {
  const bool compact = arguments.flag("--compact");
  const std::string path = arguments.next().value_or("");
  pv::Bytes bytes;
  if (!pv::readFile(path, bytes)) {
    std::fprintf(stderr, "cannot read %s\n", path.c_str());
    return 1;
  }
  std::string error;
  const pv::Json document = pv::Json::parse(bytes.data(), bytes.size(), &error);
  if (!error.empty()) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), error.c_str());
    return 1;
  }
  const std::string text = document.dump(compact ? -1 : 2) + "\n";
  // A short write counts as a failure too.
  return std::fwrite(text.data(), 1, text.size(), stdout) == text.size() ? 0 : 1;
}
