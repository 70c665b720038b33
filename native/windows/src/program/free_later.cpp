#include "program/free_later.h"

#include <utility>

#include "platform/process.h"
#include "program/app.h"

namespace pvw {

void freeLater(App& app, std::shared_ptr<void> large) {
  app.stageWork.post([large = std::move(large)]() mutable { large.reset(); });
}

void freeWorldLater(App& app, std::shared_ptr<void> world) {
  freeLater(app, std::move(world));
  app.stageWork.post([] { platform::giveBackFreedMemory(); });
}

}  // namespace pvw
