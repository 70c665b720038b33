#include "social/withdrawals.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/social/share.h"
#include "rider/rider.h"
#include "roads/your_roads.h"
#include "social/social_hub.h"
#include "toolbox/rider_file.h"

namespace pvw {

void Withdrawals::read(const std::string& folder) {
  if (folder.empty()) return;
  file_ = pv::joinPath(folder, "withdrawn.json");
  const pv::Json kept = readRiderFileAt(file_);
  lastRider_ = pv::jsonStringOr(kept["rider"], "");
  for (const pv::Json& share : kept["shares"].items())
    if (const std::string id = pv::jsonStringOr(share["id"], ""); pv::isShareId(id))
      shares_.push_back({id, pv::jsonStringOr(share["owner"], "")});
  tellRoads();
}

void Withdrawals::tellRoads() const {
  roads_.leaving.clear();
  for (const Share& share : shares_) roads_.leaving.insert(share.id);
}

void Withdrawals::write() const {
  tellRoads();
  if (file_.empty()) return;
  pv::Json shares = pv::Json::array();
  for (const Share& share : shares_)
    shares.push(pv::Json::object().set("id", share.id).set("owner", share.owner));
  keepRiderFileAt(file_, pv::Json::object().set("rider", lastRider_).set("shares", shares).dump());
}

void Withdrawals::add(const std::string& shareId, const std::string& owner) {
  // Of a workout nobody knows whether it was ever shared.
  const bool neverSignedIn = owner.empty() && lastRider_.empty() && pv::shareKind(shareId) != "route";
  if (!pv::isShareId(shareId) || neverSignedIn) return;
  shares_.push_back({shareId, owner.empty() ? lastRider_ : owner});
  due_.want();
  write();
}

void Withdrawals::step(SocialHub& hub) {
  const std::string rider = hub.state.signedIn ? hub.rider.id() : "";
  if (std::exchange(rider_, rider) != rider && !rider.empty()) {
    due_.want();
    if (std::exchange(lastRider_, rider) != rider) write();
  }
  if (shares_.empty() || rider.empty() || !hub.reachable() || !due_.now(platform::nowSeconds())) return;
  if (!due_.wanted() && !hub.mayAskAgain()) return;
  std::vector<std::string> own;  // anybody else would be told that there is no such thing
  for (const Share& share : shares_)
    if (share.owner.empty() || share.owner == rider) own.push_back(share.id);
  const std::string session = hub.session();
  if (own.empty() || session.empty()) return;
  due_.began();
  hub.postBehind([this, &hub, own, session](SocialClient& client) -> SocialContinuation {
    constexpr double longestTurnS = 5;
    Turn turn(longestTurnS, [&hub] { return hub.someoneWaits(); });
    std::vector<Answer> answers;
    do {
      const std::string& id = own[answers.size()];
      const SocialResult result = client.requestJson("DELETE", idPath("/creations/", id), {}, session);
      const bool gone = result.ok() || result.absent();
      answers.push_back({id, gone ? Reply::taken : result.reply});
      turn.heard(answers.back().reply);
    } while (answers.size() < own.size() && turn.goesOn());
    const bool settled = std::ranges::any_of(answers, [](auto& one) { return one.reply <= Reply::refused; });
    return [this, &hub, answers, end = turn.end(settled)](Ui&) { takeAnswers(hub, answers, end); };
  });
}

void Withdrawals::takeAnswers(SocialHub& hub, const std::vector<Answer>& answers, const TurnEnd& end) {
  due_.ended(platform::nowSeconds(), end);
  for (const Answer& answer : answers) {
    hub.log(pv::shareKind(answer.id) == "route" ? "route-withdrawn" : "creation-deleted",
            pv::Json::object().set("id", answer.id).set("ok", answer.reply == Reply::taken));
    const auto share = std::ranges::find(shares_, answer.id, &Share::id);
    if (share == shares_.end() || answer.reply > Reply::failed) continue;
    if (answer.reply == Reply::failed)
      std::rotate(share, share + 1, shares_.end());  // behind the others
    else
      std::erase_if(shares_, [&](const Share& one) { return one.id == answer.id; });
  }
  write();
  hub.refresh({SocialList::Creations});  // a road's world went with it
}

}  // namespace pvw
