#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pv/base/random.h"
#include "pv/commentary/memory.h"
#include "pv/commentary/pack.h"

namespace pv::commentary {

// What was said, word for word.
struct Utterance {
  double time = 0;  // of the race, seconds
  std::string lineId, topic;
  std::vector<Turn> turns;
};

struct Voices {
  std::string notFirst = {};  // who doesn't begin
  std::string last = {};      // who has the last word
};

// Chooses the lines of one race: none twice, those heard least in all races first, and otherwise by its own
// seeded numbers.
class Speaker {
 public:
  // The pack must outlive it.
  Speaker(const Pack& pack, RngState random, HeardLines heard);

  // Lines of the topic that may be said now.
  std::vector<const Line*> candidates(const std::string& topic, const Words& words, const Facts& facts) const;

  std::optional<Utterance> say(double time, const std::string& topic, const Words& words, const Facts& facts,
                               const Voices& voices = {});

  double draw() { return nextUnit(random_); }
  template <typename T>
  void shuffleList(std::vector<T>& list) {
    shuffle(list, random_);
  }

  const HeardLines& heard() const { return heard_; }
  const std::vector<Utterance>& history() const { return history_; }
  double lastLineTime = -1e9;  // a filler that found nothing to say counts too

 private:
  bool mayBeSaid(const Line& line, const Words& words, const Facts& facts) const;
  std::string expand(const std::string& text, const Words& words);

  const Pack& pack_;
  RngState random_;
  HeardLines heard_;
  std::set<std::string> said_;
  std::map<std::string, int, std::less<>> uses_;  // of words that wear out
  std::vector<Utterance> history_;
};

}  // namespace pv::commentary
