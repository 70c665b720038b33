#pragma once
#include <mutex>
#include <string>
#include <vector>

namespace pvw {

// One line to the standard output, or to the standard error stream, written out at once.
void say(const std::string& line);
void printErrorLine(const std::string& line);

// What went wrong in this run, in order: shown when a world cannot be loaded, reported with the diagnostics,
// and reason for the exit code. From any thread.
class Errors {
 public:
  // Keeps the text and prints it behind "error: ". Always false, so that a caller reports and gives up at
  // once.
  bool fail(const std::string& text);

  std::vector<std::string> all() const;
  std::string last() const;  // "" when there is none
  bool empty() const;
  void clear();

 private:
  mutable std::mutex lock_;
  std::vector<std::string> texts_;
};

}  // namespace pvw
