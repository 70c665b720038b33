#include "rider/plan_starts.h"

#include <algorithm>
#include <charconv>
#include <string_view>
#include <vector>

#include "pv/base/text.h"

namespace pvw {
namespace {

using Starts = std::vector<std::string>;

Starts readStarts(const std::string& planStart) {
  Starts starts = pv::splitText(planStart, ';');
  std::erase(starts, "");
  return starts;
}

std::string joined(const Starts& starts) {
  constexpr std::size_t mostFollowed = 20;
  std::string text;
  for (std::size_t i = starts.size() - std::min(starts.size(), mostFollowed); i < starts.size(); ++i)
    text += (text.empty() ? "" : ";") + starts[i];
  return text;
}

std::string_view planOf(std::string_view entry) {
  return entry.substr(0, entry.find('='));
}

// "" when the plan is not followed.
std::string entryOf(const Starts& starts, std::string_view plan) {
  const auto found = std::ranges::find(starts, plan, planOf);
  return found == starts.end() ? "" : *found;
}

Starts startsWithout(Starts starts, std::string_view plan) {
  std::erase_if(starts, [&](const std::string& entry) { return planOf(entry) == plan; });
  return starts;
}

}  // namespace

std::int32_t planStartDay(const std::string& planStart, const std::string& id) {
  for (const std::string& entry : readStarts(planStart)) {
    if (!entry.starts_with(id + "=")) continue;
    std::int32_t day = 0;
    const char* const end = entry.data() + entry.size();
    const auto [stop, error] = std::from_chars(entry.data() + id.size() + 1, end, day);
    if (error == std::errc() && stop == end) return day;
  }
  return -1;
}

std::string withPlanStarted(const std::string& planStart, const std::string& id, std::int32_t today) {
  Starts starts = startsWithout(readStarts(planStart), id);
  starts.push_back(id + "=" + std::to_string(today));
  return joined(starts);
}

std::string withPlanStopped(const std::string& planStart, const std::string& id) {
  return joined(startsWithout(readStarts(planStart), id));
}

std::string mergedPlanStarts(const std::string& theirs, const std::string& was, const std::string& ours) {
  const Starts there = readStarts(theirs), before = readStarts(was), here = readStarts(ours);
  Starts merged = there;
  for (const Starts* known : {&before, &here}) {
    for (const std::string& entry : *known) {
      const std::string_view plan = planOf(entry);
      const std::string then = entryOf(before, plan), now = entryOf(here, plan);
      if (now == then || entryOf(there, plan) != then) continue;
      merged = startsWithout(merged, plan);
      if (!now.empty()) merged.push_back(now);
    }
  }
  return joined(merged);
}

}  // namespace pvw
