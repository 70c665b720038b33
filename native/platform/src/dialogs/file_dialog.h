#pragma once
#include <optional>

#include "platform/dialogs.h"

namespace platform {

struct FileDialog {
  const DialogOwner& owner;
  const std::string& title;
  const std::vector<FileType>& types;
  Choose choose = Choose::one;
  std::string saveAs = {};  // the proposed name; empty when existing files are chosen
};

// The ways to show one, in the order in which they are tried. None when this machine has no such thing.
std::optional<std::vector<std::string>> chooseByPortal(const FileDialog& dialog);
std::optional<std::vector<std::string>> chooseByZenity(const FileDialog& dialog);

std::string globIgnoringCase(const std::string& pattern);  // "*.gpx" becomes "*.[gG][pP][xX]"

}  // namespace platform
