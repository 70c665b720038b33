#pragma once
#include <string>

#include "pv/base/json.h"
#include "rider/rider_settings.h"

// The rules by which this PC and the account agree on the rider's numbers, units and plans. Data in, data out.
namespace pvw {

pv::Json profileValue(const RiderSettings& settings,
                      ProfileField field);  // as the account has it; null: unknown

// The rider has chosen another value: settings hold it already. before: what they held.
void noteChoice(RiderSettings& settings, ProfileField field, const pv::Json& before,
                const std::string& rider);

// Somebody signs in: what came from another account says nothing about this rider.
void beginWithRider(RiderSettings& settings, const std::string& rider);

// A new account: all that was chosen on this PC before holds, over what such an account begins with.
void giveChoicesTo(RiderSettings& settings, const std::string& rider);

// The account has told what it holds. That is true now, but for choices that it has not taken yet: while it still has
// the value that such a choice replaced, the choice holds. Else somebody has changed it elsewhere, later. Plans are
// followed or stopped one by one.
void takeProfile(RiderSettings& settings, const std::string& rider, const pv::Json& profile);

// What the account has to be told, an empty object when it knows all; and that it has taken it.
bool hasUnsent(const RiderSettings& settings, const std::string& rider);
// It was chosen before he signed in, and his account may have another one, which goes before it.
bool mayGiveWay(const RiderSettings& settings, ProfileField field, const std::string& rider);
pv::Json unsentProfile(const RiderSettings& settings, const std::string& rider, double nowMs);
void profileWasTaken(RiderSettings& settings, const std::string& rider, const pv::Json& sent);
// Whether this member of the profile was the same when the account last answered. What is still to be sent was not.
bool accountHas(const RiderSettings& settings, const std::string& rider, const std::string& member,
                const pv::Json& value);
// The rider has changed these in the account itself: what was chosen before holds no more.
void forgetChoices(RiderSettings& settings, const std::string& rider, const pv::Json& sent);

}  // namespace pvw
