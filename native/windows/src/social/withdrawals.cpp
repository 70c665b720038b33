#include "social/withdrawals.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/social/share.h"
#include "rider/rider.h"
#include "social/social_hub.h"
#include "toolbox/due.h"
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
}

void Withdrawals::write() const {
  if (file_.empty()) return;
  pv::Json shares = pv::Json::array();
  for (const Share& share : shares_)
    shares.push(pv::Json::object().set("id", share.id).set("owner", share.owner));
  writeRiderFileAt(file_, pv::Json::object().set("rider", lastRider_).set("shares", shares).dump());
}

void Withdrawals::add(const std::string& shareId, const std::string& owner) {
  // Of a workout nobody knows whether it was ever shared.
  const bool neverSignedIn = owner.empty() && lastRider_.empty() && pv::shareKind(shareId) != "route";
  if (!pv::isShareId(shareId) || neverSignedIn) return;
  shares_.push_back({shareId, owner.empty() ? lastRider_ : owner});
  lost_ = 0;
  write();
}

void Withdrawals::step(SocialHub& hub) {
  const auto rider = [&] { return hub.host.rider ? hub.host.rider->id() : ""; };
  if (std::exchange(signedIn_, hub.state.signedIn) != hub.state.signedIn && hub.state.signedIn) {
    lost_ = 0;
    if (const std::string now = rider(); !now.empty() && std::exchange(lastRider_, now) != now) write();
  }
  if (shares_.empty() || asking_ || !signedIn_ || !hub.reachable()) return;
  const double now = platform::nowSeconds();
  if (lost_ > 0 &&
      (!ridesPause.isOver(now - askedAt_, lost_) || !hub.host.mayAskAgain || !hub.host.mayAskAgain()))
    return;
  // Anybody else would be told that there is no such thing.
  const auto own = std::ranges::find_if(
      shares_, [id = rider()](const Share& share) { return share.owner.empty() || share.owner == id; });
  const std::string session = hub.session();
  if (own == shares_.end() || session.empty()) return;
  asking_ = true;
  askedAt_ = now;
  hub.post([this, &hub, id = own->id, session](SocialClient& client) -> SocialContinuation {
    const int status = client.requestJson("DELETE", idPath("/creations/", id), {}, session).status;
    return [this, &hub, id, status](Ui&) { takeAnswer(hub, id, status); };
  });
}

void Withdrawals::takeAnswer(SocialHub& hub, const std::string& shareId, int status) {
  asking_ = false;
  const bool gone = (status >= 200 && status <= 299) || status == 404;
  hub.log(pv::shareKind(shareId) == "route" ? "route-withdrawn" : "creation-deleted",
          pv::Json::object().set("id", shareId).set("ok", gone));
  lost_ = gone ? 0 : lost_ + 1;
  if (!gone) return;
  std::erase_if(shares_, [&](const Share& share) { return share.id == shareId; });
  write();
}

}  // namespace pvw
