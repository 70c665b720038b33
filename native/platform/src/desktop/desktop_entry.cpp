#include "platform/desktop.h"
#include "platform/folders.h"
#include "process/run.h"
#include "pv/base/file.h"
#include "pv/base/text.h"

namespace platform {
namespace {

struct Files {
  std::string entry, kinds, icon;
};
Files filesOf(const std::string& id, const std::string& folder) {
  return {pv::joinPath(folder, "applications", id + ".desktop"),
          pv::joinPath(folder, "mime/packages", id + ".xml"),
          pv::joinPath(folder, "icons/hicolor/256x256/apps", id + ".png")};
}

std::string escapeXml(std::string text) {
  text = pv::replaceAll(std::move(text), "&", "&amp;");
  text = pv::replaceAll(std::move(text), "<", "&lt;");
  return pv::replaceAll(std::move(text), "\"", "&quot;");
}

std::string entryText(const DesktopEntry& entry) {
  std::string types;
  for (const std::string& type : entry.mimeTypes) types += type + ";";
  return "[Desktop Entry]\nType=Application\nName=" + entry.name + "\nComment=" + entry.comment +
         "\nExec=" + commandOf(entry) + "\nIcon=" + entry.id +
         "\nTerminal=false\nCategories=Game;SportsGame;\nMimeType=" + types + "\n";
}

std::string kindsText(const std::vector<FileKind>& kinds) {
  std::string text =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n";
  for (const FileKind& kind : kinds) {
    text += "  <mime-type type=\"" + escapeXml(kind.mimeType) + "\">\n    <comment>" + escapeXml(kind.name) +
            "</comment>\n";
    for (const std::string& pattern : kind.patterns)
      text += "    <glob pattern=\"" + escapeXml(pattern) + "\"/>\n";
    text += "  </mime-type>\n";
  }
  return text + "</mime-info>\n";
}

// Both come with the desktop; without one there is nobody to tell.
void tellDesktop(const std::string& folder) {
  if (pv::isFolder(pv::joinPath(folder, "mime/packages")))
    runToEnd({"update-mime-database", pv::joinPath(folder, "mime")});
  if (pv::isFolder(pv::joinPath(folder, "applications")))
    runToEnd({"update-desktop-database", pv::joinPath(folder, "applications")});
}

std::string valueIn(const std::string& path, const std::string& key) {
  pv::Bytes bytes;
  if (!pv::readFileLimited(path, 100'000, bytes)) return "";
  for (const std::string& line : pv::splitText(std::string(bytes.begin(), bytes.end()), '\n'))
    if (line.starts_with(key + "=")) return line.substr(key.size() + 1);
  return "";
}

}  // namespace

std::string desktopFolder() {
  return dataRoot();
}

// Quoted for the command line, and once more as a text of the file. Small desktops leave links to a script that
// takes quotes for a part of the name, so there are none where the name needs none.
std::string commandOf(const DesktopEntry& entry) {
  if (entry.program.find_first_of(" \t\n\"'\\><~|&;$*?#()`") == std::string::npos)
    return pv::replaceAll(entry.program, "%", "%%") + " %u";
  std::string quoted;
  for (const char c : entry.program) {
    if (c == '"' || c == '`' || c == '$' || c == '\\') quoted += '\\';
    quoted += c;
    if (c == '%') quoted += '%';
  }
  return "\"" + pv::replaceAll(std::move(quoted), "\\", "\\\\") + "\" %u";
}

std::string registerProgram(const DesktopEntry& entry, const std::string& folder) {
  const Files files = filesOf(entry.id, folder);
  std::string failed;
  const auto write = [&](const std::string& path, std::string_view content) {
    if (pv::writeFileAtomically(path, content)) return;
    failed += (failed.empty() ? "" : ", ") + pv::fileName(path);
  };
  write(files.icon, {reinterpret_cast<const char*>(entry.icon.data()), entry.icon.size()});
  if (!entry.newKinds.empty()) write(files.kinds, kindsText(entry.newKinds));
  write(files.entry, entryText(entry));
  tellDesktop(folder);
  return failed;
}

void unregisterProgram(const std::string& id, const std::string& folder) {
  const Files files = filesOf(id, folder);
  for (const std::string& path : {files.entry, files.kinds, files.icon}) (void)pv::removeFile(path);
  tellDesktop(folder);
}

std::string registeredCommand(const std::string& id, const std::string& folder) {
  return valueIn(filesOf(id, folder).entry, "Exec");
}

bool isRegisteredFor(const std::string& id, const std::string& mimeType, const std::string& folder) {
  return (";" + valueIn(filesOf(id, folder).entry, "MimeType")).find(";" + mimeType + ";") !=
         std::string::npos;
}

}  // namespace platform
