/*
 * Turns links and pasted text into a RideLinkTarget and builds such links again. parseRideLink
 * accepts the program's own scheme, or http and https on a listed host, and reads path and
 * parameters the same way for both. parsePastedRideInput tries each word as a link, then the whole
 * text as a code, then code-like runs within a sentence. A parameter that breaks its Rule counts
 * as empty instead of spoiling the link. The remaining functions pick a climb by number or name
 * and decide how long a stored referral or link counts.
 */
#include "pv/links/ride_link.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "pv/base/text.h"

namespace pv::links {
namespace {

constexpr std::string_view scheme = "pelvantir";
// Hosts of this program's pages on the web, with blanks between. Compared whole: another host that ends alike is none
// of them.
constexpr std::string_view webHosts = PELVANTIR_WEB_HOSTS;
// I, O, 0 and 1 are not in the set, so a code with one of them is refused.
constexpr std::string_view codeLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
constexpr std::size_t codeLength = 6;
constexpr std::string_view blanks = " \t\n\v\f\r";

bool isDigit(char c) {
  return c >= '0' && c <= '9';
}

bool isLowerOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || isDigit(c);
}

struct Rule {
  std::string_view extra;  // allowed after the first character
  std::size_t least, most;

  bool holds(std::string_view text) const {
    // The length is tested first because text[0] needs a character; this works as long as each
    // rule has a least of 1 or more.
    return text.size() >= least && text.size() <= most && isLowerOrDigit(text[0]) &&
           std::all_of(text.begin(), text.end(),
                       [&](char c) { return isLowerOrDigit(c) || extra.find(c) != extra.npos; });
  }
};
constexpr Rule worldRule = {"-", 2, 80}, partnerRule = {"-", 2, 24}, campaignRule = {"._-", 1, 40},
               climbRule = {"-", 1, 60}, referralRule = {"", 4, 32}, tokenRule = {"", 16, 40};

// Trims and lowers the text before testing it, so the result is either in normal form or empty.
std::string value(std::string_view text, const Rule& rule) {
  const std::string lower = toLower(trimText(text));
  return rule.holds(lower) ? lower : "";
}

// What isn't written as it should be stays as it is.
std::string decode(std::string_view part) {
  // Every percent sign needs two hex digits behind it. One bad sequence, as in "50%", leaves the
  // whole part undecoded.
  for (std::size_t at = part.find('%'); at != part.npos; at = part.find('%', at + 1)) {
    const auto isHex = [&](std::size_t i) {
      return i < part.size() &&
             std::string_view("0123456789abcdefABCDEF").find(part[i]) != std::string_view::npos;
    };
    if (!isHex(at + 1) || !isHex(at + 2)) return std::string(part);
  }
  // Plus signs become blanks before the percent decoding; the other way round, a plus written as
  // %2B would turn into a blank too.
  const std::string decoded = percentDecode(replaceAll(std::string(part), "+", " "));
  return validUtf8(decoded) == decoded ? decoded : std::string(part);
}

std::vector<std::string> pieces(std::string_view text, char separator) {
  std::vector<std::string> parts = splitText(text, separator);
  std::erase(parts, "");
  return parts;
}

// Shortens text to what stands before the first separator. Without a separator text stays whole
// and the answer is empty.
std::string_view cutAt(std::string_view& text, char separator) {  // answers what was behind it
  const std::size_t at = text.find(separator);
  if (at == text.npos) return {};
  const std::string_view rest = text.substr(at + 1);
  text = text.substr(0, at);
  return rest;
}

// The path of a page, none when it is nobody's we know.
std::optional<std::string_view> pathOnOurHost(std::string_view rest) {
  if (!rest.starts_with("//")) return {};
  rest.remove_prefix(2);
  const std::string_view path = cutAt(rest, '/');
  std::string host = toLower(rest);
  const std::size_t colon = host.rfind(':');
  // Drops a port, so "host:8080" compares as "host". A colon without digits behind it stays and
  // makes the comparison fail.
  if (colon != host.npos && colon + 1 < host.size() &&
      std::all_of(host.begin() + static_cast<long>(colon) + 1, host.end(), isDigit)) {
    host.resize(colon);
  }
  const std::vector<std::string> ours = splitText(webHosts, ' ');
  // An empty host is refused by itself, as splitting the list could yield an empty piece that
  // equals it.
  if (host.empty() || std::find(ours.begin(), ours.end(), host) == ours.end()) return {};
  return path;
}

class Parameters {
 public:
  explicit Parameters(std::string_view query) {
    for (const std::string& piece : pieces(query, '&')) {
      std::string_view key = piece;
      const std::string_view given = cutAt(key, '=');
      values_.emplace(toLower(decode(key)), decode(given));  // the first one counts
    }
  }
  // The longer key is looked up just when the short one is absent. A short key with a bad value
  // gives an empty result, even if the longer one would be good.
  std::string get(const char* key, const Rule& rule, const char* longer = "") const {
    auto found = values_.find(key);
    if (found == values_.end()) found = values_.find(longer);
    return found == values_.end() ? "" : value(found->second, rule);
  }

