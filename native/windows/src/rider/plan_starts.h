#pragma once
#include <cstdint>
#include <string>

// The plans that the rider follows, as settings and account keep them: "ID=DAY;ID=DAY", the one that was started last at
// the end. Damaged entries stay: another version may read them.
namespace pvw {

std::int32_t planStartDay(const std::string& planStart, const std::string& id);  // -1: not followed
std::string withPlanStarted(const std::string& planStart, const std::string& id, std::int32_t today);
std::string withPlanStopped(const std::string& planStart, const std::string& id);

// Another device's plans with what was started and stopped here since both had the same ones: was, "" when they never
// had. Of a plan that both have changed theirs holds.
std::string mergedPlanStarts(const std::string& theirs, const std::string& was, const std::string& ours);

}  // namespace pvw
