#pragma once
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "pv/base/json.h"

// All that the commentators can say: data beside the program, a folder of JSON documents.
namespace pv::commentary {

using Value = std::variant<double, std::string, bool>;
using Facts = std::map<std::string, Value>;        // what lines ask for before they are said
using Words = std::map<std::string, std::string>;  // what fills the gaps in their texts

bool isTrue(const Facts& facts, const std::string& name);
double numberOf(const Facts& facts, const std::string& name);  // 0 when it is no number

// Another map's entries win.
template <typename Map>
void merge(Map& into, Map from) {
  from.merge(into);
  into = std::move(from);
}

struct Voice {
  std::string name, role;
};

// Roads whose title or place holds match belong to a region and have tags, which are facts.
struct Place {
  std::string match, region;
  std::vector<std::string> tags;
};

struct Condition {
  std::string fact;
  bool isRange = false;
  double min = 0, max = 0;  // both inside
  Value value;

  bool holds(const Facts& facts) const;
};

struct Turn {
  std::string voice, text;  // "{rider} {attacks|goes}": a word, and a choice
};

// One thing to say, by one voice or by both in turn.
struct Line {
  std::string id;  // by which the rider's ear remembers it
  std::string topic;
  std::vector<Condition> conditions;
  std::vector<Turn> turns;
  std::vector<std::string> gaps;  // the words that its texts need
};

struct Pack {
  std::map<std::string, Voice> voices;
  std::vector<Place> places;
  std::vector<Line> lines;
  std::map<std::string, std::vector<int>, std::less<>> topics;  // the numbers of their lines
};

// Documents in their order; whatever is of the wrong kind counts as missing.
Pack readPack(const std::vector<Json>& documents);
// index.json names the other files. None when it can't be read.
std::optional<Pack> loadPack(const std::string& folder);

}  // namespace pv::commentary
