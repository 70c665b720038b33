#include "mp/rooms_ui.h"

#include <algorithm>

#include "pv/route/gpx_import.h"
#include "ui/ui.h"

namespace pvw {

void RoomsUi::start(const std::string& socialUrl, bool offline) {
  if (client_) return;
  offline_ = offline;
  client_ = std::make_shared<SocialClient>(socialUrl, stop_.get_token());
}

void RoomsUi::askToStop() {
  stop_.request_stop();
  worker_.askToStop();
}

void RoomsUi::log(const std::string& name, const pv::Json& fields) const {
  if (host.logEvent) host.logEvent(name, fields);
}

std::string RoomsUi::nameOf(const std::string& world) const {
  return host.worldName ? host.worldName(world) : world;
}

RoomDesk RoomsUi::desk() const {
  RoomDesk desk = roads;
  if (host.sessionToken) desk.session = host.sessionToken();
  for (std::string& world : host.worlds ? host.worlds() : std::vector<std::string>())
    desk.worlds.insert(std::move(world));
  return desk;
}

void RoomsUi::handle(const UiAction& action) {
  const std::string& what = action.text2;
  if (action.text == "open") return ride("Riding: Open ride", true);
  // A road of the rider's own is ridden alone anyway: that says nothing about the worlds.
  if (action.text == "alone")
    return ride("Riding: On my own", pv::isGpxWorldId(what) && host.openRide && host.openRide());
  if (action.text == "copy") return copyCode();
  if (action.text == "friends") {
    return ask(
        "Riding: With friends",
        [what, title = nameOf(what)](auto& client, auto& desk) { return createPrivateRide(client, desk, what, title); },
        &RoomsUi::created);
  }
  if (action.text == "join") {
    return ask(
        "Join ride", [what](auto& client, auto& desk) { return resolveRideCode(client, desk, what); },
        &RoomsUi::joinedByCode);
  }
  if (action.text != "group-ride") return;
  const std::optional<GroupRideToJoin> group = host.groupRide ? host.groupRide(what) : std::nullopt;
  if (!group) return;
  ask(
      "Group ride", [group](auto& client, auto& desk) { return joinGroupRide(client, desk, *group); },
      &RoomsUi::joinedGroup);
}

void RoomsUi::ride(const char* label, bool openRide) {
  if (host.setOpenRide) host.setOpenRide(openRide);
  view_.joined = {};
  view_.message.clear();
  log("tap", pv::Json::object().set("label", label));
}

void RoomsUi::copyCode() {
  const pv::social::RideTarget& room = view_.joined;
  if (!room.code.empty() && host.copyText) {
    host.copyText("Ride with me on Pelvantir: " + nameOf(room.world) +
                  ". In the app: Groups → Join with a code → " + room.code);
    view_.message = "Copied. Paste it to your friends.";
  }
  log("tap", pv::Json::object().set("label", "Share the code"));
}

void RoomsUi::ask(const char* tap, Request request, Step then) {
  if (offline_) {
    view_.message = "Pelvantir is offline (--offline): riding together needs the network.";
    return log("shown-error", pv::Json::object().set("text", view_.message).set("screen", "/rooms"));
  }
  if (view_.busy || !client_) return;
  view_.busy = true;
  view_.message.clear();
  log("tap", pv::Json::object().set("label", tap));
  worker_.post([this, client = client_, desk = desk(), request = std::move(request), then] {
    RoomResult result = request(*client, desk);
    const std::lock_guard lock(mutex_);
    finished_.emplace_back(then, std::move(result));
  });
}

void RoomsUi::update() {
  if (!view_.sampleData) {
    view_.signedIn = host.isSignedIn && host.isSignedIn();
    if (host.openRide) view_.openRide = host.openRide();
  }
  std::vector<std::pair<Step, RoomResult>> finished;
  {
    const std::lock_guard lock(mutex_);
    finished.swap(finished_);
  }
  for (const auto& [step, result] : finished) {
    view_.busy = false;
    (this->*step)(result);
  }
}

// --- what a request has brought ---

bool RoomsUi::failed(const RoomResult& result, const char* screen) {
  if (result.ok) return false;
  view_.message = result.error.empty() ? "That did not work. Try again." : result.error;
  log("shown-error",
      pv::Json::object().set("text", view_.message).set("screen", screen).set("status", result.status));
  return true;
}

void RoomsUi::created(const RoomResult& result) {
  if (failed(result, "/world/riding")) return;
  join(result.room);
  log("private-ride-created", pv::Json::object().set("world", result.world));
}

void RoomsUi::enterWorld(const RoomResult& result) {
  if (result.roadKept) log("route-fetched", pv::Json::object().set("route", result.world));
  if (host.openWorld)
    host.openWorld(result.world, result.roadKept ? RoomsHost::RoadList::Grown : RoomsHost::RoadList::AsItWas);
}

void RoomsUi::joinedByCode(const RoomResult& result) {
  if (failed(result, "/groups/join")) return;
  join(result.room);
  view_.joins++;
  log("private-ride-joined", pv::Json::object().set("world", result.world));
  enterWorld(result);
}

void RoomsUi::joinedGroup(const RoomResult& result) {
  if (failed(result, "/groups/ride")) return;
  join(result.room);
  log("group-ride", pv::Json::object().set("world", result.world).set("room", static_cast<bool>(result.room)));
  enterWorld(result);
}

void RoomsUi::join(const pv::social::RideTarget& ride) {
  view_.joined = ride;
  if (ride && host.setOpenRide) host.setOpenRide(true);  // else the ride would have no room at all
}

std::optional<pv::social::RideTarget> RoomsUi::takeRoomFor(const std::string& world) {
  const pv::social::RideTarget joined = std::exchange(view_.joined, {});
  if (!joined || joined.world != world) return {};
  return joined;
}

void RoomsUi::loadSample(const std::string& screen) {
  view_.sampleData = view_.signedIn = view_.openRide = true;
  if (screen == "rooms-private")
    view_.joined = {"six-gap-choestoe", "p-0000000000000000", "Private ride", "SAMP-LE23"};
}

}  // namespace pvw
