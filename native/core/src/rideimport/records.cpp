#include "pv/rideimport/records.h"

#include "pv/base/file.h"
#include "pv/base/text.h"

namespace pv::rideimport {

FileKind classifyFileName(std::string_view name) {
  std::string lower = toLower(name);
  FileKind kind;
  if (lower.ends_with(".gz")) {
    lower.resize(lower.size() - 3);
    kind.gzipped = true;
  }
  if (lower.ends_with(".fit")) kind.format = FileFormat::Fit;
  if (lower.ends_with(".gpx")) kind.format = FileFormat::Gpx;
  if (lower.ends_with(".tcx")) kind.format = FileFormat::Tcx;
  if (lower.ends_with(".zip") && !kind.gzipped) kind.format = FileFormat::Zip;
  return kind;
}

bool isCyclingType(std::string_view type) {
  const std::string lower = toLower(type);
  return lower.find("ride") != std::string::npos || lower == "handcycle" || lower == "velomobile";
}

void noteFailedFile(ImportSummary& summary, std::string_view name, const std::string& message) {
  ++summary.failureCount;
  if (summary.failures.size() < mostFailuresNamed) summary.failures.emplace_back(fileName(name), message);
}

}  // namespace pv::rideimport
