#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "rooms/room_requests.h"
#include "rooms/room_view.h"
#include "toolbox/jobs.h"

namespace pvw {

class RideChoice;
class Rider;
class Ui;
struct Click;
struct UiAction;

// What the program lends to riding together. All are called on the main thread; whatever is missing is
// skipped.
struct RoomsHost {
  const Rider* rider = nullptr;
  std::function<std::vector<std::string>()> worlds;  // that can be ridden, the rider's own roads too
  std::function<std::string(const std::string& world)> worldName;
  enum class RoadList { AsItWas, Grown };
  std::function<void(const std::string& world, RoadList roads)> openWorld;  // its page
  std::function<void(const std::string& text)> copyText;
  std::function<void(const std::string& name, const pv::Json& fields)> logEvent;
  std::function<std::optional<GroupRideToJoin>(const std::string& ride)> groupRide;  // of the group on show
};

// Riding together, from the choice to the room that the next ride takes: alone, in the open room, with
// friends by a code, or with a group. Main thread; its requests run on a worker of its own.
class RoomsUi {
 public:
  explicit RoomsUi(RideChoice& choice) : choice_(choice) {}

  RoomsHost host;
  RoomDesk roads;  // only its two functions count

  // Before it only what needs no server works.
  void start(const std::string& socialUrl, bool offline);
  std::vector<Click> clicks(Ui& ui);
  void forgetRider();  // somebody else has signed in, or nobody is any more
  void update();       // once a frame: takes what the requests have brought

  const RoomView& view() const { return view_; }

  void loadSample(const std::string& screen);  // for pictures

  void askToStop();
  bool joinUntil(double nowSeconds) { return worker_.joinUntil(nowSeconds); }

 private:
  using Request = std::function<RoomResult(SocialClient& client, const RoomDesk& desk)>;
  struct Step {
    const char* screen;  // for the log, when it fails
    void (RoomsUi::*then)(const RoomResult& result);
  };

  void ask(Ui& ui, const UiAction& action, const char* tap, Request request, Step step);
  void finish(Ui& ui, std::uint32_t number, const Step& step, const RoomResult& result);
  void copyCode(Ui& ui, const UiAction& action);
  void create(Ui& ui, const UiAction& action);
  void joinByCode(Ui& ui, const UiAction& action);
  void joinGroup(Ui& ui, const UiAction& action);
  void created(const RoomResult& result);
  void joinedByCode(const RoomResult& result);
  void joinedGroup(const RoomResult& result);
  void enterWorld(const RoomResult& result);
  RoomDesk desk() const;
  std::string nameOf(const std::string& world) const;
  void log(const std::string& name, const pv::Json& fields) const;

  RideChoice& choice_;
  RoomView view_;
  bool offline_ = false, busy_ = false;
  std::stop_source stop_;
  std::shared_ptr<SocialClient> client_;  // null until start

  JobQueue worker_{JobQueue::AtStop::drop};  // the last: its jobs use the rest
};

}  // namespace pvw
