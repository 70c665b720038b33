/*
 * Keeps a rider's stream settings: the server, quality and automatic start go into a JSON file,
 * the stream key is sealed into a file of its own. What the run's options give is held apart from
 * the saved values, so a write doesn't put it on disk. load() comes first, since it sets the
 * folder and rider that the file names are made of.
 */
#include "live/stream_settings.h"

#include "platform/secret.h"
#include "pv/base/file.h"
#include "pv/base/file_problem.h"
#include "pv/base/json.h"
#include "pv/base/text.h"
#include "pv/rtmp/session.h"
#include "pv/rtmp/stream_key.h"
#include "toolbox/options.h"
#include "toolbox/rider_file.h"
#include "toolbox/servers.h"

namespace pvw {
namespace {

constexpr std::string_view purpose = "stream key";
// The limit for either file: 64 times 1024, or 65536 bytes.
constexpr std::size_t longestFile = 64 << 10;
constexpr const char *settingsFile = "livestream.json", *keyFile = "livestream-key.bin";

std::string textOf(const pv::Bytes& bytes) {
  return {bytes.begin(), bytes.end()};
}

}  // namespace

StreamSettings::StreamSettings() : savedServer_(servers::streamTls) {}

std::string StreamSettings::file(const std::string& name) const {
  // Rider 7 gets "7-livestream.json"; without a rider the name stays bare.
  return pv::joinPath(folder_, rider_.empty() ? name : pv::percentEncode(rider_) + "-" + name);
}

void StreamSettings::load(const std::string& folder, const Options& options, const std::string& rider) {
  platform::wipe(savedKey_);
  *this = StreamSettings();
  // Both must be set before file() is called below.
  folder_ = folder;
  rider_ = rider;
  // Files without a rider's name go to the first rider loaded who has none of his own. They are
  // renamed, not copied, so the next rider doesn't get them.
  if (!rider.empty())
    for (const char* name : {settingsFile, keyFile})
      if (pv::isAbsent(file(name))) (void)pv::renameFile(pv::joinPath(folder, name), file(name));
  read();
  // Below 0 the option wasn't given and the saved value holds; 1 means 1080p, another number 720p.
  fullHd_ = options.streamQuality < 0 ? savedFullHd_ : options.streamQuality == 1;
  autoStart_ = options.streamAuto < 0 ? savedAutoStart_ : options.streamAuto == 1;
  givenKey_ = pv::rtmp::validStreamKey(options.streamKey).value_or("");
  if (pv::rtmp::parseRtmpUrl(options.streamUrl)) givenServer_ = options.streamUrl;
}

void StreamSettings::read() {
  pv::Bytes bytes;
  if (pv::readFileLimited(file(settingsFile), longestFile, bytes)) {
    const pv::Json kept = pv::Json::parse(textOf(bytes));
    const std::string server = kept.get("server").asString().value_or("");
    if (pv::rtmp::parseRtmpUrl(server)) savedServer_ = server;
    savedFullHd_ = kept.get("quality").asBool().value_or(false);
    savedAutoStart_ = kept.get("auto").asBool().value_or(false);
  }
  if (pv::readFileLimited(file(keyFile), longestFile, bytes)) {
    // A key that can't be opened counts as none.
    savedKey_ = platform::openSecret(textOf(bytes), purpose).value_or("");
  }
}

// What can't be kept still holds for this run.
bool StreamSettings::write() const {
  if (folder_.empty()) return true;
  const pv::Json kept = pv::Json::object()
                            .set("server", savedServer_)
                            .set("quality", savedFullHd_ ? 1 : 0)
                            .set("auto", savedAutoStart_);
  return writeRiderFileAt(file(settingsFile), kept.dump(2));
}

bool StreamSettings::save(const std::string& key, const std::string& server, std::string& error) {
  const auto fail = [&](const char* text) {
    error = text;
    return false;
  };
  // Checked before the key is written, so that a bad address leaves everything as it was. An empty
  // key or server means no change.
  if (!server.empty() && !pv::rtmp::parseRtmpUrl(server))
    return fail("The server should start with rtmps:// or rtmp://");
  if (!key.empty()) {
    const std::optional<std::string> valid = pv::rtmp::validStreamKey(key);
    if (!valid) return fail("That does not look like a stream key");
    const std::optional<std::string> sealed = platform::sealSecret(*valid, purpose);
    if (!sealed) return fail("This PC could not protect the key");
    if (!pv::writeFileAtomically(file(keyFile), *sealed)) return fail("The key could not be saved");
    // Only after the file is written: a failure above leaves the old key in use.
    savedKey_ = *valid;
    givenKey_.clear();  // the newer one is meant
  }
  if (!server.empty()) {
    savedServer_ = server;
    givenServer_.clear();
  }
  return write() || fail("This could not be saved");
}

bool StreamSettings::clearKey() {
  // The key leaves memory first, so false means only that its file is still there.
  platform::wipe(savedKey_);
  platform::wipe(givenKey_);
  return folder_.empty() || removeRiderFileAt(file(keyFile));
}

void StreamSettings::setFullHd(bool on) {
  // Replaces an option given for this run as well. A running stream keeps the size in its plan.
  fullHd_ = savedFullHd_ = on;
  write();
}

void StreamSettings::setAutoStart(bool on) {
  autoStart_ = savedAutoStart_ = on;
  write();
}

}  // namespace pvw
