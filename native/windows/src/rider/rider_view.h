#pragma once
#include <string>

namespace pvw {

class Rider;

// What screens see of the rider in this frame. Only their owner can make one.
struct RiderView {
  explicit RiderView(const Rider& owner);

  const bool hasAccountService;
  const bool signedIn;
  const bool sessionEnded;  // the account asks him to sign in again
  const bool profileKnown;
  const std::string &name, &email;

  // The rider's numbers, else usual ones.
  const bool ftpKnown;
  const double ftpW, kg, bicycleKg, systemKg, heightCm;
};

}  // namespace pvw
