/*
 * Gathers the events, notes and counters of one session and turns them into numbered JSON
 * documents for the sender. The public methods take lock_ and hand on to add, count, summary and
 * build, which expect it to be held already, since a std::mutex must not be locked twice by one
 * thread. An event passes through add into the list and from there into the counters; build later
 * puts list, counters and session names into one document. startSession links this run to the one
 * before through the installation's file.
 */
#include "toolbox/client_log.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/base/version.h"

namespace pvw {
namespace {

constexpr std::size_t mostEvents = 1500;  // of a long session; later ones are not recorded
constexpr std::size_t mostNoteBytes = 2000;

// Rounds to the nearest tenth: 59.94 becomes 599.4, then 599, and comes out as 59.9.
double toOneDecimal(double value) {
  return std::round(value * 10) / 10;
}

// What the installation knows of itself from earlier sessions; damaged is told apart from not there.
pv::Json readInstallation(const std::string& path, bool& damaged) {
  constexpr std::size_t mostBytes = 65536;
  pv::Bytes bytes;
  damaged = false;
  // A file that cannot be read leaves damaged false, so startSession treats it as a first start
  // and moves nothing aside.
  if (!pv::readFileLimited(path, mostBytes, bytes)) return {};
  const pv::Json document = pv::Json::parse(bytes.data(), bytes.size());
  damaged = document.type() != pv::Json::Object;
  return document;
}

// A boolean counts as 1 or 0 and whatever is no number as 0, so a missing pageLoad makes this
// session number 1.
double numberIn(const pv::Json& value) {
  if (value.type() == pv::Json::Bool) return value.asBool().value_or(false);
  return value.asNumber().value_or(0);
}

// A list of its own with the same records, which never change: another thread may read it.
pv::Json copyOf(const pv::Json& records) {
  pv::Json copy = pv::Json::array();
  for (const pv::Json& record : records.items()) copy.push(record);
  return copy;
}

}  // namespace

std::string randomId(std::size_t length) {
  constexpr std::string_view alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
  std::string id(length, ' ');
  platform::randomBytes(id.data(), id.size());
  // The alphabet has 32 characters and 256 is a multiple of 32, so no character is favoured. A
  // byte of 35 gives 35 % 32 = 3, the letter D.
  for (char& c : id) c = alphabet[static_cast<unsigned char>(c) % alphabet.size()];
  return id;
}

ClientLog::ClientLog() : start_(platform::nowSeconds()) {}

void ClientLog::startSession(const std::string& folder, const pv::Json& device) {
  const std::string path = pv::joinPath(folder, "install.json");
  bool damaged = false;
  const pv::Json before = readInstallation(path, damaged);
  const std::lock_guard lock(lock_);
  // Times count from here on; records made earlier keep times that count from the constructor.
  start_ = platform::nowSeconds();
  startedAt_ = platform::utcNowText();
  sessionId_ = randomId(6);
  installId_ = pv::jsonStringOr(before["installId"], "");
  // A missing or too short id is replaced by one of 12 characters: "N" and 11 drawn ones.
  if (installId_.size() < 8) installId_ = "N" + randomId(11);
  // The sum is made in 64 bits, so that even 2147483647 can be followed by 2147483648 without
  // overflow.
  const std::int64_t pageLoad = pv::toInt32(numberIn(before["pageLoad"])) + std::int64_t{1};
  const std::string firstSeenAt = pv::jsonStringOr(before["firstSeenAt"], startedAt_);
  const std::string previous = pv::jsonStringOr(before["sessionId"], "");
  journey_ = pv::Json::object().set("firstSeenAt", firstSeenAt).set("pageLoad", pageLoad);
  journey_.set("prevSessionId", previous.empty() ? pv::Json() : pv::Json(previous));
  device_ = device;
  // Calls add and not event, which would lock again.
  add("boot", pv::Json::object().set("version", pv::appVersion));

  // With the log off, a newly drawn installId lives only as long as this run.
  if (!enabled) return;
  // Comes before the write, which would otherwise take the place of the damaged file.
  if (damaged) pv::moveAside(path);
  pv::Json installation = pv::Json::object().set("installId", installId_).set("pageLoad", pageLoad);
  installation.set("firstSeenAt", firstSeenAt).set("sessionId", sessionId_);
  (void)pv::writeFileAtomically(path, installation.dump());  // the next session then sees the old one
}

void ClientLog::event(const std::string& kind, pv::Json fields) {
  const std::lock_guard lock(lock_);
  add(kind, fields);
}

void ClientLog::error(const std::string& text) {
  event("error", pv::Json::object().set("text", text));
}

void ClientLog::addNote(const std::string& text, bool duringRide) {
  const std::lock_guard lock(lock_);
  // Cut before the comparison below, so that a long text entered again equals what was kept of it.
  const std::string kept = pv::truncateBytes(text, mostNoteBytes);
  const std::size_t known = notes_.size();
  // Only the latest note is compared: A, B, A gives three notes, A, A just one.
  if (known > 0 && notes_.at(known - 1)["note"].asString() == kept) return;  // it could not be sent before
  pv::Json note = pv::Json::object().set("t", std::round(platform::nowSeconds() - start_));
  // path_ still names the last ride after clearRide, so a note from outside a ride gets "/"
  // explicitly.
  note.set("path", duringRide ? path_ : "/").set("note", kept);
  notes_.push(note);
  // The size before the cut, in bytes: a note of 2500 bytes reports 2500, though at most 2000 are
  // kept.
  add("report", pv::Json::object().set("chars", text.size()));
}

void ClientLog::add(const std::string& kind, const pv::Json& fields) {
  // Leaves before count as well, so the counters in the summary stop together with the list.
  if (events_.size() >= mostEvents) return;
  pv::Json record = pv::Json::object();
  record.set("t", static_cast<std::int64_t>((platform::nowSeconds() - start_) * 1000));
  record.set("k", kind);
  record.set("p", path_);
  for (const auto& [key, value] : fields.members()) record.set(key, value);
  events_.push(record);
  count(kind, fields);
}

void ClientLog::count(const std::string& kind, const pv::Json& fields) {
  errors_ += kind == "error";
  rides_ += kind == "ride-start";
  scenesReady_ += kind == "scene-ready";
  if (kind != "fps") return;
  const double fps = numberIn(fields["fps"]);
  fpsTotal_ += fps;
  // The first sample replaces the initial 0, which no later minimum could rise above. Samples of
  // 60, 45 and 58 give a least of 45 and an average of 54.3.
  fpsLeast_ = fpsSamples_ == 0 ? fps : std::min(fpsLeast_, fps);
  ++fpsSamples_;
}

void ClientLog::setRide(const std::string& world, const std::string& tier) {
  const std::lock_guard lock(lock_);
  ride_ = pv::Json::object().set("world", world).set("tier", tier);
  path_ = "/ride/" + world;
}

void ClientLog::clearRide() {
  const std::lock_guard lock(lock_);
  ride_ = {};
}

pv::Json ClientLog::summary() const {
  pv::Json json = pv::Json::object();
  json.set("events", events_.size()).set("errors", errors_).set("shownErrors", 0).set("taps", 0);
  json.set("rides", rides_).set("sceneReady", scenesReady_);
  // Without samples the average is 0, which avoids a division by zero.
  json.set("fpsAvg", fpsSamples_ ? toOneDecimal(fpsTotal_ / fpsSamples_) : 0);
  json.set("fpsMin", toOneDecimal(fpsLeast_));
  return json.set("seconds", std::floor(platform::nowSeconds() - start_));
}

pv::Json ClientLog::build(const std::string& reason) {
  pv::Json json = pv::Json::object();
  json.set("format", "pelvantir-client-log/1").set("sessionId", sessionId_).set("installId", installId_);
  json.set("journey", journey_).set("startedAt", startedAt_).set("sentAt", platform::utcNowText());
  json.set("reason", reason).set("version", pv::appVersion);
  json.set("user", pv::Json::object().set("id", "local").set("local", true)).set("device", device_);
  // Every document built takes a number, also one from document() that is never queued, so the
  // numbers that are sent may have gaps.
  json.set("seq", ++number_)
      .set("dropped", 0)
      .set("notes", copyOf(notes_))
      .set("path", path_)
      .set("ride", ride_);
  return json.set("summary", summary()).set("events", copyOf(events_));
}

pv::Json ClientLog::document(const std::string& reason) {
  const std::lock_guard lock(lock_);
  return build(reason);
}

int ClientLog::send(const std::string& reason) {
  return enabled ? queue(reason, false) : 0;
}

int ClientLog::sendNote() {
  return queue("report", true);
}

// Under one lock, so that a newer document is never queued before an older one.
int ClientLog::queue(const std::string& reason, bool byHand) {
  const std::lock_guard lock(lock_);
  pv::Json content = build(reason);
  // build has just raised number_ and the lock is still held, so this is the same number as "seq"
  // in the content.
  sender.send({number_, std::move(content), byHand});
  return number_;
}

pv::Json ClientLog::events() const {
  const std::lock_guard lock(lock_);
  return copyOf(events_);
}

std::string ClientLog::sessionId() const {
  const std::lock_guard lock(lock_);
  return sessionId_;
}

std::string ClientLog::installId() const {
  const std::lock_guard lock(lock_);
  return installId_;
}

}  // namespace pvw
