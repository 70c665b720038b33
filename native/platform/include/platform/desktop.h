#pragma once
#include <span>
#include <string>
#include <vector>

namespace platform {

// Opens the desktop's file manager at a file, which is selected there. False when none answered.
bool showInFolder(const std::string& path);

// A kind of file that the desktop may not know by itself.
struct FileKind {
  std::string mimeType;  // "application/x-…"
  std::string name;      // as the file manager shows it
  std::vector<std::string> patterns;
};

// What the desktop knows of a program: its place in the menu, and what it opens.
struct DesktopEntry {
  std::string id;  // names the files below
  std::string name, comment;
  std::string program;                 // absolute path; it gets one file or link as its argument
  std::vector<std::string> mimeTypes;  // "x-scheme-handler/NAME" for links that begin with "NAME:"
  std::vector<FileKind> newKinds = {};
  std::span<const unsigned char> icon = {};  // PNG of 256 x 256
};

// For this user alone, as three small files below the folder: ID.desktop, ID.xml, ID.png. Nothing is taken from other
// programs: whatever the user has chosen to open a file with goes on opening it.
std::string desktopFolder();  // where the desktop looks
// Answers what could not be written, "" when all is well.
std::string registerProgram(const DesktopEntry& entry, const std::string& folder);
void unregisterProgram(const std::string& id, const std::string& folder);

// The command that is registered, "" for none; and the one that registerProgram would write.
std::string registeredCommand(const std::string& id, const std::string& folder);
std::string commandOf(const DesktopEntry& entry);
bool isRegisteredFor(const std::string& id, const std::string& mimeType, const std::string& folder);

// A message of the desktop, for what the rider waits for while doing something else. Long texts are cut. False
// when the desktop shows none. May take a second: not for the main thread.
bool showNotification(const std::string& title, const std::string& text);

}  // namespace platform
