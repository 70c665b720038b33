#include "social/share_changes.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/route/road_share.h"
#include "pv/social/share.h"
#include "rider/rider.h"
#include "roads/your_roads.h"
#include "social/sharing.h"
#include "social/social_hub.h"
#include "toolbox/rider_file.h"
#include "workouts/workouts.h"

namespace pvw {

void ShareChanges::read(const std::string& folder) {
  if (folder.empty()) return;
  file_ = pv::joinPath(folder, "withdrawn.json");
  const pv::Json kept = readRiderFileAt(file_);
  lastRider_ = pv::jsonStringOr(kept["rider"], "");
  for (const pv::Json& share : kept["shares"].items())
    if (const std::string id = pv::jsonStringOr(share["id"], ""); pv::isShareId(id))
      shares_.push_back({id, pv::jsonStringOr(share["owner"], "")});
  for (const pv::Json& share : kept["changed"].items())
    shares_.push_back({pv::jsonStringOr(share["id"], ""), pv::jsonStringOr(share["owner"], ""), ++changes_});
  tellRoads();
}

void ShareChanges::tellRoads() const {
  roads_.leaving.clear();
  for (const Share& share : shares_)
    if (share.change == 0) roads_.leaving.insert(share.id);
}

void ShareChanges::write() const {
  tellRoads();
  if (file_.empty()) return;
  pv::Json shares = pv::Json::array(), changed = pv::Json::array();
  for (const Share& share : shares_)
    (share.change == 0 ? shares : changed)
        .push(pv::Json::object().set("id", share.id).set("owner", share.owner));
  keepRiderFileAt(
      file_,
      pv::Json::object().set("rider", lastRider_).set("shares", shares).set("changed", changed).dump());
}

void ShareChanges::withdrawn(const std::string& shareId, const std::string& owner) {
  // Of a workout nobody knows whether it was ever shared.
  const bool neverSignedIn = owner.empty() && lastRider_.empty() && pv::shareKind(shareId) != "route";
  if (!pv::isShareId(shareId) || neverSignedIn) return;
  shares_.push_back({shareId, owner.empty() ? lastRider_ : owner});
  due_.want();
  write();
}

void ShareChanges::changed(const std::string& id) {
  if (lastRider_.empty()) return;  // nobody has shared anything from here
  std::erase_if(shares_, [&](const Share& one) { return one.id == id && one.change > 0; });
  shares_.push_back({id, lastRider_, ++changes_});
  due_.want();
  write();
}

ShareChanges::Request ShareChanges::requestFor(const SocialHub& hub, const Share& share) {
  if (share.change == 0) return {share, idPath("/creations/", share.id), {}};
  if (const pv::Json document = hub.workouts.documentOf(share.id))
    return {share, idPath("/creations/", share.id), trainingCreation(document)};
  const std::string& routes = hub.roads.folder();
  const pv::ShareRecord road = pv::readShareRecord(routes, share.id, hub.rider.id());
  if (road.shareId.empty() || !road.sharedBy.empty()) return {share, "", {}};
  return {share, idPath("/creations/", road.shareId),
          pv::roadCreation(pv::loadRouteSummary(routes, share.id), hub.rider.imperial())};
}

Reply ShareChanges::send(SocialClient& client, const std::string& session, const Request& request) {
  if (request.path.empty()) return Reply::taken;  // it was never shared, or is gone
  // What was withdrawn elsewhere isn't shared again.
  SocialResult result = client.requestJson(request.creation ? "GET" : "DELETE", request.path, {}, session);
  if (request.creation && result.ok())
    result = client.requestJson("PUT", request.path, request.creation, session);
  return result.absent() ? Reply::taken : result.reply;
}

void ShareChanges::step(SocialHub& hub) {
  const std::string rider = hub.state.signedIn ? hub.rider.id() : "";
  if (std::exchange(rider_, rider) != rider && !rider.empty()) {
    due_.want();
    if (std::exchange(lastRider_, rider) != rider) write();
  }
  if (shares_.empty() || rider.empty() || !hub.reachable() || !due_.now(platform::nowSeconds())) return;
  if (!due_.wanted() && !hub.mayAskAgain()) return;
  const std::string session = hub.session();
  if (session.empty()) return;
  std::vector<Request> own;  // anybody else would be told that there is no such thing
  for (const Share& share : shares_)
    if (share.owner.empty() || share.owner == rider) own.push_back(requestFor(hub, share));
  if (own.empty()) return;
  due_.began();
  hub.postBehind([this, &hub, own, session](SocialClient& client) -> SocialContinuation {
    constexpr double longestTurnS = 5;
    Turn turn(longestTurnS, [&hub] { return hub.someoneWaits(); });
    std::vector<Answer> answers;
    do {
      const Request& request = own[answers.size()];
      answers.push_back({request.share, send(client, session, request)});
      turn.heard(answers.back().reply);
    } while (answers.size() < own.size() && turn.goesOn());
    const bool settled = std::ranges::any_of(answers, [](auto& one) { return one.reply <= Reply::refused; });
    return [this, &hub, answers, end = turn.end(settled)](Ui&) { takeAnswers(hub, answers, end); };
  });
}

void ShareChanges::takeAnswers(SocialHub& hub, const std::vector<Answer>& answers, const TurnEnd& end) {
  due_.ended(platform::nowSeconds(), end);
  for (const Answer& answer : answers) {
    const std::string& id = answer.share.id;
    if (answer.share.change == 0)
      hub.log(pv::shareKind(id) == "route" ? "route-withdrawn" : "creation-deleted",
              pv::Json::object().set("id", id).set("ok", answer.reply == Reply::taken));
    const auto share = std::ranges::find(shares_, answer.share);
    if (share == shares_.end() || answer.reply > Reply::failed) continue;
    if (answer.reply == Reply::failed)
      std::rotate(share, share + 1, shares_.end());  // behind the others
    else
      std::erase(shares_, answer.share);
  }
  write();
  hub.refresh({SocialList::Creations});  // a road's world went with it, or has its new name
}

}  // namespace pvw
