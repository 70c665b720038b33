#pragma once
#include <string>

namespace pvw {

// The rider's account as every screen may show it.
struct AccountView {
  bool available = false;  // there is an account service
  bool signedIn = false;
  bool busy = false;  // a request is running
  std::string name = {};   // may be empty: then the login stands for it
  std::string login = {};  // e-mail address
  std::string error = {};  // of the last request
};

}  // namespace pvw
