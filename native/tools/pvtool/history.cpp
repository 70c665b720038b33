/*
 * Imports ride files into a data folder, prints the first samples of a sample stream, and writes
 * an example export. The import runs beside the command, which asks for its status about ten times
 * a second, prints progress and passes an interrupt on as a cancel. Once the importer is no longer
 * running, the last status supplies the summary and the exit status.
 */
#include <chrono>
#include <csignal>
#include <cstdio>
#include <thread>

#include "history/ride_importer.h"
#include "pv/base/file.h"
#include "pv/rideimport/sample_stream.h"
#include "shared/command.h"
#include "shared/ride_files.h"

namespace {

// Written by the signal handler and read by the import loop; this type is one a handler may
// portably write. It is not set back, so one interrupt stays in force.
volatile std::sig_atomic_t interrupted = 0;

void printProgress(const pvw::ImportStatus& status) {
  const pv::rideimport::Progress& p = status.progress;
  std::printf("%d of %d files, %d rides so far  %s\n", p.done, p.total, p.imported, p.file.c_str());
}

void printResult(const pvw::ImportStatus& status) {
  const pv::rideimport::ImportSummary& result = status.result;
  std::printf("%s%d imported, %d already in the log, %d files, %.1f s\n",
              result.cancelled ? "cancelled: " : "", result.imported, result.duplicates, result.files,
              result.seconds);
  for (const auto& [reason, count] : result.reasons)
    std::printf("left out: %d \"%s\"\n", count, reason.c_str());
  for (const auto& [file, message] : result.failures)
    std::printf("failed: \"%s: %s\"\n", file.c_str(), message.c_str());
  if (result.failureCount > 0) std::printf("%d failed\n", result.failureCount);
  for (const std::string& note : result.notes) std::printf("%s\n", note.c_str());
  std::printf("%u rides, %.1f MB on disk\n", status.rideCount, static_cast<double>(status.bytesOnDisk) / 1e6);
}

}  // namespace

int importCommand(tools::Arguments& arguments) {
  const auto folder = arguments.option("--data");
  const double ftp = arguments.number("--ftp", 0);
  std::vector<std::string> paths;
  while (const auto path = arguments.next()) paths.push_back(*path);
  if (!folder || paths.empty()) {
    std::fprintf(stderr, "which files, and --data FOLDER?\n");
    return 64;
  }
  pvw::RideImporter importer;
  importer.open(*folder, {});
  if (importer.start(paths, {.ftp = ftp}, {}) != pvw::ImportStart::Started) {
    std::fprintf(stderr, "the import could not be started\n");
    return 1;
  }
  // From here on an interrupt no longer ends the program but sets the flag, so a cancelled import
  // still gets its summary.
  std::signal(SIGINT, [](int) { interrupted = 1; });
  pvw::ImportStatus status = importer.status();
  // Starting at -1 gets the first status printed even while no file is done. After that a line
  // appears when the count of done files has changed.
  for (int shown = -1; status.state == pvw::ImportState::Running; status = importer.status()) {
    if (interrupted) importer.cancel();
    if (status.progress.done != shown) printProgress(status);
    shown = status.progress.done;
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  // The status that ended the loop has not been printed yet.
  printProgress(status);
  printResult(status);
  // Failures count against the command if nothing was imported: 3 failed and 5 imported gives 0, 3
  // failed and none imported gives 1, even if other rides were already in the log.
  return status.result.failureCount > 0 && status.result.imported == 0 ? 1 : 0;
}

int samplesCommand(tools::Arguments& arguments) {
  const std::string path = arguments.next().value_or("");
  pv::Bytes stream;
  if (!pv::readFile(path, stream)) {
    std::fprintf(stderr, "cannot read %s\n", path.c_str());
    return 1;
  }
  const auto samples = pv::rideimport::decodeSampleStream(stream);
  if (!samples) {
    std::fprintf(stderr, "this is no whole sample stream\n");
    return 1;
  }
  // A whole stream may hold no samples, and then there is no last one to take the time from.
  std::printf("%zu samples, %.1f s\n", samples->size(), samples->empty() ? 0 : samples->back().t);
  std::printf("       s        m   km/h  watts    bpm    rpm  height\n");
  for (std::size_t i = 0; i < samples->size() && i < 10; ++i) {
    const pv::RideSample& s = (*samples)[i];
    // Speed is kept in metres per second: 10 prints as 36.0 km/h.
    std::printf("%8.1f %8.1f %6.1f %6.0f %6.0f %6.0f %7.1f\n", s.t, s.distance, s.speed * 3.6, s.power,
                s.heartRate, s.cadence, s.altitude);
  }
  return 0;
}

int example_exportCommand(tools::Arguments& arguments) {
  const std::string path = arguments.next().value_or("");
  const pv::Bytes archive = tools::exampleExport();
  if (path.empty() || !pv::writeFile(path, archive.data(), archive.size())) {
    std::fprintf(stderr, "cannot write \"%s\"\n", path.c_str());
    return 1;
  }
  return 0;
}
