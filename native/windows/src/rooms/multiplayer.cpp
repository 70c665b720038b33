#include "rooms/multiplayer.h"

#include "pv/base/url.h"
#include "pv/base/version.h"
#include "pv/ride/ride.h"
#include "ride/company.h"
#include "ride/ride_hud.h"
#include "rider/rider.h"

namespace pvw {
namespace {

pv::mp::LocalState stateOf(const pv::Ride& ride, float heading) {
  return {.distance = static_cast<float>(ride.distanceM),
          .speed = ride.speedKmh / 3.6f,
          .power = ride.powerW,
          .cadence = ride.cadenceRpm,
          .heading = heading};
}

}  // namespace

void Multiplayer::beginRide(Company& company, const pv::Ride& ride, const RideContext& context) {
  endRide();
  context_ = context;
  atStart_ = stateOf(ride, 0);
  riding_ = true;
  company.roomRiders = [this, &company](const pv::Ride& now, float heading, double seconds, auto& list) {
    riders(now, heading, seconds, list);
    company.roomLost = session_.status().state != "riding";
  };
  connect();
}

void Multiplayer::enterRoom(const pv::social::RideTarget& joined) {
  joined_ = joined;
  joinedOn_.reset();
  if (joined_) joinedOn_ = true;
  // A tour's stage has no room of its own, and is no ordinary ride either.
  else if (!joined_.title.empty())
    joinedOn_ = choice_.openToOthers();
}

void Multiplayer::connect() {
  joined_.world = context_.world;
  room_ = pv::social::chooseRoomInstance(joined_, context_.world, simulatedRiders, instance);
  state_ = "off";
  const bool synthetic = syntheticRiders > 0;
  if (!synthetic) {
    const bool alone = room_.instance.empty();
    if (!on() || alone || !context_.signedIn || pv::parseBaseUrl(serverUrl).none()) return;
    state_ = "signed-out";
    if (!context_.rider) return;
  }
  MpSession::Config config;
  config.client.room = {serverUrl, context_.world, context_.worldVersion, room_.instance};
  config.client.clientName = std::string("windows-d3d11/") + pv::appVersion;  // as the rooms know it
  config.client.routeM = context_.routeM;
  config.client.lapM = context_.lapM;
  if (context_.rider)
    config.client.sessionToken = [rider = context_.rider] { return rider->account().cookieHeader(); };
  config.syntheticRiders = syntheticRiders;
  config.local = atStart_;
  if (context_.pumped) config.frameClock = [this] { return frameClock_; };
  if (!session_.start(config)) state_ = "unavailable";
}

void Multiplayer::endRide() {
  session_.stop();
  state_ = "off";
  riding_ = false;
}

void Multiplayer::riders(const pv::Ride& ride, float heading, double dt, std::vector<pv::mp::Rider>& list) {
  session_.setLocalState(stateOf(ride, heading));
  frameClock_ += dt;
  session_.pump();
  session_.sampleRiders(static_cast<float>(dt), list);
}

// --- the rider's choice ---

void Multiplayer::toggle() {
  const bool others = !on();
  if (joinedOn_)
    joinedOn_ = others;
  else
    choice_.setOpenToOthers(others);
  if (!others) {
    session_.stop();
    state_ = "off";
  } else if (riding_ && !session_.running()) {
    connect();
  }
}

// --- what is shown ---

HudRoom Multiplayer::view() const {
  constexpr std::size_t mostRows = 4;
  const bool offered = syntheticRiders > 0 || (context_.signedIn && !room_.instance.empty());
  HudRoom hud{.status = state_, .offered = offered, .on = on()};
  if (!session_.running()) return hud;
  const pv::mp::Client::Status status = session_.status();
  hud.status = pv::social::roomStateLabel(status.state, room_.quiet);
  hud.riders = status.nearCount;
  for (const pv::mp::NearRider& rider : status.near)
    if (hud.nearby.size() < mostRows) hud.nearby.push_back({rider.name, rider.synthetic, rider.gap});
  return hud;
}

pv::Json Multiplayer::statusBlock(std::size_t drawn, double fps) const {
  if (!session_.running()) return {};
  const pv::mp::Client::Status status = session_.status();
  pv::Json block = pv::Json::object();
  block.set("state", pv::social::roomStateLabel(status.state, room_.quiet)).set("quiet", room_.quiet);
  block.set("room", status.room).set("riders", status.nearCount).set("drawn", drawn);
  block.set("rttMs", static_cast<int>(status.rttMs)).set("reconnects", status.reconnects);
  block.set("bytesIn", status.bytesIn).set("bytesOut", status.bytesOut);
  block.set("msgsIn", status.messagesIn).set("msgsOut", status.messagesOut);
  return block.set("batches", status.batches).set("fps", static_cast<int>(fps));
}

}  // namespace pvw
