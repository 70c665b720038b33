#pragma once
#include <cstdint>
#include <string>

#include "ui/ui_impl.h"

namespace pvw {

// Lets a form show only the answers to what was sent from it: those that came since it opened.
struct AnswerWatch {
  std::int64_t seen = 0;
  bool isNews(const Ui::Impl& impl, std::int64_t serial) {
    if (impl.interactive && impl.lastIdCount == 0) seen = serial;
    return serial != seen;
  }
};

// What the rider types into the sheets around the account: impl.state<AccountForms>(). It outlives them, so
// that an address is typed once; a password goes with its sheet.
struct AccountForms {
  std::string email, password;
  std::string newName, newEmail, newPassword;
  std::string resetEmail;
  std::string deletionPassword;
  std::string rideCode;
  std::int32_t rideCodeSeen = 0;
  std::uint32_t createdSeen = 0;
  AnswerWatch watch;  // of the sheet on top
};

// "2 rides are not synced yet. …": what signing out means for the rides on this PC.
std::string signOutText(std::int32_t unsynced);

void openAccountPage(Ui& ui);

}  // namespace pvw
