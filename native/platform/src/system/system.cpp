/*
 * Answers questions about the computer and its user from /proc, the control groups, the
 * environment and the C library. Most answers have a fallback, so that a missing file or variable
 * still gives something usable. valueIn serves the text files and localeFrom the locale variables.
 */
#include "platform/system.h"

#include <sys/random.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "platform/process.h"
#include "pv/base/number.h"
#include "pv/base/text.h"

namespace platform {
namespace {

// The value of the first line that begins with key: 'NAME="Debian"', "model name : …", "MemAvailable: 8 kB".
std::string valueIn(const char* path, std::string_view key) {
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(key)) continue;
    // For NAME="Debian" the key ends at 5, start is 6 and end 11, which leaves Debian. Without a
    // value start is npos. A file that can't be opened ends the loop at once and gives an empty
    // text too.
    const std::size_t start = line.find_first_not_of(" \t:=\"", key.size());
    const std::size_t end = line.find_last_not_of(" \t\"");
    return start == std::string::npos ? "" : line.substr(start, end + 1 - start);
  }
  return "";
}

std::int64_t memoryMB(const char* key) {
  std::size_t used = 0;
  // The file counts in kB: 16384000 kB become 16000 MB.
  return pv::toInt64(pv::parseNumberPrefix(valueIn("/proc/meminfo", key), used)) / 1024;
}

// The lowest memory limit that holds for this process, in bytes; none when it has no limit.
std::optional<std::int64_t> controlGroupLimit() {
  std::ifstream groups("/proc/self/cgroup");
  std::string group;
  for (std::string line; std::getline(groups, line);)
    if (line.starts_with("0::")) group = line.substr(3);

  std::optional<std::int64_t> lowest;
  const auto look = [&](const std::string& path) {
    std::string text;
    if (!std::getline(std::ifstream(path), text)) return;
    if (const auto bytes = pv::parseNumber(text))  // "max" is no number
      lowest = std::min(lowest.value_or(pv::toInt64(*bytes)), pv::toInt64(*bytes));
  };
  // A parent's limit holds for its children, so each level is looked at. For /a/b these are /a/b,
  // /a and the root, which is read before the empty group ends the loop.
  for (;;) {
    while (group.ends_with('/')) group.pop_back();
    look("/sys/fs/cgroup" + group + "/memory.max");
    if (group.empty()) break;
    group.erase(group.rfind('/'));
  }
  look("/sys/fs/cgroup/memory/memory.limit_in_bytes");  // the older layout
  return lowest;
}

// "en_GB" from the first variable that is set; empty for the C locale.
std::string localeFrom(const char* category) {
  for (const char* variable : {"LC_ALL", category, "LANG"}) {
    const auto value = environment(variable);
    if (!value) continue;
    // en_GB.UTF-8 becomes en_GB, and de_DE@euro becomes de_DE. The first variable that is set
    // decides, even when it says C.
    const std::string name = value->substr(0, value->find_first_of(".@"));
    return name == "C" || name == "POSIX" ? "" : name;
  }
  return "";
}

}  // namespace

std::string systemName() {
  const std::string name = valueIn("/etc/os-release", "NAME=");
  if (name.empty()) return "Linux";
  const std::string version = valueIn("/etc/os-release", "VERSION_ID=");
  utsname kernel{};
  uname(&kernel);
  return name + (version.empty() ? "" : " " + version) + " " + kernel.release;
}

std::string processorName() {
  const std::string name = valueIn("/proc/cpuinfo", "model name");
  return name.empty() ? "PC" : name;
}

int logicalProcessors() {
  // hardware_concurrency gives 0 when it can't tell.
  return std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
}

std::int64_t totalPhysicalMemoryMB() {
  return memoryMB("MemTotal");
}

std::int64_t availablePhysicalMemoryMB() {
  const std::int64_t available = memoryMB("MemAvailable");
  const auto limit = controlGroupLimit();
  // In a container /proc/meminfo can tell of the whole machine, so the group's limit caps it. The
  // limit is in bytes: 2147483648 are 2048 MB.
  return limit ? std::min(available, *limit / (1024 * 1024)) : available;
}

std::string localeName() {
  const std::string name = localeFrom("LC_MESSAGES");
  return name.empty() ? "en-US" : pv::replaceAll(name, "_", "-");
}

bool usesUsMeasures() {
  // Without a locale this is false, although localeName then says en-US.
  return localeFrom("LC_MEASUREMENT").ends_with("_US");
}

std::string timeZoneName() {
  tzset();
  // The abbreviation of standard time, also in summer; tzset has to fill it in first.
  return tzname[0];
}

void randomBytes(void* out, std::size_t count) {
  auto* next = static_cast<unsigned char*>(out);
  while (count > 0) {
    // May give fewer bytes than asked for, so the loop goes on with the rest.
    const ssize_t got = getrandom(next, count, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) std::abort();  // keys and ids made of anything else would be worse than no program
    next += got;
    count -= static_cast<std::size_t>(got);
  }
}

}  // namespace platform
