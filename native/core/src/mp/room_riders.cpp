/*
 * Turns the sparse samples of other riders in a room into smooth motion. takeRoster keeps names
 * and flags by id, takeBatch stores the latest sample of each peer, and sample moves the drawn
 * values towards a prediction once a frame. nearTo reads the distances that sample left behind.
 * Roster and peers are separate, so a peer may ride before its roster entry has come.
 */
#include "pv/mp/room_riders.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "pv/base/random.h"
#include "pv/social/rider_text.h"

namespace pv::mp {
namespace {

constexpr std::size_t mostPeers = 256, mostEntries = 2048;
// Between the two limits a peer is hidden but still kept, so its smoothed state is there if
// samples resume.
constexpr double shownFor = 6, keptFor = 20;  // seconds after the last sample
constexpr double farthestAhead = 1.5;         // seconds that a sample is ridden on

// Of two with one name the second has the next number, in every room.
std::int32_t personOf(const std::string& name, const std::vector<Rider>& others) {
  // The shift leaves 30 bits, so the number is positive and has room to count up. The result
  // depends on the riders already in the list, hence on the order of peers.
  auto person = static_cast<std::int32_t>(fnv1a32(name) >> 2);
  while (std::ranges::find(others, person, &Rider::id) != others.end()) ++person;
  return person;
}

}  // namespace

RoomRiders::RoomRiders() {
  peers_.reserve(mostPeers);
}

const RoomRiders::Entry* RoomRiders::find(std::int32_t id) const {
  const auto found = roster_.find(id);
  return found == roster_.end() ? nullptr : &found->second;
}

void RoomRiders::clear() {
  const std::lock_guard lock(mutex_);
  roster_.clear();
  peers_.clear();
}

void RoomRiders::clearPeers() {
  const std::lock_guard lock(mutex_);
  peers_.clear();
}

// Takes no lock itself: takeRoster holds it while calling. An entry without a numeric id is
// ignored, and a known id is overwritten.
void RoomRiders::enter(const Json& value) {
  const auto id = readRiderId(value["n"]);
  if (id)
    roster_[*id] = {social::riderText(value["name"], social::longestName, "Rider"),
                    value["synthetic"].asBool().value_or(false)};
}

void RoomRiders::takeRoster(const Json& message) {
  const std::lock_guard lock(mutex_);
  const Json full = message["full"], leaving = message["del"];
  // A full list replaces the roster before additions and departures are applied, so an id in both
  // "add" and "del" ends up gone.
  if (full.type() == Json::Array) {
    roster_.clear();
    for (const Json& entry : full.items()) {
      if (roster_.size() < mostEntries) enter(entry);
    }
  }
  for (const Json& entry : message["add"].items()) {
    // Once the roster is full, even a change to a known id is passed over.
    if (roster_.size() < mostEntries) enter(entry);
  }
  std::set<std::int32_t> left;
  // A single element that is no number voids the whole list of departures, which also makes the
  // dereference below valid.
  if (std::ranges::all_of(leaving.items(), [](const Json& id) { return id.asNumber().has_value(); })) {
    for (const Json& id : leaving.items()) left.insert(*readRiderId(id));
  }
  for (const std::int32_t id : left) roster_.erase(id);

  // After a full list peers without an entry go. Otherwise only those named in "del" do, and a
  // peer still waiting for its entry stays.
  const bool whole = std::ranges::any_of(message.members(), [](const auto& m) { return m.first == "full"; });
  std::erase_if(
      peers_, [&](const Peer& peer) { return whole ? !find(peer.heard.id) : left.contains(peer.heard.id); });
  for (Peer& peer : peers_) {
    // The peer may have been created before its entry arrived, or the entry may have changed.
    if (const Entry* entry = find(peer.heard.id)) peer.synthetic = entry->synthetic;
  }
}

void RoomRiders::takeBatch(const std::vector<RiderSample>& samples, std::int32_t userId, double now,
                           double oneWayS) {
  const std::lock_guard lock(mutex_);
  for (const RiderSample& sample : samples) {
    if (sample.id == userId) continue;
    auto peer = std::ranges::find(peers_, sample.id, [](const Peer& p) { return p.heard.id; });
    if (peer == peers_.end()) {
      // At the limit new riders are left out, but known ones still get their samples.
      if (peers_.size() == mostPeers) continue;
      const Entry* entry = find(sample.id);
      peer = peers_.insert(peers_.end(), Peer{});
      // Spreads the starting phases so that riders do not pedal in step: id 10 starts at 3/7.
      peer->phase = static_cast<float>(sample.id % 7) / 7;
      peer->synthetic = entry && entry->synthetic;
    }
    peer->heard = sample;
    // Puts the sample on the local clock: received at 100 with an age of 0.25 and a trip of 0.05,
    // it was taken at 99.7.
    peer->sampledAt = now - sample.ageS - oneWayS;
  }
  std::erase_if(peers_, [&](const Peer& peer) { return !(now - peer.sampledAt <= keptFor); });
}

void RoomRiders::sample(double now, float dt, std::vector<Rider>& riders) {
  riders.clear();
  // Exponential shares make the smoothing independent of the frame rate: two short frames close as
  // much of a fixed gap as one of double length. The distance closes about 63% in 0.6 s.
  const float speedPart = 1 - std::exp(-dt / 0.4f), distancePart = 1 - std::exp(-dt / 0.6f),
              lanePart = 1 - std::exp(-2 * dt);
  const std::lock_guard lock(mutex_);
  for (Peer& peer : peers_) {
    const double age = now - peer.sampledAt;
    const float speed = age > farthestAhead ? 0 : peer.heard.speed;
    // The prediction stops after 1.5 s: a sample at 100 m with 10 m/s and an age of 3 s gives 115
    // m, not 130.
    const float expected =
        peer.heard.distance + peer.heard.speed * static_cast<float>(std::clamp(age, 0.0, farthestAhead));
    // A new peer, or one more than 40 m off, jumps to its place instead of sliding there.
    if (!peer.smoothed || std::abs(expected - peer.distance) > 40) {
      peer.smoothed = true;
      peer.distance = expected;
      peer.speed = speed;
      peer.lane = peer.heard.lane;
    } else {
      peer.speed += (speed - peer.speed) * speedPart;
      // First rides on at the smoothed speed, then closes a part of what is still missing, so a
      // steady rider does not trail behind.
      peer.distance += peer.speed * dt;
      peer.distance += (expected - peer.distance) * distancePart;
      peer.lane += (peer.heard.lane - peer.lane) * lanePart;
    }
    const bool rolling = peer.speed > 0.3f;
    // Cadence is per minute and phase in turns. Wrapping at a whole number of turns keeps the pose
    // and saves float precision.
    if (rolling) peer.phase = std::fmod(peer.phase + dt * peer.heard.cadence / 60, 1024.0f);
    // Comes after the smoothing, so a hidden peer's state goes on being updated.
    if (age >= shownFor) continue;
    const Entry* entry = find(peer.heard.id);
    riders.push_back({.id = entry ? personOf(entry->name, riders) : peer.heard.id,
                      .distance = peer.distance,
                      .speed = peer.speed,
                      .lateral = peer.lane,
                      .phase = peer.phase,
                      .synthetic = peer.synthetic,
                      .silent = age > farthestAhead,
                      .cadence = rolling ? peer.heard.cadence : 0});
  }
}

std::vector<NearRider> RoomRiders::nearTo(float userDistance, float lapM, double now) const {
  std::vector<NearRider> near;
  {
    const std::lock_guard lock(mutex_);
    for (const Peer& peer : peers_) {
      if (now - peer.sampledAt >= shownFor) continue;
      const float gap = peer.distance - userDistance;
      // On a loop the gap wraps to at most half a lap either way: 900 ahead on a lap of 1000
      // becomes 100 behind.
      near.push_back(
          {.id = peer.heard.id, .name = "Rider", .gap = lapM > 0 ? std::remainder(gap, lapM) : gap});
    }
  }
  std::ranges::stable_sort(near, {}, [](const NearRider& rider) { return std::abs(rider.gap); });
  for (NearRider& rider : near) {
    const Entry* entry = find(rider.id);
    if (!entry) continue;
    rider.name = entry->name;
    rider.synthetic = entry->synthetic;
  }
  return near;
}

}  // namespace pv::mp
