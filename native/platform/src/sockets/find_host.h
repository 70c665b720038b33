#pragma once
#include <netdb.h>

#include <memory>
#include <stop_token>
#include <string>

namespace platform {

struct AddressesFree {
  void operator()(addrinfo* list) const { freeaddrinfo(list); }
};
using Addresses = std::unique_ptr<addrinfo, AddressesFree>;

// Where a server is. Empty when it isn't found before the deadline, of the steady clock, or before the stop.
Addresses findHost(const std::string& host, int port, double deadlineSeconds, const std::stop_token& stop);

}  // namespace platform