 private:
  std::map<std::string, std::string, std::less<>> values_;
};

}  // namespace

std::optional<RideLinkTarget> parseRideLink(std::string_view given) {
  const std::string text = trimText(given);
  std::string_view rest = text;
  const std::size_t colon = rest.find(':');
  if (colon == rest.npos || rest.find_first_of("\r\n") != rest.npos) return {};
  const std::string own = toLower(rest.substr(0, colon));
  rest.remove_prefix(colon + 1);
  // The fragment goes first, since it may contain a question mark, and the query goes before the
  // path is split, since it may contain slashes.
  cutAt(rest, '#');
  const Parameters parameters(cutAt(rest, '?'));
  if (own == "https" || own == "http") {
    const auto path = pathOnOurHost(rest);
    if (!path) return {};
    rest = *path;
  } else if (own != scheme) {
    return {};
  }

  std::vector<std::string> segments;
  // Splitting comes before decoding, so an encoded slash stays inside its segment and can't shift
  // the others.
  for (const std::string& piece : pieces(rest, '/')) segments.push_back(decode(piece));
  const std::string form = segments.empty() ? "" : toLower(segments[0]);
  RideLinkTarget target;
  // A code stands for the whole target: the parameters of such a link are ignored, and a bad code
  // makes the link invalid.
  if ((form == "code" || form == "continue") && segments.size() == 2) {
    const auto code = normalizeRideCode(segments[1]);
    if (!code) return {};
    target.code = *code;
    return target;
  }
  if ((form == "ride" || form == "world") && segments.size() == 2) {
    target.world = toLower(segments[1]);
  } else if (form == "r" && segments.size() == 3 && own == scheme) {
    target.partner = value(segments[1], partnerRule);
    target.world = toLower(segments[2]);
  }
  // Also catches the paths that matched no form, because their world is still empty and the rule
  // needs two characters.
  if (!worldRule.holds(target.world)) return {};
  // A partner in the path wins over one in the query; if the path's partner broke its rule, the
  // query gets its chance.
  if (target.partner.empty()) target.partner = parameters.get("p", partnerRule, "partner");
  target.campaign = parameters.get("c", campaignRule, "campaign");
  target.climb = parameters.get("climb", climbRule);
  target.referral = parameters.get("r", referralRule);
  target.token = parameters.get("t", tokenRule);
  return target;
}

std::string buildRideLink(const RideLinkTarget& target) {
  std::string link = std::string(scheme) + "://ride/" + percentEncode(target.world);
  char separator = '?';
  const std::pair<const char*, const std::string&> members[] = {
      {"p", target.partner}, {"c", target.campaign}, {"climb", target.climb}, {"t", target.token}};
  for (const auto& [key, text] : members) {
    if (text.empty()) continue;
    link += separator + std::string(key) + "=" + percentEncode(text, "-_.!~*'()");
    separator = '&';
  }
  return link;
}

// Dashes and blanks may stand anywhere, so "abc-d2f" and "ABC D2F" both give "ABCD2F". The length
// is tested after they are gone.
std::optional<std::string> normalizeRideCode(std::string_view text) {
  std::string code = toUpper(text);
  std::erase_if(code, [](char c) { return c == '-' || blanks.find(c) != blanks.npos; });
  const bool known =
      std::all_of(code.begin(), code.end(), [](char c) { return codeLetters.find(c) != codeLetters.npos; });
  if (code.size() != codeLength || !known) return {};
  return code;
}

