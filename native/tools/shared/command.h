#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tools {

// The words after a command's name: options with a value ("--out FILE"), switches ("--compact") and the rest.
class Arguments {
 public:
  explicit Arguments(std::vector<std::string> words) : words_(std::move(words)) {}

  // Each takes what it finds out of the list, so that what remains was not understood.
  std::optional<std::string> option(std::string_view name);
  double number(std::string_view name, double fallback);
  bool flag(std::string_view name);
  std::optional<std::string> next();  // the next word that is no option

  const std::vector<std::string>& rest() const { return words_; }

 private:
  std::vector<std::string> words_;
};

// A command answers its exit code; what it prints to standard error says why.
using Command = int (*)(Arguments&);

}  // namespace tools
