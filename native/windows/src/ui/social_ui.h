#pragma once
#include <string>
#include <vector>

#include "ui/ui_impl.h"

namespace pvw {

// What the social screens and the top bar remember: impl.state<SocialUi>().
struct SocialUi {
  enum class Tab { Ride, Train, Studio, Groups };
  Tab tab = Tab::Ride;
  int mode = 0;          // of the groups page; 3 opens the item below
  std::string openItem;  // a group's id

  AfterSignIn pending = AfterSignIn::Nothing;
  std::string pendingText;
  bool waitedForSignIn = false;  // the sign-in sheet has been seen

  float listScroll = 0;  // of the list on show
  float listTop = 0;     // of its visible area
  float sheetScroll[2] = {0, 0};
  std::string* textTarget = nullptr;  // what an open dialog types into

  // Goes on with what waited for the sign-in, once that has happened. Called every frame by the social screens.
  enum class Community { SignedOut, SignedIn };
  void afterSignIn(Ui& ui, Ui::Impl& impl, Community community);
  void scrollIntoView(const Ui::Impl& impl, const UiRect& rect);
};

// Sheets of the social screens also forget what was typed into and where they were scrolled.
void popSocialSheet(Ui& ui);
void stackSocialSheet(Ui& ui, Sheet number);
bool isSocialSheet(Sheet number);

}  // namespace pvw
