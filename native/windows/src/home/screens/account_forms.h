#pragma once
#include <cstdint>
#include <string>

#include "ui/kit/forms.h"

namespace pvw {

// What the rider types into the sheets around the account: impl.state<AccountForms>(). It outlives them, so
// that an address is typed once; a password goes with its sheet.
struct AccountForms {
  std::string email, password;
  std::string newName, newEmail, newPassword;
  std::string resetEmail;
  std::string deletionPassword;
  std::string rideCode;
  FormRequest request;  // of the sheet on top
};

// "2 rides are not synced yet. …": what signing out means for the rides on this PC.
std::string signOutText(std::int32_t unsynced);

void openAccountPage(Ui& ui);

}  // namespace pvw
