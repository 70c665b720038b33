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

std::vector<std::string> show(const FileDialog& dialog) {
  if (preparedAnswer()) return *std::exchange(preparedAnswer(), std::nullopt);
  auto chosen = chooseByPortal(dialog);
  if (!chosen) chosen = chooseByZenity(dialog);
  return chosen.value_or(std::vector<std::string>());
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

std::vector<std::string> openFiles(const DialogOwner& owner, const std::string& title,
                                   const std::vector<FileType>& types, Choose choose) {
  return show({owner, title, types, choose});
}

std::optional<std::string> saveFile(const DialogOwner& owner, const std::string& title,
                                    const std::vector<FileType>& types, const std::string& extension,
                                    const std::string& name) {
  FileDialog dialog = {owner, title, types, Choose::one, name + "." + extension};
  for (;;) {
    const std::vector<std::string> chosen = show(dialog);
    if (chosen.empty()) return std::nullopt;
    if (!pv::fileExtension(chosen.front()).empty()) return chosen.front();
    const std::string path = chosen.front() + "." + extension;
    if (!pv::isFile(path)) return path;
    dialog.saveAs = pv::fileName(path);  // the rider was not asked about overwriting this one
  }
}

void answerNextDialog(std::vector<std::string> paths) {
  preparedAnswer() = std::move(paths);
}

}  // namespace platform
