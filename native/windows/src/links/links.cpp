#include "links/links.h"

#include <utility>

#include "app/app.h"
#include "platform/clock.h"

namespace pvw {

void Links::Outcomes::add(std::function<void(App&)> outcome) {
  const std::lock_guard lock(mutex);
  waiting.push_back(std::move(outcome));
}

void Links::succeed() {
  view.busy = view.error = false;
  view.message.clear();
  view.done = true;
  doneCountdown = 2;
}

void Links::fail(const std::string& message) {
  view.busy = false;
  view.error = true;
  view.message = message;
  ++view.messageGeneration;
}

void startLinks(App& app) {
  Links& links = app.links;
  links.view.codesLookedUp = app.services.accountService;
  links.pending = readPendingLink();
  if (!links.pending) return;
  if (!pv::links::isPendingLinkFresh(links.pending->at, static_cast<double>(platform::nowMs()))) {
    links.pending.reset();
    return savePendingLink({});
  }
  app.log.event("deep-link-resumed", pv::Json::object().set("world", links.pending->world));
  showWelcome(app);
}

void pumpLinks(App& app, double now) {
  Links& links = app.links;
  if (links.doneCountdown > 0 && --links.doneCountdown == 0) links.view.done = false;
  std::vector<std::function<void(App&)>> outcomes;
  {
    const std::lock_guard lock(links.outcomes->mutex);
    outcomes.swap(links.outcomes->waiting);
  }
  for (const auto& outcome : outcomes) outcome(app);

  startAtLinkedClimb(app, now);
  if (!links.pending) return;
  if (links.notNow || !app.services.accountService || app.services.accountView.signedIn)
    return followPendingLink(app, now);
  if (app.ui.topSheet() == Sheet::Welcome)
    fillWelcomeLines(app);  // the world may be known by now
  else if (app.ui.sheets.empty() && app.run.phase == Phase::home && app.ui.page == Page::Home)
    showWelcome(app);
}

}  // namespace pvw
