/*
 * Finds the records that crashes of earlier runs left in a folder, puts them into the session's
 * log and retires them once they are sent. logCrashReports reads and logs but changes no record
 * that it returns; its caller keeps the list and passes it to markCrashReportsSent. Until then the
 * same records are found again by each reading.
 */
#include "toolbox/crash_records.h"

#include <algorithm>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "toolbox/client_log.h"
#include "toolbox/self_check.h"

namespace pvw {
namespace {

constexpr std::string_view recordEnd = ".json";

// The path must end in ".json", which readCrashReports makes sure of. With ".dmp", "crash-7.json"
// becomes "crash-7.dmp".
std::string besideRecord(const std::string& path, const char* end) {
  return path.substr(0, path.size() - recordEnd.size()) + end;
}

void removeDump(const std::string& path) {
  (void)pv::removeFile(besideRecord(path, ".dmp"));  // most records have one
}

pv::Json readRecord(const std::string& path) {
  constexpr std::size_t mostBytes = 65536;
  pv::Bytes bytes;
  if (pv::readFileLimited(path, mostBytes, bytes))
    if (pv::Json record = pv::Json::parse(bytes.data(), bytes.size()); record.type() == pv::Json::Object)
      return record;
  // A record that cannot be read still becomes a report, so the log learns at least that there was
  // a crash.
  return pv::Json::object().set("format", "pelvantir-crash/1").set("unreadable", true);
}

}  // namespace

std::string crashesDirectory() {
  return pv::joinPath(platform::dataRoot(), "PelvantirData/crashes");
}

std::vector<CrashReport> readCrashReports(const std::string& folder) {
  constexpr std::size_t keep = 10;
  std::vector<std::string> paths;
  for (const pv::FolderEntry& entry : pv::listFolder(folder))
    if (!entry.folder && entry.name.starts_with("crash-") && entry.name.ends_with(recordEnd))
      paths.push_back(pv::joinPath(folder, entry.name));
  // With 13 records the first 3 go; with 4 it is 4 - 4 = 0. Without the minimum the unsigned
  // difference would wrap around.
  const std::size_t tooMany = paths.size() - std::min(keep, paths.size());
  std::vector<CrashReport> reports;
  for (std::size_t i = 0; i < paths.size(); ++i) {
    if (i >= tooMany) {
      reports.push_back({paths[i], readRecord(paths[i])});
      continue;
    }
    (void)pv::removeFile(paths[i]);  // one that stays is tried again at the next start
    removeDump(paths[i]);
  }
  return reports;
}

pv::Json crashEvent(const CrashReport& report) {
  pv::Json event = pv::Json::object();
  // Only these members reach the log; whatever else the record holds stays in its file.
  for (const char* key : {"at", "code", "name", "address", "module", "offset", "detail", "version", "session",
                          "context", "uptimeS", "thread", "minidump", "unreadable"})
    if (const pv::Json value = report.document[key]) event.set(key, value);
  return event.set("source", "windows-seh");
}

void markCrashReportsSent(const std::vector<CrashReport>& reports) {
  for (const CrashReport& report : reports) {
    // The new ending hides the record from readCrashReports, which looks for ".json" only.
    if (!pv::renameFile(report.path, besideRecord(report.path, ".sent")))
      (void)pv::removeFile(report.path);  // or it would be sent twice
    removeDump(report.path);
  }
}

std::vector<CrashReport> logCrashReports(ClientLog& log) {
  std::vector<CrashReport> reports = readCrashReports(crashesDirectory());
  for (const CrashReport& report : reports) log.event("crash", crashEvent(report));
  return reports;
}

int runCrashCheck(ClientLog& log, const std::string& resultPath) {
  const std::vector<CrashReport> reports = logCrashReports(log);
  pv::Json records = pv::Json::array();
  bool accessViolation = false;
  for (const CrashReport& report : reports) {
    records.push(crashEvent(report));
    // One record with this code, the Windows access violation, is enough.
    accessViolation |= report.document["code"].asString() == "0xC0000005";
  }
  // Read again after logging and before marking, so that the result shows how many records were
  // still there.
  const std::vector<CrashReport> left = readCrashReports(crashesDirectory());
  markCrashReportsSent(left);
  const pv::Json events = log.events();
  const auto logged = static_cast<std::size_t>(
      std::count_if(events.items().begin(), events.items().end(),
                    [](const pv::Json& event) { return event["k"].asString() == "crash"; }));

  pv::Json result = pv::Json::object();
  result.set("found", reports.size()).set("records", records).set("accessViolation", accessViolation);
  result.set("crashEventsInLog", logged).set("leftBeforeConsume", left.size());
  result.set("dir", crashesDirectory());
  // Passes only with at least one record, an access violation among them, and as many crash events
  // as records. Two records but three crash events in the log, one from an earlier call, would
  // fail.
  return finishCheck(resultPath, result, !reports.empty() && accessViolation && logged == reports.size());
}

}  // namespace pvw
