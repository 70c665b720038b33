#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace pv {

// Where one of the program's servers is: "https://host:port/path". Plain data, made by parseBaseUrl.
struct BaseUrl {
  std::string host;  // without brackets around an IPv6 address
  std::uint16_t port = 443;
  bool secure = true;
  std::string path;  // "/api", or ""

  // There is no such server: nothing is sent, not even a question for its name. The build's own addresses are
  // like this until it is given real ones.
  bool none() const;
};

// Without a scheme the server is a secure one. Slashes at the end are dropped.
BaseUrl parseBaseUrl(std::string_view text);

}  // namespace pv
