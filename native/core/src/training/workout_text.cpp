/*
 * Cleans texts and turns workout numbers into short labels. Trimming takes whole UTF-8 characters
 * off both ends, so a blank of several bytes goes as one. The labels round to whole units before
 * they choose a form, except formatFraction, which keeps up to three decimals. No function here
 * keeps state.
 */
#include "pv/training/workout_text.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {
namespace {

constexpr std::string_view blanks[] = {"\t",     " ",      "\u00A0", "\u1680", "\u2000", "\u2001",
                                       "\u2002", "\u2003", "\u2004", "\u2005", "\u2006", "\u2007",
                                       "\u2008", "\u2009", "\u200A", "\u202F", "\u205F", "\u3000"};
constexpr std::string_view lineBreaks[] = {"\n", "\v", "\f", "\r", "\u0085", "\u2028", "\u2029"};

bool isTrimmed(std::string_view character, Trim trim) {
  const auto holds = [&](const auto& list) {
    return std::find(std::begin(list), std::end(list), character) != std::end(list);
  };
  return holds(blanks) || (trim == Trim::BlanksAndLineBreaks && holds(lineBreaks));
}

long long rounded(double value) {
  return toInt64(std::round(value));
}

}  // namespace

std::string trimText(std::string_view text, Trim trim) {
  while (!text.empty()) {
    const std::size_t end = nextCharEnd(text, 0);
    if (!isTrimmed(text.substr(0, end), trim)) break;
    text.remove_prefix(end);
  }
  // A text of blanks alone is already empty here, so this loop does not run.
  while (!text.empty()) {
    const std::size_t start = prevCharStart(text, text.size());
    if (!isTrimmed(text.substr(start), trim)) break;
    text.remove_suffix(text.size() - start);
  }
  return std::string(text);
}

std::string cleanText(std::string_view text, std::size_t limit) {
  std::string kept(text);
  // Carriage returns go everywhere, not only at the ends: "a\r\nb" becomes "a\nb". Trimming comes
  // before the cut so that leading blanks use up none of the limit.
  std::erase(kept, '\r');
  return truncateCodePoints(trimText(kept, Trim::BlanksAndLineBreaks), limit);
}

std::string formatFraction(double value) {
  std::string text = formatString("%.3f", value);
  // The decimal point stops this from eating zeros of the whole part: "100.000" becomes "100." and
  // then "100".
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return text;
}

std::string targetText(std::optional<double> ftp, double fraction) {
  return ftp ? formatString("%lld W", rounded(fraction * *ftp))
             : formatString("%lld %%", rounded(fraction * 100));
}

std::string shortDurationText(double seconds) {
  // Rounding first keeps 60 out of the seconds: 59.6 gives "1 min", 90 gives "1:30" and 45 gives
  // "45 s".
  const long long s = rounded(seconds);
  if (s % 60 == 0) return formatString("%lld min", s / 60);
  return s >= 60 ? formatString("%lld:%02lld", s / 60, s % 60) : formatString("%lld s", s);
}

std::string zoneName(double fraction) {
  constexpr struct {
    double below;
    const char* name;
  } zones[] = {{0.56, "recovery"},   {0.76, "endurance"}, {0.88, "tempo"},
               {0.95, "sweet spot"}, {1.06, "threshold"}, {1.21, "VO2max"}};
  // The bounds must rise, as the first one above the fraction wins. A bound itself belongs to the
  // next zone: 0.56 is endurance.
  for (const auto& zone : zones)
    if (fraction < zone.below) return zone.name;
  return "anaerobic";
}

}  // namespace pv
