#pragma once
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "rooms/room_requests.h"
#include "rooms/room_view.h"
#include "toolbox/jobs.h"

namespace pvw {

class ClientLog;
class KnownRoads;
class RideChoice;
class Rider;
class Ui;
class YourRoads;
struct Click;
struct UiAction;
struct Worlds;

// Riding together, from the choice to the room that the next ride takes: alone, in the open room, with
// friends by a code, or with a group. Main thread; its requests run on a worker of its own.
class RoomsUi {
 public:
  RoomsUi(RideChoice& choice, const Rider& rider, Worlds& worlds, YourRoads& roads,
          const KnownRoads& knownRoads, Ui& ui, ClientLog& log)
      : choice_(choice),
        rider_(rider),
        worlds_(worlds),
        roads_(roads),
        knownRoads_(knownRoads),
        ui_(ui),
        log_(log) {}

  // Before it only what needs no server works.
  void start(const std::string& socialUrl, bool offline);
  std::vector<Click> clicks();
  void joinGroup(const UiAction& action, const GroupRideToJoin& group);
  void show(const std::string& world);  // the joined ride's page, unless the rider has begun something else
  void forgetRider();                   // somebody else has signed in, or nobody is any more
  void update();                        // once a frame: takes what the requests have brought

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

  void ask(const UiAction& action, const char* tap, Request request, Step step);
  void finish(std::uint32_t number, const Step& step, const RoomResult& result);
  void stopWaiting();
  void copyCode(const UiAction& action);
  void create(const UiAction& action);
  void joinByCode(const UiAction& action);
  void created(const RoomResult& result);
  void joinedByCode(const RoomResult& result);
  void joinedGroup(const RoomResult& result);
  void enterWorld(const RoomResult& result);
  RoomDesk desk() const;

  RideChoice& choice_;
  const Rider& rider_;
  Worlds& worlds_;
  YourRoads& roads_;
  const KnownRoads& knownRoads_;
  Ui& ui_;
  ClientLog& log_;
  RoomView view_;
  bool offline_ = false, busy_ = false;
  std::stop_source stop_;
  std::shared_ptr<SocialClient> client_;  // null until start

  JobQueue worker_{JobQueue::AtStop::drop};  // the last: its jobs use the rest
};

}  // namespace pvw
