#pragma once
#include <string>

#include "social/social_hub.h"

namespace pvw {

// Asks for the group's page. The one that is open is loaded anew and stays until its answer is there.
void openGroup(SocialHub& hub, const std::string& idOrSlug);

// The group's answer without the rides that are over: the service tells of them for a day, and the first one counts as
// the next.
pv::Json withoutPastRides(const SocialResult& group);

// The group whose page is open or was last asked for; actions on "the group" mean this one.
const std::string& currentGroupId(const SocialState& state);

// Whether an answer may show another page: the dialog that asked is still open, or the rider has stayed with his
// groups.
bool mayLeavePage(const Ui& ui);

}  // namespace pvw
