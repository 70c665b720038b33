#include "links/links.h"

#include <utility>

#include "platform/clock.h"
#include "rider/rider.h"
#include "toolbox/client_log.h"
#include "ui/ui_impl.h"
#include "ui/ui_numbers.h"

namespace pvw {

void Links::start() {
  listLinkedWorlds(worlds_);
  started_ = true;
  view_.codesLookedUp = rider_.hasAccountService();
  pending_ = readPendingLink();
  if (!pending_) return;
  if (!pv::links::isPendingLinkFresh(pending_->at, platform::wallMs())) {
    pending_.reset();
    return savePendingLink({});
  }
  log_.event("deep-link-resumed", pv::Json::object().set("world", pending_->world));
}

void Links::update(double now) {
  startAtClimb(now);
  if (!pending_) return;
  if (ui_.mayInterrupt()) ui_.impl->notices.remove(waits);
  if (!welcomes()) return followPending(now);
  if (ui_.page == Page::Home || ui_.topSheet() == Sheet::Welcome) showWelcome();
}

bool Links::takeArrival() {
  return std::exchange(arrived_, false);
}

std::vector<Click> Links::clicks() {
  const auto submit = [this](const UiAction& action) { submitCode(action); };
  return {{Action::Welcome, "", [this](const UiAction& action) { takeWelcomeChoice(action); }},
          {Action::RideCode, "", submit},
          {Action::PasteRideCode, "", submit}};
}

}  // namespace pvw
