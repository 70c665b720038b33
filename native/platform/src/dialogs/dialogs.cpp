#include "platform/dialogs.h"

#include <utility>

#include "file_dialog.h"
#include "pv/base/file.h"

namespace platform {
namespace {

std::optional<std::vector<std::string>>& preparedAnswer() {
  static std::optional<std::vector<std::string>> answer;
  return answer;
}

Chosen show(const FileDialog& dialog) {
  if (preparedAnswer()) return {*std::exchange(preparedAnswer(), std::nullopt)};
  auto chosen = chooseByPortal(dialog);
  if (!chosen) chosen = chooseByZenity(dialog);
  return chosen ? Chosen{std::move(*chosen)} : Chosen{.noDialog = true};
}

}  // namespace

std::string globIgnoringCase(const std::string& pattern) {
  if (pattern == "*.*") return "*";
  std::string glob;
  for (const char c : pattern) {
    const char lower = static_cast<char>(c | 0x20);
    if (lower >= 'a' && lower <= 'z')
      glob += {'[', lower, static_cast<char>(lower - 0x20), ']'};
    else
      glob += c;
  }
  return glob;
}

Chosen openFiles(const DialogOwner& owner, const std::string& title, const std::vector<FileType>& types,
                 Choose choose) {
  return show({owner, title, types, choose});
}

Chosen saveFile(const DialogOwner& owner, const std::string& title, const std::vector<FileType>& types,
                const std::string& extension, const std::string& name) {
  FileDialog dialog = {owner, title, types, Choose::one, name + "." + extension};
  for (;;) {
    Chosen chosen = show(dialog);
    if (chosen.paths.empty() || !pv::fileExtension(chosen.paths.front()).empty()) return chosen;
    const std::string path = chosen.paths.front() + "." + extension;
    if (!pv::isFile(path)) return {{path}};
    dialog.saveAs = pv::fileName(path);  // the rider was not asked about overwriting this one
  }
}

void answerNextDialog(std::vector<std::string> paths) {
  preparedAnswer() = std::move(paths);
}

}  // namespace platform
