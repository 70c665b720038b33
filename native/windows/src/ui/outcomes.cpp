/*
 * Keeps the latest answers to requests until screens ask for them. Asking marks an answer as
 * heard, and takeUnheard hands out the texts of the rest once.
 */
#include "ui/outcomes.h"

#include <algorithm>
#include <utility>

namespace pvw {

void Outcomes::set(RequestNumber request, Outcome outcome) {
  constexpr std::size_t most = 64;  // a screen below others may ask late
  // The first outcome of a request stays. Those for 0 are all stored, but of() never finds them,
  // so they surface through takeUnheard.
  if (request != 0 && std::ranges::find(known_, request, &Known::request) != known_.end()) return;
  known_.push_back({request, std::move(outcome)});
  if (known_.size() > most) known_.pop_front();
}

const Outcome& Outcomes::of(RequestNumber request) {
  static const Outcome none, waiting{.state = Outcome::Waiting};
  if (request == 0) return none;
  const auto found = std::ranges::find(known_, request, &Known::request);
  if (found == known_.end()) return waiting;
  found->heard = true;
  return found->outcome;
}

std::vector<std::string> Outcomes::takeUnheard() {
  std::vector<std::string> texts;
  for (Known& known : known_)
    if (!std::exchange(known.heard, true)) texts.push_back(known.outcome.text);
  return texts;
}

}  // namespace pvw
