/*
 * Builds the one fontconfig configuration of the program from rules written in memory, with the
 * shipped folder first and the system's folders after it. fontConfig makes it at the first call
 * and keeps it, so useShippedFontsOnly has to be called before that to have an effect.
 */
#include "text/font_files.h"

#include <atomic>

#include "platform/folders.h"
#include "platform/text.h"
#include "pv/base/file.h"
#include "pv/base/text.h"

namespace platform {
namespace {

std::atomic<bool> shippedOnly = false;

std::string element(const char* name, const std::string& text) {
  // The ampersand goes first: the other way round, the one in &lt; would be escaped again.
  const std::string safe = pv::replaceAll(pv::replaceAll(text, "&", "&amp;"), "<", "&lt;");
  return std::string("<") + name + ">" + safe + "</" + name + ">";
}

bool fontsShipped(const std::string& folder) {
  // One file stands for the whole folder.
  return pv::isFile(pv::joinPath(folder, "OpenSans-Regular.ttf"));
}

std::string shippedFolder() {
  return pv::joinPath(exeDir(), "assets/fonts");
}

FcConfig* makeConfig() {
  const std::string shipped = shippedFolder();
  std::string rules = "<fontconfig>" + element("dir", shipped);
  // Without a folder that it can write to, fontconfig complains on standard error.
  rules += element("cachedir", pv::joinPath(dataRoot(), "PelvantirData/fontcache"));
  // Without the shipped fonts the system's are let in even if only shipped ones were asked for, as
  // there would be none otherwise.
  if (!shippedOnly || !fontsShipped(shipped)) {
    rules +=
        "<dir>/usr/share/fonts</dir><dir>/usr/local/share/fonts</dir><dir prefix=\"xdg\">fonts</dir>"
        "<cachedir>/var/cache/fontconfig</cachedir>"
        "<selectfont><rejectfont><pattern><patelt name=\"color\"><bool>true</bool></patelt></pattern>"
        "</rejectfont></selectfont>";
  }
  rules += "</fontconfig>";
  FcConfig* config = FcConfigCreate();
  FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(rules.c_str()), FcFalse);
  FcConfigBuildFonts(config);
  return config;
}

}  // namespace

FcConfig* fontConfig() {
  static FcConfig* const config = makeConfig();
  return config;
}

std::string patternText(const FcPattern* pattern, const char* property) {
  FcChar8* text = nullptr;
  // Takes the first value only. The text belongs to the pattern, so a copy is returned.
  return FcPatternGetString(pattern, property, 0, &text) == FcResultMatch ? reinterpret_cast<char*>(text)
                                                                          : "";
}

std::string fontNote() {
  const std::string folder = shippedFolder();
  return fontsShipped(folder) ? "" : "no fonts in " + folder + ": using the system's";
}

void useShippedFontsOnly() {
  shippedOnly = true;
}

}  // namespace platform
