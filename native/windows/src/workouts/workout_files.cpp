
/*
 * Brings workouts in from files, writes them out to files and deletes them. Importing runs from a
 * path through takeWorkoutFile, which reads, parses, looks for a duplicate, stores and lists, and
 * showTaken then answers the screen. The path comes from the dialog in importWorkout or straight
 * from the caller in openWorkoutFile. The disk is changed before the lists, so a failed write or
 * removal leaves them as they were. Export and deletion work on the rider's own workouts only.
 */
#include "pv/training/workout_files.h"
#include "platform/dialogs.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/base/file_kind.h"
#include "pv/base/file_problem.h"
#include "pv/base/text.h"
#include "rider/rider.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"
#include "workouts/train_ui.h"
#include "workouts/workouts.h"

// Workouts that come out of other programs' files and go into them.
namespace pvw {
namespace {

// "Rides/Sweet_Spot_3x12.zwo" names the workout "Sweet Spot 3x12".
std::string titleFromPath(const std::string& path) {
  const std::string name = pv::fileName(path);
  // Only the last extension goes: "a.b.zwo" gives "a.b". Without a dot rfind returns npos and
  // substr keeps the whole name.
  return pv::replaceAll(name.substr(0, name.rfind('.')), "_", " ");
}

// Without what a file system somewhere refuses.
std::string fileNameFromTitle(const std::string& title) {
  constexpr std::string_view refused = "/\\:*?\"<>|\x7F";
  constexpr std::size_t longest = 200;  // bytes; with its extension a name may have 255
  // Cutting comes first; the steps after it only shorten the name, so the limit still holds at the
  // end.
  std::string name = pv::truncateBytes(title, longest);
  // Where char is signed, the bytes of UTF-8 letters outside ASCII are negative. Without c >= 0
  // they would count as control characters, and "Über" would lose its first letter.
  std::erase_if(name,
                [&](char c) { return (c >= 0 && c < ' ') || refused.find(c) != std::string_view::npos; });
  name = pv::trimText(name);
  return name.empty() ? "workout" : name;
}

// A workout ready for the save dialog: its content, and the extension and label that the dialog
// offers.
struct WrittenWorkout {
  std::string text, extension, label;
};

// 0 is ZWO, 1 is MRC and any other number is ERG. Only ERG gets the FTP, as it states watts;
// without one writeCourseFile writes percent.
WrittenWorkout writeAs(const pv::Workout& workout, std::int32_t fileType, double ftp) {
  if (fileType == 0) return {pv::writeZwo(workout), "zwo", "Zwift workout (ZWO)"};
  if (fileType == 1)
    return {pv::writeCourseFile(workout, std::nullopt), "mrc", "Course file in percent (MRC)"};
  return {pv::writeCourseFile(workout, ftp), "erg", "Course file in watts (ERG)"};
}

}  // namespace

platform::Chosen Workouts::askWorkoutFile() const {
  return platform::openFiles(
      dialogs_, "Import a workout",
      {{"Workouts (ZWO, ERG, MRC)", {"*.zwo", "*.erg", "*.mrc", "*.xml"}}, {"All files", {"*.*"}}},
      platform::Choose::one);
}

Workouts::TakenWorkout Workouts::takeWorkoutFile(const std::string& path) {
  pv::Bytes bytes;
  const std::int64_t size = pv::fileSize(path);
  // The size is asked first so that a large file gets its own message. The limited read below
  // still holds the bound if the file grows in between.
  if (size > static_cast<std::int64_t>(pv::largestWorkoutFile))
    return {.error = pv::tooLargeText(static_cast<std::size_t>(size))};
  if (!pv::readFileLimited(path, pv::largestWorkoutFile, bytes) || bytes.empty())
    return {.error = "This file could not be opened."};
  TakenWorkout taken;
  const auto workout = pv::importWorkoutFile({reinterpret_cast<const char*>(bytes.data()), bytes.size()},
                                             titleFromPath(path), platform::randomBytes, taken.error);
  if (!workout) return taken;
  // The same hash means that the rider has this workout already. Nothing is written, and the
  // caller gets the id and title of the one he has, which may differ from the file's title.
  if (const pv::Workout* known = lists_.withHash(workout->hash))
    return {.id = known->id, .knownTitle = known->title};
  // Storing comes before listing, so a workout that could not be written never shows up in the
  // list.
  if (std::string problem = storeWorkout(*workout); !problem.empty()) return {.error = std::move(problem)};
  listWorkout(*workout);
  return {.id = workout->id};
}

void Workouts::showTaken(const TakenWorkout& taken) {
  if (!taken.error.empty()) return refuse(taken.error);
  // A new workout is answered with an empty text and its id; only a known one gets a sentence.
  done(taken.knownTitle ? "Already in your workouts: " + *taken.knownTitle + "." : "", taken.id);
  showImportedWorkout(ui_, taken.id);
}

void Workouts::importWorkout() {
  const platform::Chosen chosen = askWorkoutFile();
  if (chosen.noDialog) return refuse(platform::noDialogButDropText);
  if (!chosen.paths.empty()) showTaken(takeWorkoutFile(chosen.paths.front()));
}

bool Workouts::openWorkoutFile(const std::string& path) {
  if (!ready) return false;
  // This error stands unless the content is recognised as a workout; takeWorkoutFile then replaces
  // the whole result, error included.
  TakenWorkout taken = {.error = "That file is not a workout. Pelvantir reads ZWO, ERG and MRC files."};
  if (pv::sniffFileKind(path) == "workout") taken = takeWorkoutFile(path);
  const bool taking = taken.error.empty();
  // From here on the file is already stored or refused; what is left to choose is only how the
  // rider hears of it.
  if (ui_.mayInterrupt() || ui_.topSheet() == Sheet::Workout) {
    showTaken(taken);
    return taking;
  }
  // Who rides or makes something stays there, and hears of it now. He sees it when he is done.
  const pv::Workout* workout = lists_.at(lists_.indexOf(taken.id));
  // A refused file has no id, so the lookup above finds no workout and the sentence names the file
  // and the reason instead.
  ui_.tell(!taking || !workout ? pv::fileName(path) + " was not added. " + taken.error
                               : workout->title + " is in your workouts." +
                                     (ui_.page == Page::Ride ? " You find it there after this ride." : ""),
           Ui::Told::OverSheetsToo);
  if (taking) showImportedWorkout(ui_, taken.id);
  return taking;
}

void Workouts::exportWorkout(const std::string& id, std::int32_t fileType) {
  const pv::Workout* workout = lists_.ownWorkout(id);
  // Built-in workouts and those of plans are not found here, so asking to export one does nothing.
  if (!workout) return;
  const WrittenWorkout file = writeAs(*workout, fileType, rider_.ftpW());
  const platform::Chosen chosen =
      platform::saveFile(dialogs_, "Save the workout", {{file.label, {"*." + file.extension}}},
                         file.extension, fileNameFromTitle(workout->title));
  if (chosen.noDialog) return refuse(platform::noDialogText);
  // No path without noDialog means that the dialog was cancelled, which needs no answer.
  if (chosen.paths.empty()) return;
  const std::string& path = chosen.paths.front();
  const bool written = pv::writeFileAtomically(path, file.text);
  written ? done("Saved " + path) : refuse("The file is not saved. " + pv::writeProblem(path));
}

void Workouts::deleteWorkout(const std::string& id) {
  const pv::Workout* workout = lists_.ownWorkout(id);
  if (!workout) return;
  // A copy, because erasing from the list below destroys the workout that the pointer leads to.
  const std::string title = workout->title;
  if (!sampleMode) {
    // The file goes first: if it can't be removed, the workout stays listed and would be loaded
    // again anyway.
    if (!workoutFiles_.remove(id)) return refuse(title + " could not be deleted from this PC.");
    tellSharing("withdraw", id);
  }
  std::erase_if(lists_.own, [&](const pv::Workout& other) { return other.id == id; });
  if (shelf.selectedWorkoutId == id) shelf.selectedWorkoutId.clear();
  refreshRows();
  done(title + " was deleted.");
}

}  // namespace pvw
