/*
 * Loads commentary from a folder of JSON documents. loadPack reads index.json and then the
 * documents it names, and readPack merges them all, in that order, into one Pack. Lines are stored
 * flat, and topics refer to them by index. Condition::holds, isTrue and numberOf are the other
 * half: they test a line's conditions, or single facts, against the current Facts.
 */
#include "pv/commentary/pack.h"

#include <algorithm>

#include "pv/base/file.h"

namespace pv::commentary {
namespace {

std::string textOf(const Json& object, const char* key) {
  return object[key].asString().value_or("");
}

Json readDocument(const std::string& path) {
  Bytes bytes;
  return readFile(path, bytes) ? Json::parse(bytes.data(), bytes.size()) : Json();
}

// An array of exactly two becomes an inclusive range, so [0, 3000] accepts both 0 and 3000. A
// scalar is kept with its JSON type, which matters when holds compares it.
Condition readCondition(const std::string& fact, const Json& value) {
  Condition condition{.fact = fact, .value = {}};
  if (value.type() == Json::Array && value.size() == 2) {
    condition.isRange = true;
    condition.min = value.at(0).asNumber().value_or(0);
    condition.max = value.at(1).asNumber().value_or(0);
  } else if (value.type() == Json::Bool) {
    condition.value = value.asBool().value_or(false);
  } else if (value.type() == Json::Number) {
    condition.value = value.asNumber().value_or(0);
  } else {
    condition.value = value.asString().value_or("");
  }
  return condition;
}

// Collects the names in braces, each once. For "{a} beats {b|c} and {a}" it adds only "a", since a
// name with a bar is skipped.
void findGaps(const std::string& text, std::vector<std::string>& gaps) {
  for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open)) {
    const std::size_t close = text.find('}', open);
    // A brace that is never closed ends the search, with the gaps found so far kept.
    if (close == text.npos) return;
    const std::string name = text.substr(open + 1, close - open - 1);
    if (name.find('|') == name.npos && std::find(gaps.begin(), gaps.end(), name) == gaps.end())
      gaps.push_back(name);
    open = close;
  }
}

Line readLine(const Json& object) {
  Line line{.id = textOf(object, "id"),
            .topic = textOf(object, "topic"),
            .conditions = {},
            .turns = {},
            .gaps = {}};
  for (const auto& [fact, value] : object["when"].members())
    line.conditions.push_back(readCondition(fact, value));
  // A line without a turns array becomes a single turn built from its own voice and text, so
  // findGaps handles both forms alike.
  if (const Json turns = object["turns"]; turns.type() == Json::Array) {
    for (const Json& turn : turns.items())
      line.turns.push_back({textOf(turn, "voice"), textOf(turn, "text")});
  } else {
    line.turns.push_back({textOf(object, "voice"), textOf(object, "text")});
  }
  for (const Turn& turn : line.turns) findGaps(turn.text, line.gaps);
  return line;
}

}  // namespace

bool isTrue(const Facts& facts, const std::string& name) {
  const auto found = facts.find(name);
  // Variant equality compares the type too, so the number 1 is not true here.
  return found != facts.end() && found->second == Value(true);
}

double numberOf(const Facts& facts, const std::string& name) {
  const auto found = facts.find(name);
  const double* number = found == facts.end() ? nullptr : std::get_if<double>(&found->second);
  // A missing fact and one that isn't a number both read as 0, the same as a real zero.
  return number ? *number : 0;
}

bool Condition::holds(const Facts& facts) const {
  const auto found = facts.find(fact);
  // A missing fact fails every condition, even one that asks for false.
  if (found == facts.end()) return false;
  if (!isRange) return found->second == value;
  const double* number = std::get_if<double>(&found->second);
  return number && min <= *number && *number <= max;
}

Pack readPack(const std::vector<Json>& documents) {
  Pack pack;
  for (const Json& document : documents) {
    for (const auto& [id, voice] : document["voices"].members()) {
      // A later document replaces a voice with the same id; one without a name is called by its
      // id.
      pack.voices[id] = {voice["name"].asString().value_or(id), textOf(voice, "role")};
    }
    for (const Json& item : document["places"].items()) {
      Place place{.match = textOf(item, "match"), .region = textOf(item, "region"), .tags = {}};
      for (const Json& tag : item["tags"].items()) place.tags.push_back(tag.asString().value_or(""));
      pack.places.push_back(std::move(place));
    }
    for (const Json& item : document["lines"].items()) {
      Line line = readLine(item);
      // The index is taken before the push below, so it is the place the line is about to get.
      // Reordering pack.lines would break it.
      pack.topics[line.topic].push_back(static_cast<int>(pack.lines.size()));
      pack.lines.push_back(std::move(line));
    }
  }
  return pack;
}

std::optional<Pack> loadPack(const std::string& folder) {
  std::vector<Json> documents = {readDocument(joinPath(folder, "index.json"))};
  if (documents[0].type() != Json::Object) return {};
  const Json files = documents[0]["files"];
  for (const Json& name : files.items()) {
    Json document = readDocument(joinPath(folder, name.asString().value_or("")));
    // Only the index is required: any other document that isn't an object is skipped.
    if (document.type() == Json::Object) documents.push_back(std::move(document));
  }
  return readPack(documents);
}

}  // namespace pv::commentary
