#pragma once
#include "social/social_hub.h"
#include "ui/ui.h"

// What an area of the communities does for the hub. To add one: write it in a file here
//
//   SocialArea raceArea() { return {.list = SocialList::Races, .fetch = fetchRaces, .clicks = raceClicks()}; }
//
// and add the line AREA(raceArea) to areas.inc. Its data is a member of SocialState; its pages and sheets are a screen
// family (ui/registry.h).
namespace pvw {

// A Click whose owner is an area.
struct SocialClick {
  Action kind;
  std::string_view word;
  void (*act)(SocialHub& hub, const UiAction& action);
};

struct SocialArea {
  SocialList list = SocialList::Groups;
  void (*fetch)(SocialHub& hub) = nullptr;
  void (*forget)(SocialHub& hub) = nullptr;  // somebody else has signed in, or nobody is any more
  void (*step)(SocialHub& hub) = nullptr;    // once a frame
  std::vector<SocialClick> clicks = {};
};

const std::vector<SocialArea>& allSocialAreas();

}  // namespace pvw
