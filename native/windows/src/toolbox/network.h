#pragma once
#include <string>

// Whether the network is there, as all requests of the program have found it.
namespace pvw {

inline constexpr const char* requestAgent =
    "Pelvantir-Windows/0.1";  // the content's servers know the program by it
std::string serviceAgent();   // and the rider's account, communities and rooms, with its version

// For a minute after a request that nobody answered the network counts as gone, for all servers.
bool networkBackoffActive();

enum class Answered { yes, no };
void noteNetwork(Answered answered);  // from any thread

}  // namespace pvw
