#include "platform/dialogs.h"

#include <utility>

#include "file_dialog.h"

namespace platform {
namespace {

std::optional<std::vector<std::string>>& preparedAnswer() {
  static std::optional<std::vector<std::string>> answer;
  return answer;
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
  if (preparedAnswer()) return *std::exchange(preparedAnswer(), std::nullopt);
  const FileDialog dialog = {owner, title, types, choose};
  auto chosen = chooseByPortal(dialog);
  if (!chosen) chosen = chooseByZenity(dialog);
  return chosen.value_or(std::vector<std::string>());
}

void answerNextDialog(std::vector<std::string> paths) {
  preparedAnswer() = std::move(paths);
}

}  // namespace platform
