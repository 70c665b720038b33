#include "social/who_edits.h"

#include "pv/world/world_id.h"
#include "social/social_hub.h"

namespace pvw {

void askWhoEdits(SocialHub& hub, const std::string& world) {
  using enum WhoEdits::Answer;
  WhoEdits& known = hub.state.whoEdits;
  if (known.of(world) != notAsked) return;
  const std::string session = hub.session();
  const bool asks = !session.empty() && pv::isWorldId(world);
  known.answers[world] = asks ? asked : no;
  if (!asks) return;
  hub.post([&hub, session, world](SocialClient& client) -> SocialContinuation {
    const SocialResult edits = client.requestJson("GET", idPath("/worlds/", world, "/edits"), {}, session);
    const bool editable = edits.ok() && edits.body["canEdit"].asBool().value_or(false);
    return [&hub, session, world,
            answer = edits.reply >= Reply::failed ? unanswered
                     : editable                   ? yes
                                                  : no](Ui&) {
      if (hub.session() == session) hub.state.whoEdits.answers[world] = answer;
    };
  });
}

}  // namespace pvw
