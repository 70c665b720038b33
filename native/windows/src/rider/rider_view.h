#pragma once
#include <string>

namespace pvw {

class Rider;
struct RiderSettings;
struct UiFrame;

// What screens see of the rider in this frame. Only their owner can make one.
struct RiderView {
  explicit RiderView(const Rider& owner);

  const bool hasAccountService;
  const bool signedIn;
  const bool sessionEnded;  // the account asks him to sign in again
  const bool profileKnown, profileLoading;
  const std::string &name, &email;
  const std::string profileName;

  // The rider's numbers, else usual ones.
  const bool ftpKnown;
  const double ftpW, kg, bicycleKg, systemKg, heightCm;

  const RiderSettings& settings;  // all that was chosen on this PC
};

// Lets the screens see who rides, until the next call.
void showRider(const Rider& rider, UiFrame& frame);

}  // namespace pvw
