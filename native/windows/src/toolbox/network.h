#pragma once
#include <cstdint>
#include <string>

// Whether the network is there, as all requests of the program have found it.
namespace pvw {

inline constexpr const char* requestAgent =
    "Pelvantir-Windows/0.1";  // the content's servers know the program by it
std::string serviceAgent();   // and the rider's account, communities and rooms, with its version

// For a minute after a request that nobody answered, or until any server answers, the network counts as gone for all.
bool networkBackoffActive();
// How often somebody has answered after somebody hadn't.
std::uint32_t networkReturns();

enum class Answered {
  yes,
  no,
  notByThisOne,  // a service may be down while all others are there
};
void noteNetwork(Answered answered);  // from any thread

}  // namespace pvw
