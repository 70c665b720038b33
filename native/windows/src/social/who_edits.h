#pragma once
#include <functional>
#include <map>
#include <string>

namespace pvw {

class SocialHub;

// Whose worlds the rider may edit, as the communities service says. A world can be a part of a road.
struct WhoEdits {
  enum class Answer { notAsked, asked, unanswered, no, yes };
  Answer of(const std::string& world) const {
    const auto known = answers.find(world);
    return known == answers.end() ? Answer::notAsked : known->second;
  }
  void forgetUnanswered() {  // they are asked for again
    std::erase_if(answers, [](const auto& world) { return world.second == Answer::unanswered; });
  }
  std::map<std::string, Answer, std::less<>> answers;  // by world
};

void askWhoEdits(SocialHub& hub, const std::string& world);  // once

}  // namespace pvw
