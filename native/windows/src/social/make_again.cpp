#include "social/make_again.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace pvw {
namespace {

// Where the service lists what such a request makes.
struct Listed {
  std::string_view made;  // the request's last word
  const char *list, *one;
  bool inParent;  // a group answers with its own
};
constexpr Listed lists[] = {{"groups", "mine", "group", false},
                            {"events", "events", "event", false},
                            {"tours", "tours", "tour", false},
                            {"rides", "rides", "ride", true},
                            {"posts", "posts", "post", true}};

// The entry may say more than was sent to make it.
bool holds(const pv::Json& entry, const pv::Json& sent) {
  if (sent.type() == pv::Json::Array) return std::ranges::equal(entry.items(), sent.items(), holds);
  if (sent.type() != pv::Json::Object) return entry.dump() == sent.dump();
  return std::ranges::all_of(sent.members(), [&](const auto& member) {
    return member.first == "group" || holds(entry.get(member.first), member.second);
  });
}

bool isWhatWasSent(const pv::Json& entry, const pv::Json& sent, std::int64_t firstTryMs) {
  constexpr std::int64_t clocksDifferMs = 600'000;
  // An announcement may have had the same words a week ago.
  const std::optional<std::int64_t> written = entry["at"].asInt();
  return (!written || *written > firstTryMs - clocksDifferMs) && entry["mine"].asBool().value_or(true) &&
         pv::jsonStringOr(entry["group"]["id"], "") == pv::jsonStringOr(sent["group"], "") &&
         holds(entry, sent);
}

}  // namespace

SocialResult makeAgain(SocialClient& client, const std::string& path, const pv::Json& body,
                       const std::string& session, std::int64_t firstTryMs) {
  const std::size_t last = path.rfind('/');
  const Listed* listed = std::ranges::find(lists, std::string_view(path).substr(last + 1), &Listed::made);
  if (listed != std::end(lists)) {
    SocialResult known =
        client.requestJson("GET", listed->inParent ? path.substr(0, last) : path, {}, session);
    if (known.reply == Reply::failed) known.reply = Reply::silent;  // what the first try made is still unknown
    if (known.reply == Reply::silent) return known;
    for (const pv::Json& entry : known.body[listed->list].items())
      if (isWhatWasSent(entry, body, firstTryMs)) {
        known.body = pv::Json::object().set(listed->one, entry);
        return known;
      }
  }
  return client.requestJson("POST", path, body, session);
}

}  // namespace pvw
