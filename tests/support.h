#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

// What several test files need.
namespace support {

// A fixture by its name in tests/fixtures.
std::string fixture(const std::string& name);
std::string sourceFolder();   // the checkout
std::string programFolder();  // where pelvantir and pvtool lie

// An empty folder of the test's own, removed at the end. While it lives PELVANTIR_HOME points to it.
class TemporaryHome {
 public:
  TemporaryHome();
  ~TemporaryHome();
  TemporaryHome(const TemporaryHome&) = delete;
  const std::string& path() const { return path_; }
  std::string file(const std::string& name) const { return path_ + "/" + name; }

 private:
  std::string path_;
};

// A command of the shell that has run: what it printed, and its exit code.
struct Finished {
  std::string output;
  int code = -1;
};
Finished run(const std::string& command);

// For what is played by chance: the first ones, as many as there is time for every day. PELVANTIR_SEEDS=100-199 tries
// those instead.
std::vector<unsigned> seeds(unsigned everyDay);

// Runs check for each row of a table; a failure names the row by its member "name".
template <typename Rows, typename Check>
void forEachRow(const Rows& rows, Check check) {
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    check(row);
  }
}

}  // namespace support
