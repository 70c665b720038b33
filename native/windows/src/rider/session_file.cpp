#include "rider/session_file.h"

#include "platform/secret.h"
#include "pv/base/text.h"

namespace pvw {
namespace {

constexpr const char* purpose = "Pelvantir session";

}  // namespace

void StoredSession::clear() {
  for (auto& [name, value] : cookies) platform::wipe(value);
  cookies.clear();
  user.reset();
}

bool StoredSession::takeCookie(std::string_view header) {
  const std::size_t end = std::min(header.find(';'), header.size());
  const std::string_view pair = header.substr(0, end);
  const std::size_t equals = pair.find('=');
  if (equals == std::string_view::npos) return false;
  const std::string name = pv::trimText(pair.substr(0, equals));
  if (name.empty()) return false;
  std::string value = pv::trimText(pair.substr(equals + 1));

  const auto known = cookies.find(name);
  const bool removed =
      value.empty() || pv::toLower(header.substr(end)).find("max-age=0") != std::string::npos;
  if (removed ? known == cookies.end() : known != cookies.end() && known->second == value) {
    platform::wipe(value);
    return false;
  }
  if (known != cookies.end()) platform::wipe(known->second);
  if (!removed) {
    cookies[name] = std::move(value);
  } else {
    platform::wipe(value);
    cookies.erase(known);
  }
  return true;
}

std::string StoredSession::cookieText(std::string_view word) const {
  std::string text;
  for (const auto& [name, value] : cookies) {
    if (name.find(word) == std::string::npos) continue;
    text += (text.empty() ? "" : "; ") + name + "=" + value;
  }
  return text;
}

std::optional<AccountUser> readUser(const pv::Json& user) {
  const std::optional<std::string> id = user["id"].asString();
  if (!id) return std::nullopt;
  return AccountUser{*id, pv::jsonStringOr(user["email"], ""), pv::jsonStringOr(user["name"], "")};
}

StoredSession readSessionFile(const std::string& path, const std::string& base) {
  constexpr std::size_t longest = 1 << 20;
  StoredSession session;
  pv::Bytes sealed;
  if (!pv::readFileLimited(path, longest, sealed)) return session;
  std::optional<std::string> text =
      platform::openSecret({reinterpret_cast<const char*>(sealed.data()), sealed.size()}, purpose);
  if (!text) return session;
  const pv::Json document = pv::Json::parse(*text);
  platform::wipe(*text);
  if (pv::jsonStringOr(document["base"], "") != base) return session;
  for (const auto& [name, value] : document["cookies"].members())
    if (std::optional<std::string> cookie = value.asString()) session.cookies[name] = std::move(*cookie);
  session.user = readUser(document["user"]);
  return session;
}

bool writeSessionFile(const std::string& path, const std::string& base, const StoredSession& session) {
  if (session.cookies.empty() && !session.user) return !pv::isFile(path) || pv::removeFile(path);
  pv::Json cookies = pv::Json::object();
  for (const auto& [name, value] : session.cookies) cookies.set(name, value);
  pv::Json document = pv::Json::object().set("v", 1).set("base", base).set("cookies", cookies);
  if (const auto& user = session.user)
    document.set("user",
                 pv::Json::object().set("id", user->id).set("email", user->email).set("name", user->name));
  std::string text = document.dump();
  const std::optional<std::string> sealed = platform::sealSecret(text, purpose);
  platform::wipe(text);
  return sealed && pv::writeFileAtomically(path, *sealed);
}

}  // namespace pvw
