#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/window.h"

namespace platform {

// A kind of file to choose from. Patterns such as "*.gpx" ignore letter case; "*.*" is every file.
struct FileType {
  std::string label;
  std::vector<std::string> patterns;
};

struct DialogOwner {
  NativeWindow window;
  std::function<bool()>
      serve;  // called many times a second meanwhile; false ends the dialog without an answer
};

enum class Choose { one, many };

// Lets the rider choose existing files with the desktop's own dialog; the first type is selected. Returns
// when that is done: absolute paths, none after a cancel or where no desktop can show one. Main thread.
std::vector<std::string> openFiles(const DialogOwner& owner, const std::string& title,
                                   const std::vector<FileType>& types, Choose choose);

// Lets the rider choose where to save a file that is proposed under a name. The extension ("zwo") is added
// when none was typed. The desktop has asked before a file is overwritten. None where openFiles has none.
std::optional<std::string> saveFile(const DialogOwner& owner, const std::string& title,
                                    const std::vector<FileType>& types, const std::string& extension,
                                    const std::string& name);

// The next dialog answers this and is not shown: for tests and runs without a rider.
void answerNextDialog(std::vector<std::string> paths);

}  // namespace platform
