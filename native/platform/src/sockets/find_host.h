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

struct FoundHost {
  Addresses
      addresses;  // empty when it wasn't found before the deadline, of the steady clock, or before the stop
  bool unknown = false;  // the network says that there is none of this name
};
FoundHost findHost(const std::string& host, int port, double deadlineSeconds, const std::stop_token& stop);

}  // namespace platform
