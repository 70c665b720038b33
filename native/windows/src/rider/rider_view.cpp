#include "rider/rider_view.h"

#include "rider/rider.h"
#include "ui/ui_frame.h"

namespace pvw {

RiderView::RiderView(const Rider& owner)
    : hasAccountService(owner.hasAccountService()),
      signedIn(owner.signedIn()),
      sessionEnded(owner.sessionEnded()),
      profileKnown(owner.profileKnown()),
      profileLoading(owner.profileLoading()),
      name(owner.name()),
      email(owner.email()),
      profileName(owner.profileName()),
      ftpKnown(owner.ftpKnown()),
      ftpW(owner.ftpW()),
      kg(owner.kg()),
      bicycleKg(owner.bicycleKg()),
      systemKg(owner.systemKg()),
      heightCm(owner.heightCm()),
      settings(owner.settings()) {}

void showRider(const Rider& rider, UiFrame& frame) {
  frame.rider = &rider.view();
  frame.account = {rider.hasAccountService(), rider.signedIn(), rider.name()};
}

}  // namespace pvw