std::optional<RideLinkTarget> parsePastedRideInput(std::string_view text) {
  const auto withCode = [](const std::optional<std::string>& code) -> std::optional<RideLinkTarget> {
    if (!code) return {};
    RideLinkTarget target;
    target.code = *code;
    return target;
  };
  for (std::size_t at = text.find_first_not_of(blanks); at != text.npos;
       at = text.find_first_not_of(blanks, at)) {
    // find_first_of answers npos for the last word, which min turns into the end of the text.
    const std::size_t end = std::min(text.size(), text.find_first_of(blanks, at));
    std::string_view word = text.substr(at, end - at);
    at = end;
    // Strips quotes, brackets and closing punctuation around a link. A word made of nothing else
    // ends up empty: min limits the npos here, and in the next step npos + 1 wraps to 0.
    word.remove_prefix(std::min(word.size(), word.find_first_not_of("\"'(<[")));
    word = word.substr(0, word.find_last_not_of("\"!'),.;>]") + 1);
    if (auto target = parseRideLink(word)) return target;
  }
  // The whole text is tried before the sentence search, so a code of letters alone is accepted
  // when nothing else was pasted.
  if (const auto code = normalizeRideCode(text)) return withCode(code);
  // In a sentence only what mixes letters and digits is a code, or every word of six letters would be one.
  const auto isPart = [](char c) { return isLowerOrDigit(c) || (c >= 'A' && c <= 'Z') || c == '-'; };
  for (auto begin = text.begin(); begin != text.end();) {
    begin = std::find_if(begin, text.end(), isPart);
    const auto end = std::find_if_not(begin, text.end(), isPart);
    const std::string_view run(begin, end);
    // A run must be six characters without a dash, or seven with the first dash in the middle, as
    // in "abc-d2f".
    const bool shape = run.size() == codeLength ? run.find('-') == run.npos
                                                : run.size() == codeLength + 1 && run.find('-') == 3;
    const bool mixed = std::any_of(begin, end, isDigit) &&
                       std::any_of(begin, end, [](char c) { return c != '-' && !isDigit(c); });
    // Moves on before the tests, so that a refused run can't be looked at again.
    begin = end;
    if (!shape || !mixed) continue;
    if (const auto code = normalizeRideCode(run)) return withCode(code);
  }
  return {};
}

std::string slugify(std::string_view text) {
  std::string slug;
  bool gap = false;
  for (const char c : toLower(text)) {
    if (!isLowerOrDigit(c)) {
      // A gap is only remembered here and written before the next good character. So nothing leads
      // or trails: " Col du Nord!" gives "col-du-nord".
      gap = !slug.empty();
      continue;
    }
    if (std::exchange(gap, false)) slug += '-';
    slug += c;
  }
  return slug;
}

std::optional<double> pickClimb(const std::vector<std::pair<std::string, double>>& climbs,
                                std::string_view text) {
  const std::string wanted = toLower(text);
  if (wanted.empty()) return {};
  auto found = climbs.end();
  // Up to three digits are a position counted from 1, so "2" picks the second climb. The limit
  // keeps std::stoi within range; longer numbers are compared as names.
  if (wanted.size() <= 3 && std::all_of(wanted.begin(), wanted.end(), isDigit)) {
    const auto number = static_cast<std::size_t>(std::stoi(wanted));
    if (number >= 1 && number <= climbs.size())
      found = climbs.begin() + static_cast<std::ptrdiff_t>(number - 1);
  } else {
    found = std::find_if(climbs.begin(), climbs.end(),
                         [&](const auto& climb) { return slugify(climb.first) == wanted; });
  }
  // A climb that wasn't found and one whose value is negative or not finite both give no result.
  const bool good = found != climbs.end() && std::isfinite(found->second) && found->second >= 0;
  return good ? std::optional(found->second) : std::nullopt;
}

// The first partner keeps the credit for 30 days, counted from firstSeen; later links don't extend
// it. A target without a partner returns the stored record as it is, even an expired one.
std::optional<ReferralRecord> mergeReferral(const std::optional<ReferralRecord>& stored,
                                            const RideLinkTarget& target, double nowMs) {
  constexpr double lasts = 30 * 86400e3;
  const bool counts = stored && !stored->partner.empty() && nowMs - stored->firstSeen < lasts;
  if (target.partner.empty() || counts) return stored;
  return ReferralRecord{.partner = target.partner,
                        .campaign = target.campaign,
                        .world = target.world,
                        .token = target.token,
                        .firstSeen = nowMs};
}

bool isPendingLinkFresh(double savedAtMs, double nowMs) {
  constexpr double dayMs = 86400e3;
  // Exactly seven days is too old, while a time up to one day ahead of now still counts as fresh.
  return nowMs - savedAtMs < 7 * dayMs && nowMs >= savedAtMs - dayMs;  // clocks are set back at times
}

}  // namespace pv::links
