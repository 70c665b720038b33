#include "rooms/rooms_ui.h"

#include "ride/ride_choice.h"
#include "rider/rider.h"
#include "ui/clicks.h"

namespace pvw {

void RoomsUi::start(const std::string& socialUrl, bool offline) {
  if (client_) return;
  offline_ = offline;
  client_ = std::make_shared<SocialClient>(socialUrl, stop_.get_token());
  worker_.onFailure(
      [this](const std::string& text) { log("job-failed", pv::Json::object().set("text", text)); });
}

void RoomsUi::forgetRider() {
  worker_.cancelResults();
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
  if (host.rider) desk.session = host.rider->sessionToken();
  for (std::string& world : host.worlds ? host.worlds() : std::vector<std::string>())
    desk.worlds.insert(std::move(world));
  return desk;
}

std::vector<Click> RoomsUi::clicks(Ui& ui) {
  const auto leave = [this](std::string_view word, RideChoice::Riding riding, const char* label) {
    return Click{Action::Room, word, [this, riding, label](const UiAction& action) {
                   choice_.leave(action.text2, riding);
                   log("tap", pv::Json::object().set("label", label));
                 }};
  };
  const auto click = [this, &ui](std::string_view word, void (RoomsUi::*act)(Ui&, const UiAction&)) {
    return Click{Action::Room, word, [this, &ui, act](const UiAction& action) { (this->*act)(ui, action); }};
  };
  return {
      leave("open", RideChoice::Riding::open, "Riding: Open ride"),
      leave("alone", RideChoice::Riding::alone, "Riding: On my own"),
      click("copy", &RoomsUi::copyCode),
      click("friends", &RoomsUi::create),
      click("join", &RoomsUi::joinByCode),
      click("group-ride", &RoomsUi::joinGroup),
  };
}

void RoomsUi::create(Ui& ui, const UiAction& action) {
  ask(ui, action, "Riding: With friends",
      [world = action.text2, title = nameOf(action.text2)](auto& client, auto& desk) {
        return createPrivateRide(client, desk, world, title);
      },
      {"/world/riding", &RoomsUi::created});
}

void RoomsUi::joinByCode(Ui& ui, const UiAction& action) {
  ask(ui, action, "Join ride",
      [code = action.text2](auto& client, auto& desk) { return resolveRideCode(client, desk, code); },
      {"/groups/join", &RoomsUi::joinedByCode});
}

void RoomsUi::joinGroup(Ui& ui, const UiAction& action) {
  if (const std::optional<GroupRideToJoin> group =
          host.groupRide ? host.groupRide(action.text2) : std::nullopt)
    ask(ui, action, "Group ride",
        [group](auto& client, auto& desk) { return joinGroupRide(client, desk, *group); },
        {"/groups/ride", &RoomsUi::joinedGroup});
}

void RoomsUi::copyCode(Ui& ui, const UiAction& action) {
  const Joined* joined = choice_.on(action.text2);
  if (joined && !joined->room.code.empty() && host.copyText) {
    host.copyText("Ride with me on Pelvantir: " + nameOf(joined->world) +
                  ". In the app: Groups → Join with a code → " + joined->room.code);
    ui.done(action.request, "Copied. Paste it to your friends.");
  }
  log("tap", pv::Json::object().set("label", "Share the code"));
}

void RoomsUi::ask(Ui& ui, const UiAction& action, const char* tap, Request request, Step step) {
  if (offline_) {
    RoomResult none;
    none.error = "Pelvantir is offline (--offline): riding together needs the network.";
    return finish(ui, action.request, step, none);
  }
  if (busy_ || !client_)
    return ui.refuse(action.request, "Another ride is being opened. Try again in a moment.");
  busy_ = true;
  log("tap", pv::Json::object().set("label", tap));
  worker_.post(
      [client = client_, desk = desk(), request = std::move(request)] { return request(*client, desk); },
      [this, &ui, number = action.request, step](const std::optional<RoomResult>& result) {
        busy_ = false;
        finish(ui, number, step, result.value_or(RoomResult()));
      });
}

void RoomsUi::update() {
  if (!view_.sampleData) view_.signedIn = host.rider && host.rider->signedIn();
  worker_.deliver();
}

// --- what a request has brought ---

void RoomsUi::finish(Ui& ui, RequestNumber number, const Step& step, const RoomResult& result) {
  if (result.roadUploaded) log("route-uploaded", pv::Json::object().set("route", result.world));
  if (result.ok) {
    ui.done(number);
    return (this->*step.then)(result);
  }
  const std::string problem = result.error.empty() ? "That did not work. Try again." : result.error;
  log("shown-error",
      pv::Json::object().set("text", problem).set("screen", step.screen).set("status", result.status));
  ui.refuse(number, problem);
}

void RoomsUi::created(const RoomResult& result) {
  choice_.join({.world = result.room.world, .room = result.room});
  log("private-ride-created", pv::Json::object().set("world", result.world));
}

void RoomsUi::enterWorld(const RoomResult& result) {
  if (result.roadKept) log("route-fetched", pv::Json::object().set("route", result.world));
  if (host.openWorld)
    host.openWorld(result.world, result.roadKept ? RoomsHost::RoadList::Grown : RoomsHost::RoadList::AsItWas);
}

void RoomsUi::joinedByCode(const RoomResult& result) {
  choice_.join({.world = result.room.world, .room = result.room});
  log("private-ride-joined", pv::Json::object().set("world", result.world));
  enterWorld(result);
}

void RoomsUi::joinedGroup(const RoomResult& result) {
  choice_.join({.world = result.world, .room = result.room});  // of a closed group: a ride without a room
  log("group-ride",
      pv::Json::object().set("world", result.world).set("room", static_cast<bool>(result.room)));
  enterWorld(result);
}

void RoomsUi::loadSample(const std::string& screen) {
  view_.sampleData = view_.signedIn = true;
  if (screen == "rooms-private")
    choice_.join({.world = "six-gap-choestoe",
                  .room = {"six-gap-choestoe", "p-0000000000000000", "Private ride", "SAMP-LE23"}});
}

}  // namespace pvw
