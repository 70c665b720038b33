#pragma once
#include <string>

#include "rider/rider.h"

namespace pvw {

// Deletes the account at the program's servers, with all that the rider has shared. then hears of it before anybody
// hears that nobody is signed in any more.
void deleteAccount(Rider& rider, const std::string& socialBase, const std::string& password,
                   Rider::Answered then);

}  // namespace pvw
