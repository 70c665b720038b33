#include "platform/folders.h"

#include <sys/stat.h>

#include <cstdlib>
#include <string>

#include "support.h"

namespace {

using Reader = std::string (*)();

// Sets the variables that the folders depend on, and puts them back.
class Environment {
 public:
  Environment() {
    for (const char* name : names) {
      const char* value = std::getenv(name);
      old_.push_back({value != nullptr, value ? value : ""});
      unsetenv(name);
    }
  }
  ~Environment() {
    for (std::size_t i = 0; i < old_.size(); ++i)
      old_[i].first ? setenv(names[i], old_[i].second.c_str(), 1) : unsetenv(names[i]);
  }

 private:
  static constexpr const char* names[] = {"PELVANTIR_HOME",  "HOME",  "XDG_DATA_HOME", "XDG_CONFIG_HOME",
                                          "XDG_RUNTIME_DIR", "TMPDIR"};
  std::vector<std::pair<bool, std::string>> old_;
};

TEST(folders, followTheEnvironment) {
  const struct {
    const char* name;
    std::vector<std::pair<const char*, const char*>> variables;
    Reader folder;
    const char* path;
  } rows[] = {
      {"below home", {{"HOME", "/home/r/"}}, platform::dataRoot, "/home/r/.local/share"},
      {"below home", {{"HOME", "/home/r"}}, platform::dataFolder, "/home/r/.config/Pelvantir"},
      {"own data folder", {{"HOME", "/h"}, {"XDG_DATA_HOME", "/d/"}}, platform::dataRoot, "/d"},
      {"own settings folder",
       {{"HOME", "/h"}, {"XDG_CONFIG_HOME", "/c"}},
       platform::dataFolder,
       "/c/Pelvantir"},
      {"a relative path counts as unset",
       {{"HOME", "/h"}, {"XDG_DATA_HOME", "d"}},
       platform::dataRoot,
       "/h/.local/share"},
      {"a backslash is part of a name", {{"HOME", "/h\\x"}}, platform::dataRoot, "/h\\x/.local/share"},
      {"temporary", {}, platform::tempDir, "/tmp"},
      {"temporary", {{"TMPDIR", "/t/"}}, platform::tempDir, "/t"},
      {"one home wins", {{"PELVANTIR_HOME", "/p/"}, {"XDG_DATA_HOME", "/d"}}, platform::dataRoot, "/p/data"},
      {"one home wins",
       {{"PELVANTIR_HOME", "/p"}, {"XDG_CONFIG_HOME", "/c"}},
       platform::dataFolder,
       "/p/config/Pelvantir"},
      {"one home wins", {{"PELVANTIR_HOME", "/p"}, {"TMPDIR", "/t"}}, platform::tempDir, "/p/tmp"},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    const Environment environment;
    for (const auto& [name, value] : row.variables) setenv(name, value, 1);
    EXPECT_EQ(row.folder(), row.path);
  }
}

TEST(folders, areKnownWithoutAnyVariable) {
  const Environment environment;
  EXPECT_TRUE(platform::dataRoot().starts_with("/"));
}

TEST(folders, runtimeFolderIsMadeForTheUserAlone) {
  const support::TemporaryHome home;
  EXPECT_EQ(platform::runtimeDir(), home.file("run"));
  struct stat status {};
  ASSERT_EQ(stat(home.file("run").c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
}

}  // namespace
