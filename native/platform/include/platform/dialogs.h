#pragma once
#include <functional>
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
  // Called many times a second meanwhile; false ends the dialog without an answer.
  std::function<bool()> serve = [] { return true; };
};

enum class Choose { one, many };

struct Chosen {
  std::vector<std::string> paths = {};  // absolute; none after a cancel
  bool noDialog = false;                // this desktop can't show one: tell the rider noDialogText
};
inline constexpr const char* noDialogText = "This desktop shows no file dialog. Install “zenity”.";
inline constexpr const char* noDialogButDropText =  // where the window takes such a file
    "This desktop shows no file dialog. Install “zenity”, or drop the file on this window.";

// Lets the rider choose existing files with the desktop's own dialog; the first type is selected. Returns
// when that is done. Main thread.
[[nodiscard]] Chosen openFiles(const DialogOwner& owner, const std::string& title,
                               const std::vector<FileType>& types, Choose choose);

// Lets the rider choose where to save a file that is proposed under a name. The extension ("zwo") is added
// when none was typed. The desktop has asked before a file is overwritten.
[[nodiscard]] Chosen saveFile(const DialogOwner& owner, const std::string& title,
                              const std::vector<FileType>& types, const std::string& extension,
                              const std::string& name);

// The next dialog answers this and is not shown: for tests and runs without a rider.
void answerNextDialog(std::vector<std::string> paths);

}  // namespace platform
