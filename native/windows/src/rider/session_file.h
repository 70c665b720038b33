#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "rider/account.h"

namespace pvw {

// What keeps the rider signed in. Signed in means: the session's cookie and a user. Others may be a balancer's.
struct StoredSession {
  std::map<std::string, std::string> cookies = {};  // secret
  std::optional<AccountUser> user = {};

  bool signedIn() const { return user && !sessionText().empty(); }
  void clear();  // and overwrites the cookies

  // Takes a Set-Cookie header's text. False when that changed nothing.
  bool takeCookie(std::string_view header);
  // "a=1; b=2", of those whose name holds the word.
  std::string cookieText(std::string_view word = "") const;
  std::string sessionText() const { return cookieText("session_token"); }
};

// Kept sealed, for one server: a session of another one reads as none.
StoredSession readSessionFile(const std::string& path, const std::string& base);
// An empty session removes the file. False when the session is kept in memory only.
bool writeSessionFile(const std::string& path, const std::string& base, const StoredSession& session);

std::optional<AccountUser> readUser(const pv::Json& user);  // none without an id

}  // namespace pvw
