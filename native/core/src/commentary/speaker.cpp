/*
 * Picks a line from the pack for a topic and turns it into an utterance. candidates() gathers the
 * lines whose gaps and conditions fit, and say() narrows them by voice, by how often they were
 * heard and, for some topics, by detail, then draws one at random. Each success updates said_,
 * heard_, uses_ and history_, which narrow later choices. The random state is shared, so the order
 * of draws shapes the whole commentary.
 */
#include "pv/commentary/speaker.h"

#include <algorithm>
#include <limits>

#include "pv/base/text.h"

namespace pv::commentary {
namespace {

// Words about the past are told once or twice in a race.
int mostUses(const std::string& word) {
  static const std::map<std::string, int> limits = {
      {"lastMove", 1},     {"lastWinner", 1},  {"lastPlace", 1}, {"lastGap", 1}, {"bestPlace", 1},
      {"stagesRidden", 1}, {"toursRidden", 1}, {"leader", 2},    {"gcGap", 2},   {"gcPlace", 2}};
  const auto found = limits.find(word);
  return found == limits.end() ? std::numeric_limits<int>::max() : found->second;
}

// Answers and endings should say as much as is known.
bool wantsTheMostSpecific(const std::string& topic) {
  // Matches topics such as "a.break" or "f.solo". Questions ("q.") stay out, so a plain question
  // competes equally with a detailed one.
  return topic.size() > 2 && topic[1] == '.' &&
         std::string_view("acfr").find(topic[0]) != std::string_view::npos;
}

// Ties all stay, which leaves the later draw a real choice. An empty list stays empty.
template <typename Measure>
void keepLeast(std::vector<const Line*>& lines, Measure measure) {
  long least = std::numeric_limits<long>::max();
  for (const Line* line : lines) least = std::min<long>(least, measure(*line));
  std::erase_if(lines, [&](const Line* line) { return measure(*line) != least; });
}

void capitalise(std::string& text) {
  const auto begins = [&](std::size_t i) {
    return i == 0 || (i >= 2 && text[i - 1] == ' ' &&
                      std::string_view(".!?").find(text[i - 2]) != std::string_view::npos);
  };
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] >= 'a' && text[i] <= 'z' && begins(i)) text[i] = static_cast<char>(text[i] - 'a' + 'A');
  }
}

}  // namespace

Speaker::Speaker(const Pack& pack, RngState random, HeardLines heard)
    : pack_(pack), random_(random), heard_(std::move(heard)) {}

// A line without turns must be refused here, because say() reads its first and last turn. An empty
// word counts as unknown, so no sentence is left with a hole.
bool Speaker::mayBeSaid(const Line& line, const Words& words, const Facts& facts) const {
  if (line.turns.empty() || said_.contains(line.id)) return false;
  const auto known = [&](const std::string& gap) {
    const auto word = words.find(gap);
    if (word == words.end() || word->second.empty()) return false;
    const auto used = uses_.find(gap);
    return used == uses_.end() || used->second < mostUses(gap);
  };
  return std::all_of(line.gaps.begin(), line.gaps.end(), known) &&
         std::all_of(line.conditions.begin(), line.conditions.end(),
                     [&](const Condition& condition) { return condition.holds(facts); });
}

// Records nothing and draws nothing, so Engine::ask() can use it to test whether an answer exists.
std::vector<const Line*> Speaker::candidates(const std::string& topic, const Words& words,
                                             const Facts& facts) const {
  std::vector<const Line*> lines;
  const auto found = pack_.topics.find(topic);
  if (found == pack_.topics.end()) return lines;
  for (const int index : found->second) {
    const Line& line = pack_.lines[static_cast<std::size_t>(index)];
    if (mayBeSaid(line, words, facts)) lines.push_back(&line);
  }
  return lines;
}

std::optional<Utterance> Speaker::say(double time, const std::string& topic, const Words& words,
                                      const Facts& facts, const Voices& voices) {
  std::vector<const Line*> lines = candidates(topic, words, facts);
  // An empty voice means no restriction. The first turn must not be notFirst, while the closing
  // turn must be last.
  std::erase_if(lines, [&](const Line* line) {
    return (!voices.notFirst.empty() && line->turns.front().voice == voices.notFirst) ||
           (!voices.last.empty() && line->turns.back().voice != voices.last);
  });
  if (lines.empty()) return {};
  keepLeast(lines, [&](const Line& line) {
    const auto count = heard_.find(line.id);
    return count == heard_.end() ? 0 : count->second;
  });
  // More gaps and conditions give a lower measure: three gaps and two conditions make -5, which
  // beats -2. It runs after the heard count, so a fresh vague line wins over a worn detailed one.
  if (wantsTheMostSpecific(topic)) {
    keepLeast(lines,
              [](const Line& line) { return -static_cast<long>(line.gaps.size() + line.conditions.size()); });
  }
  // Needs draw() to stay below 1: with three lines, 0.7 gives 2.1 and so index 2, while 1.0 would
  // point past the end.
  const Line& line = *lines[static_cast<std::size_t>(draw() * static_cast<double>(lines.size()))];

  said_.insert(line.id);
  int& count = heard_[line.id];
  // Stops at the largest int, since a signed overflow would be undefined.
  if (count < std::numeric_limits<int>::max()) ++count;
  for (const std::string& gap : line.gaps) ++uses_[gap];
  Utterance utterance{.time = time, .lineId = line.id, .topic = topic, .turns = {}};
  for (const Turn& turn : line.turns) utterance.turns.push_back({turn.voice, expand(turn.text, words)});
  history_.push_back(utterance);
  lastLineTime = time;
  return utterance;
}

// Replaces {name} by its word and {a|b} by one drawn choice. A chosen text is not expanded again,
// and a brace that never closes is kept as written.
std::string Speaker::expand(const std::string& text, const Words& words) {
  std::string result;
  std::size_t at = 0;
  while (true) {
    const std::size_t open = text.find('{', at);
    const std::size_t close = open == text.npos ? text.npos : text.find('}', open);
    if (close == text.npos) break;
    result.append(text, at, open - at);
    const std::string name = text.substr(open + 1, close - open - 1);
    if (name.find('|') != name.npos) {
      const std::vector<std::string> choices = splitText(name, '|');
      result += choices[static_cast<std::size_t>(draw() * static_cast<double>(choices.size()))];
    } else {
      const auto word = words.find(name);
      result += word == words.end() ? "undefined" : word->second;
    }
    at = close + 1;
  }
  result.append(text, at);
  capitalise(result);
  return result;
}

}  // namespace pv::commentary
