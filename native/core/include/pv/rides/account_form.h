#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"

// A ride as the account keeps it, and as the lists of this program hold it. Pure conversions.
namespace pv {

// Where a ride comes from.
enum class RideSource { own, trainingLog, import, manual };
RideSource rideSourceKind(const Json& ride);

// An id that a service may have written as a number; none for anything else.
std::optional<std::string> idText(const Json& value);

// What the account is sent; none when the ride can't be kept there. canBeSent: an imported ride whose
// samples can be sent too.
enum class RideStream { none, canBeSent };
std::optional<Json> rideUploadDocument(const Json& row, RideStream stream = RideStream::none);

// The other way; none for a deleted ride and for one whose id could not name a file.
std::optional<Json> rideFromAccount(const Json& item);

// Without blanks and with sorted members: equal content gives equal text.
std::string canonicalJson(const Json& value);
std::string rideDocumentHash(const Json& document);  // of that text; tells changes, proves nothing

}  // namespace pv
