/*
 * Finds what a command asks for among its words and takes it out of words_. Options have to be
 * read before next(), which cannot tell an option's value from a free word. What then remains in
 * rest() was not understood.
 */
#include "shared/command.h"

#include <algorithm>

#include "pv/base/number.h"

namespace tools {

std::optional<std::string> Arguments::option(std::string_view name) {
  const auto at = std::find(words_.begin(), words_.end(), name);
  // An option without a value behind it stays in the list, where rest() still shows it.
  if (at == words_.end() || at + 1 == words_.end()) return std::nullopt;
  std::string value = std::move(*(at + 1));
  words_.erase(at, at + 2);
  return value;
}

double Arguments::number(std::string_view name, double fallback) {
  const auto text = option(name);
  // An unreadable number is taken out too, and the fallback is used.
  return text ? pv::parseNumber(*text).value_or(fallback) : fallback;
}

bool Arguments::flag(std::string_view name) {
  const auto at = std::find(words_.begin(), words_.end(), name);
  if (at == words_.end()) return false;
  words_.erase(at);
  return true;
}

std::optional<std::string> Arguments::next() {
  const auto at = std::find_if(words_.begin(), words_.end(),
                               [](const std::string& word) { return !word.starts_with("--"); });
  if (at == words_.end()) return std::nullopt;
  std::string word = std::move(*at);
  words_.erase(at);
  return word;
}

}  // namespace tools
