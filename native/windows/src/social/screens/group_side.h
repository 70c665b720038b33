#pragma once
#include "social/screens/social_page.h"

namespace pvw {

// Announcements and members, beside what a group rides.
void drawGroupSide(PageColumn& column, const SocialState& state);

}  // namespace pvw
