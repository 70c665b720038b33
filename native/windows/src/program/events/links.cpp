/*
 * Resumes a link left waiting when the program last ended, then each frame serves the wish for a
 * starting climb and moves the pending link on: to the welcome sheet while welcomes() holds, else
 * to its world.
 */
#include "program/events/links.h"

#include "platform/clock.h"
#include "program/app.h"

namespace pvw {

void startLinks(App& app) {
  Links& links = app.links;
  links.view.codesLookedUp = app.rider.hasAccountService();
  links.pending = readPendingLink();
  if (!links.pending) return;
  // A stale link is cleared in storage too, or the next start would read it again.
  if (!pv::links::isPendingLinkFresh(links.pending->at, static_cast<double>(platform::nowMs()))) {
    links.pending.reset();
    return savePendingLink({});
  }
  app.log.event("deep-link-resumed", pv::Json::object().set("world", links.pending->world));
}

bool welcomes(const App& app) {
  return !app.links.notNow && app.rider.hasAccountService() && !app.rider.signedIn();
}

void pumpLinks(App& app, double now) {
  Links& links = app.links;
  startAtLinkedClimb(app, now);
  if (!links.pending || !app.run.uiOn) return;
  if (!welcomes(app)) return followPendingLink(app, now);
  if (app.ui.page == Page::Home || app.ui.topSheet() == Sheet::Welcome) showWelcome(app);
}

}  // namespace pvw
