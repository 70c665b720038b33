/*
 * Describes the program to the desktop and keeps that registration current. Registering, removing
 * and the check at the start all take their data from desktopEntry, so they agree on the id and
 * the command.
 */
#include "toolbox/desktop_entry.h"

#include "embedded/icon.h"
#include "platform/folders.h"
#include "platform/updater.h"
#include "pv/base/file.h"
#include "toolbox/errors.h"

namespace pvw {
namespace {

// The name under which every version starts.
std::string programPath() {
  const std::optional<platform::Installation> installed = platform::Installation::ofThisProgram();
  return installed ? installed->program() : pv::joinPath(platform::exeDir(), "pelvantir");
}

}  // namespace

platform::DesktopEntry desktopEntry() {
  // Stands in both lists below, which have to name the same type.
  constexpr const char* workout = "application/x-cycling-workout";
  return {.id = "pelvantir",
          .name = "Pelvantir",
          .comment = "Ride 3D worlds on a smart trainer",
          .program = programPath(),
          .mimeTypes = {"x-scheme-handler/pelvantir", "application/gpx+xml", workout},
          .newKinds = {{workout, "Workout", {"*.zwo", "*.erg", "*.mrc"}}},
          .icon = embedded::icon()[0].bytes};
}

void registerWithDesktop() {
  const std::string failed = platform::registerProgram(desktopEntry(), platform::desktopFolder());
  // A failure is only printed; the program runs on without the registration.
  if (!failed.empty()) say("note: the desktop was not told about this program (" + failed + ")");
}

void unregisterFromDesktop() {
  platform::unregisterProgram(desktopEntry().id, platform::desktopFolder());
}

void keepDesktopEntry() {
  const platform::DesktopEntry entry = desktopEntry();
  // Compares commands only, so a change to the icon or the types alone does not register again.
  if (platform::registeredCommand(entry.id, platform::desktopFolder()) != platform::commandOf(entry))
    registerWithDesktop();
}

}  // namespace pvw
