#pragma once
#include <mutex>
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "pv/base/image.h"
#include "pv/base/json.h"

namespace pvw {

struct Worlds;
class Ui;

// What a job found out about a world, on its way from the loader thread to the list. Only the fields of its
// kind are filled.
struct WorldEvent {
  enum class Kind { smallPicture, largePicture, route, cached, catalogue, noAnswer };
  Kind kind = Kind::catalogue;
  std::string worldId = {};  // without an answer: what was asked for, see Worlds::asked
  pv::RgbaImage picture = {};
  platform::gpu::Texture texture = {};        // of the picture, whose pixels are gone then
  pv::Json document = {};                     // of a route or a catalogue; may be null
  std::vector<pv::Json> stageDocuments = {};  // of a world with several stages, null where one is missing
  double downloadBytes = 0;                   // of all stages
  bool cached = false;
};

// Posted from any thread, taken by the main thread once a frame in the same order.
class WorldEventQueue {
 public:
  void post(WorldEvent event);
  std::vector<WorldEvent> take();

 private:
  std::mutex lock_;
  std::vector<WorldEvent> events_;
};

// Applies what has come. Without an interface pictures are dropped. True when the catalogue changed the list,
// so that its worlds have to be asked about.
bool drainWorldEvents(Worlds& worlds, Ui* ui);

}  // namespace pvw
