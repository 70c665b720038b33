#include "toolbox/rider_file.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <utility>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/file_problem.h"

namespace pvw {
namespace {

struct Keeper {
  std::mutex writing;  // held for a whole write, so that an older text never replaces a newer one

  std::mutex lock;                             // guards what follows; never held while the disk works
  std::map<std::string, std::string> waiting;  // texts that are not on disk, by path
  std::set<std::string> unreadable;            // these are left alone
  std::vector<std::string> news;               // names of unreadable ones that the rider doesn't know of
  std::string problem;                         // why the last write failed
  bool told = false;                           // that something waits
  double triedAt = 0;                          // seconds
};

Keeper& keeper() {
  static Keeper all;
  return all;
}

// With Keeper::writing held.
bool writeNow(const std::string& path, const std::string& text) {
  Keeper& all = keeper();
  {
    const std::lock_guard lock(all.lock);
    if (all.unreadable.contains(path)) {
      all.waiting[path] = text;  // holds for this run
      return false;
    }
  }
  const bool written = pv::writeFileAtomically(path, text);
  const std::string problem = written ? "" : pv::writeProblem(path);
  const std::lock_guard lock(all.lock);
  if (written) {
    all.waiting.erase(path);
  } else {
    all.waiting[path] = text;
    all.problem = problem;
  }
  return written;
}

}  // namespace

std::string riderFilePath(const std::string& name) {
  return pv::joinPath(platform::dataFolder(), name);
}

RiderFile readRiderText(const std::string& path) {
  Keeper& all = keeper();
  {
    const std::lock_guard lock(all.lock);
    if (const auto found = all.waiting.find(path); found != all.waiting.end())
      return {RiderFile::State::read, found->second};
    if (all.unreadable.contains(path)) return {RiderFile::State::unreadable, {}};
  }
  pv::Bytes bytes;
  if (pv::readFile(path, bytes)) return {RiderFile::State::read, {bytes.begin(), bytes.end()}};
  if (pv::isAbsent(path)) return {RiderFile::State::absent, {}};
  const std::lock_guard lock(all.lock);
  if (all.unreadable.insert(path).second) all.news.push_back(pv::fileName(path));
  return {RiderFile::State::unreadable, {}};
}

pv::Json readRiderFileAt(const std::string& path) {
  const RiderFile file = readRiderText(path);
  if (file.state != RiderFile::State::read) return pv::Json::object();
  const pv::Json document = pv::Json::parse(file.text);
  if (document.type() == pv::Json::Object) return document;
  pv::moveAside(path);
  return pv::Json::object();
}

pv::Json readRiderFile(const std::string& name) {
  return readRiderFileAt(riderFilePath(name));
}

bool writeRiderFileAt(const std::string& path, const std::string& text) {
  const std::lock_guard one(keeper().writing);
  return writeNow(path, text);
}

bool writeRiderFile(const std::string& name, const std::string& text) {
  return writeRiderFileAt(riderFilePath(name), text);
}

std::vector<std::string> waitingRiderFiles(const std::string& folder) {
  Keeper& all = keeper();
  const std::lock_guard lock(all.lock);
  std::vector<std::string> names;
  for (const auto& [path, text] : all.waiting)
    if (path == pv::joinPath(folder, pv::fileName(path))) names.push_back(pv::fileName(path));
  return names;
}

bool removeRiderFileAt(const std::string& path) {
  Keeper& all = keeper();
  const std::lock_guard one(all.writing);
  {
    const std::lock_guard lock(all.lock);
    all.waiting.erase(path);
    if (all.unreadable.contains(path)) return false;
  }
  return pv::removeFile(path) || pv::isAbsent(path);
}

namespace {

// True when nothing waits any more.
bool retryNow() {
  Keeper& all = keeper();
  const std::lock_guard one(all.writing);
  std::map<std::string, std::string> waiting;
  {
    const std::lock_guard lock(all.lock);
    for (const auto& [path, text] : all.waiting)
      if (!all.unreadable.contains(path)) waiting[path] = text;
    if (waiting.empty()) all.told = false;
  }
  bool written = true;
  for (const auto& [path, text] : waiting) written &= writeNow(path, text);
  return written;
}

}  // namespace

void watchRiderFiles(double now) {
  constexpr double retrySeconds = 10;
  {
    const std::lock_guard lock(keeper().lock);
    if (now - keeper().triedAt < retrySeconds) return;
    keeper().triedAt = now;
  }
  retryNow();
}

bool finishRiderFiles() {
  const bool written = retryNow();
  Keeper& all = keeper();
  const std::lock_guard lock(all.lock);
  all.waiting.clear();
  all.unreadable.clear();
  all.news.clear();
  all.told = false;
  return written;
}

std::optional<std::string> takeRiderFileTrouble() {
  Keeper& all = keeper();
  const std::lock_guard lock(all.lock);
  if (!all.news.empty()) {
    std::string names;
    for (const std::string& name : std::exchange(all.news, {})) names += (names.empty() ? "" : ", ") + name;
    return "Can't be read, and is left as it is: " + names + ". What you change there lasts until you quit.";
  }
  const bool waits = std::ranges::any_of(
      all.waiting, [&](const auto& entry) { return !all.unreadable.contains(entry.first); });
  if (!waits || std::exchange(all.told, true)) return std::nullopt;
  return "What you changed isn't saved yet. " + all.problem + " Pelvantir keeps trying.";
}

}  // namespace pvw
