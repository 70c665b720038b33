// Reports, blocked riders and the community's rules.
#include "platform/web_page.h"
#include "pv/base/text.h"
#include "pv/social/rider_text.h"
#include "rider/rider.h"
#include "social/social_area.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void fetchBlocks(SocialHub& hub) {
  SocialState& state = hub.state;
  if (hub.session().empty()) {
    state.blockedRiders.clear();
    hub.beginFetch(state.blocksFetch);  // an answer that is under way belongs to somebody else
    state.blocksFetch.loading = false;
    state.blocksFetch.loaded = true;
    state.blocksFetch.error.clear();
    return;
  }
  hub.fetch(state.blocksFetch, "/blocks", [&state](const SocialResult& result) {
    state.blockedRiders = pv::social::readChoices(result.body["blocked"], "Rider");
  });
}

void forget(SocialHub& hub) {
  hub.state.blockedRiders.clear();
  hub.state.blocksFetch.loaded = false;
}

// Who is blocked disappears everywhere.
void refreshAfterBlocks(SocialHub& hub) {
  hub.refresh({SocialList::Groups, SocialList::Events, SocialList::Races, SocialList::Tours,
               SocialList::Blocks, SocialList::Group});
  hub.log("blocks-changed", pv::Json::object());
}

bool mayAsk(SocialHub& hub) {
  if (hub.reachable()) return true;
  hub.state.message = "Reporting and blocking need the network.";
  hub.answer(hub.request(), Outcome::Refused);
  return false;
}

// text: what is reported, text2: its id, text3: a note.
void report(SocialHub& hub, const UiAction& action) {
  constexpr const char* reasons[] = {"spam",     "harassment",    "hate", "sexual",
                                     "violence", "impersonation", "other"};
  constexpr std::size_t longestNote = 500;
  if (!mayAsk(hub) || action.index < 0 || action.index >= static_cast<int>(std::size(reasons))) return;
  pv::Json body = pv::Json::object();
  body.set("kind", action.text).set("targetId", action.text2).set("reason", reasons[action.index]);
  if (!action.text3.empty()) body.set("note", pv::truncateBytes(action.text3, longestNote));
  hub.send("Report: " + action.text, "POST", "/reports", body, [&hub](Ui&, const SocialResult& result) {
    if (result.ok())
      hub.state.message = pv::social::riderText(result.body["message"], pv::social::longestText,
                                                "Thanks — we’ll review it within 24 hours.");
  });
}

void block(SocialHub& hub, const UiAction& action) {
  if (!mayAsk(hub)) return;
  hub.send("Block: " + action.text2, "POST", "/blocks",
           pv::Json::object().set("kind", action.text2).set("id", action.text3),
           [&hub](Ui&, const SocialResult& result) {
             if (!result.ok()) return;
             const std::string name =
                 pv::social::riderText(result.body["blocked"]["name"], pv::social::longestName, "this rider");
             hub.state.message =
                 "You blocked " + name + ". You will not see each other in groups, events or races.";
             refreshAfterBlocks(hub);
           });
}

void unblock(SocialHub& hub, const UiAction& action) {
  const std::string& rider = action.text2;
  if (!mayAsk(hub) || rider.empty()) return;
  hub.send("Unblock", "DELETE", idPath("/blocks/", rider), {}, [&hub](Ui&, const SocialResult& result) {
    if (result.ok()) refreshAfterBlocks(hub);
  });
}

void openPage(SocialHub& hub, const std::string& address, const char* label) {
  if (!address.empty()) platform::openWebPage(address);
  hub.tapped(label);
}

void agree(SocialHub& hub, const UiAction&) {
  hub.state.guidelinesAcknowledged = true;
  hub.rider.change([](RiderSettings& settings) { settings.communityGuidelines = true; });
  hub.tapped("Community guidelines: I agree");
}

std::vector<SocialClick> clicks() {
  return {
      {Action::Report, "", report},
      {Action::Moderation, "block", block},
      {Action::Moderation, "unblock", unblock},
      {Action::Moderation, "blocks",
       [](SocialHub& hub, const UiAction&) { hub.refresh({SocialList::Blocks}); }},
      {Action::Moderation, "ack", agree},
      {Action::Moderation, "guidelines",
       [](SocialHub& hub, const UiAction&) {
         openPage(hub, hub.state.guidelinesUrl, "Community guidelines");
       }},
      {Action::Moderation, "support",
       [](SocialHub& hub, const UiAction&) { openPage(hub, hub.state.supportUrl, "Support"); }},
  };
}

}  // namespace

SocialArea moderationArea() {
  return {.list = SocialList::Blocks, .fetch = fetchBlocks, .forget = forget, .clicks = clicks()};
}

}  // namespace pvw
