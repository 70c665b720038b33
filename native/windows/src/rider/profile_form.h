#pragma once
#include <string>

#include "pv/base/json.h"

namespace pvw {

struct RiderSettings;
struct RiderView;

// The profile as its form shows it: texts that the rider may change.
struct ProfileForm {
  std::string name, weight, ftp;
  bool imperial = false;  // the weight is in pounds
  bool operator==(const ProfileForm&) const = default;
};

ProfileForm profileForm(const RiderView& rider, const RiderSettings& settings, bool imperial);

// The typed weight follows them; what is no weight stays as it was typed.
void switchUnits(ProfileForm& form, bool imperial);

// What is sent to the account, or why the form can't be.
struct ProfileBody {
  pv::Json body = pv::Json::object();
  const char* error = nullptr;
};
ProfileBody readProfileForm(const ProfileForm& form);

}  // namespace pvw
