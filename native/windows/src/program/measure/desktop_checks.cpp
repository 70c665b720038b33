/*
 * Two self checks of how the desktop reaches the program: by files and by links. Both first
 * register the program in a temporary folder and remove it again. The files check then compares
 * the kind found in sample files with the expected one; the links check takes one link through the
 * option parser, the link parser and a hand-over between instances. Each passes its findings and
 * one verdict to finishCheck.
 */
#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <mutex>
#include <system_error>

#include "platform/folders.h"
#include "platform/instance.h"
#include "platform/process.h"
#include "pv/base/file.h"
#include "pv/base/file_kind.h"
#include "pv/links/ride_link.h"
#include "toolbox/desktop_entry.h"
#include "toolbox/options.h"
#include "toolbox/self_check.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// Registers below a folder of its own and removes it again.
struct Registration {
  // What was read back at each stage, kept as text so that the report shows where a mismatch
  // began.
  std::string registered, failed, afterRemove;
  bool takesLinks = false;
  bool ok = false;

  // The order matters: the command and the link type are read while registered, and the command
  // again after removal. The process id in the folder's name keeps two checks running at once
  // apart.
  explicit Registration(const char* name) {
    const std::string folder =
        pv::joinPath(platform::tempDir(), name + std::to_string(platform::processId()));
    const platform::DesktopEntry entry = desktopEntry();
    failed = platform::registerProgram(entry, folder);
    registered = platform::registeredCommand(entry.id, folder);
    takesLinks = platform::isRegisteredFor(entry.id, "x-scheme-handler/pelvantir", folder);
    platform::unregisterProgram(entry.id, folder);
    afterRemove = platform::registeredCommand(entry.id, folder);
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
    // takesLinks is left out here, since only the links check demands it.
    ok = failed.empty() && registered == platform::commandOf(entry) && afterRemove.empty();
  }
  pv::Json document() const {
    return pv::Json::object()
        .set("registered", registered)
        .set("failed", failed)
        .set("afterRemove", afterRemove);
  }
};

// kind is what sniffFileKind must answer; an empty one means that the content must not be
// recognised, whatever the extension says.
struct Sample {
  const char* file;
  const char* content;
  const char* kind;
};
// No name tells what is inside.
constexpr Sample samples[] = {
    {"a.txt",
     R"(<?xml version="1.0"?><gpx version="1.1"><trk><trkseg><trkpt lat="1" lon="2"/></trkseg></trk></gpx>)",
     "gpx"},
    {"b.gpx",
     R"(<workout_file><name>Sweet spot</name><workout><SteadyState Duration="600" Power="0.9"/></workout></workout_file>)",
     "workout"},
    {"c.zwo",
     "[COURSE HEADER]\nMINUTES PERCENT\n[END COURSE HEADER]\n[COURSE DATA]\n0 50\n10 90\n[END COURSE DATA]\n",
     "workout"},
    {"d.erg", "hello", ""}};

// What a second start hands to this one; "" when nothing arrives.
std::string handOverToSelf(const std::string& link) {
  // The process id makes the name differ from that of another check running at the same time.
  const std::string name = "pelvantir-check-" + std::to_string(platform::processId());
  std::mutex mutex;
  std::condition_variable arrived;
  std::string received;
  platform::Instance instance;
  if (!instance.acquire(name)) return "";
  instance.listen([&](const std::string& text) {
    // The listener may be called from another thread, so received is written and awaited under the
    // mutex.
    const std::lock_guard lock(mutex);
    received = text;
    arrived.notify_all();
  });
  if (platform::handOver(name, link, 3000)) {
    std::unique_lock lock(mutex);
    // The condition is tested before waiting, so a text that came before this line is not missed.
    // After three seconds the wait ends and received stays empty.
    arrived.wait_for(lock, std::chrono::seconds(3), [&] { return !received.empty(); });
  }
  // Has to precede the return: the listener refers to local variables, and received is read below
  // without the lock.
  instance.release();  // nobody calls the listener any more
  return received;
}

}  // namespace

int runFilesCheck(const Options& options) {
  const Registration registration("pelvantir-files-check-");
  pv::Json kinds = pv::Json::array();
  bool passed = registration.ok;
  for (const Sample& sample : samples) {
    const std::string path = pv::joinPath(cacheRoot(options), "assoc-check", sample.file);
    pv::makeParentDirs(path);
    // &= doesn't stop at a failure, so the report covers every sample. For example, a.txt must
    // give "gpx" despite its extension.
    passed &= pv::writeFile(path, std::string_view(sample.content));
    const std::string kind = pv::sniffFileKind(path);
    passed &= kind == sample.kind;
    kinds.push(pv::Json::object().set("file", sample.file).set("kind", kind).set("want", sample.kind));
  }
  return finishCheck(options.assocCheckPath, registration.document().set("kinds", kinds), passed);
}

int runLinksCheck(const Options& options) {
  const std::string sample = "pelvantir://ride/alpe-dhuez?p=demo&c=x&climb=1";
  const Registration registration("pelvantir-links-check-");
  Options parsed;
  std::string error;
  // The link must come out of the options unchanged, as it would when given as the program's
  // argument.
  const bool argument = parseOptions({sample}, parsed, error) && parsed.link == sample;
  // A link that can't be parsed becomes an empty target, so the comparison below fails and the
  // report is still written.
  const auto link = pv::links::parseRideLink(parsed.link).value_or(pv::links::RideLinkTarget{});
  const bool understood =
      link.world == "alpe-dhuez" && link.partner == "demo" && link.campaign == "x" && link.climb == "1";
  // Runs even when parsing failed, because the hand-over uses the sample itself and not the parsed
  // link.
  const std::string received = handOverToSelf(sample);

  pv::Json result = registration.document();
  result.set("urlProtocol", registration.takesLinks ? "present" : "").set("parsedArgument", argument);
  result.set("link", pv::Json::object()
                         .set("world", link.world)
                         .set("partner", link.partner)
                         .set("campaign", link.campaign)
                         .set("climb", link.climb));
  result.set("forwarded", received == sample).set("received", received);
  return finishCheck(
      options.protocolCheckPath, result,
      registration.ok && registration.takesLinks && argument && understood && received == sample);
}

}  // namespace pvw
