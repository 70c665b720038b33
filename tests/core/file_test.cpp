/*
 * Checks the file helpers against a real file system: paths, reading and writing, atomic
 * replacement, and clearing up. Most tests work in a temporary folder of their own and look at the
 * outcome through the two small helpers below, by content or by the names that are left. Failures
 * are provoked with Linux devices, a limit on file size and folders in place of files. The limit
 * holds for the whole process, so it is lifted before anything else is checked.
 */
#include "pv/base/file.h"

#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>

#include "pv/base/durable_file.h"
#include "support.h"

namespace {

// A failed read gives a text of its own, so it can't pass for an empty file.
std::string contentOf(const std::string& path) {
  pv::Bytes bytes;
  return pv::readFile(path, bytes) ? std::string(bytes.begin(), bytes.end()) : "(unreadable)";
}

std::vector<std::string> namesIn(const std::string& folder) {
  std::vector<std::string> names;
  for (const auto& entry : pv::listFolder(folder)) names.push_back(entry.name);
  return names;
}

TEST(file, pathsArePutTogether) {
  EXPECT_EQ(pv::joinPath("/home", "ride.json"), "/home/ride.json");
  // Exactly one slash ends up between two parts, and backslashes become slashes. An empty first
  // part adds none, so a bare name stays relative.
  EXPECT_EQ(pv::joinPath("/home/", "/worlds\\lake", "world.bin"), "/home/worlds/lake/world.bin");
  EXPECT_EQ(pv::joinPath("/", "tmp"), "/tmp");
  EXPECT_EQ(pv::joinPath("", "name"), "name");
  EXPECT_EQ(pv::withTrailingSlash("/assets"), "/assets/");
  EXPECT_EQ(pv::withTrailingSlash("/assets/"), "/assets/");
  EXPECT_EQ(pv::withTrailingSlash(""), "/");
}

TEST(file, pathsAreTakenApart) {
  const struct {
    // The extension is in small letters and starts at the last dot of the name. A dot in a
    // folder's name or at the start of the file's name makes none.
    std::string name, folder, file, extension;
  } rows[] = {
      {"/a/b.c/Ride.GPX", "/a/b.c", "Ride.GPX", ".gpx"},
      {"a\\b", "a", "b", ""},
      {"/a", "/", "a", ""},
      {"a.tar.gz", "", "a.tar.gz", ".gz"},
      {"/a.b/.hidden", "/a.b", ".hidden", ""},
  };
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(pv::parentFolder(row.name), row.folder);
    EXPECT_EQ(pv::fileName(row.name), row.file);
    EXPECT_EQ(pv::fileExtension(row.name), row.extension);
  });
}

TEST(file, readsWhatWasWritten) {
  const support::TemporaryHome home;
  const std::string path = home.file("fahrt \U0001F6B4.json");
  ASSERT_TRUE(pv::writeFile(path, "old and longer"));
  // Shorter than what was there: without cutting the file first, the end of the old text would
  // remain.
  ASSERT_TRUE(pv::writeFile(path, "new"));
  EXPECT_EQ(contentOf(path), "new");
  EXPECT_EQ(pv::fileSize(path), 3);
  ASSERT_TRUE(pv::writeFile(path, ""));
  EXPECT_EQ(contentOf(path), "");
  // A reader that trusts the stated size would return nothing here; it has to read until the end.
  EXPECT_NE(contentOf("/proc/self/status"), "");  // says that it holds 0 bytes

  pv::Bytes bytes;
  ASSERT_TRUE(pv::writeFile(path, "12345"));
  // The limit itself is still allowed: five bytes pass at 5 and fail at 4. The endless device
  // further down shows that reading stops there, too.
  EXPECT_FALSE(pv::readFileLimited(path, 4, bytes));
  EXPECT_TRUE(pv::readFileLimited(path, 5, bytes));
  EXPECT_FALSE(pv::readFileLimited("/dev/zero", 100000, bytes));
}

TEST(file, aFolderIsNoFile) {
  const support::TemporaryHome home;
  pv::Bytes bytes;
  // Linux lets a folder be opened for reading and fails only at the read, so a successful open
  // proves nothing.
  EXPECT_FALSE(pv::readFile(home.path(), bytes));
  EXPECT_FALSE(pv::writeFile(home.path(), "x"));
  EXPECT_FALSE(pv::writeFileAtomically(home.path(), "x"));
  EXPECT_FALSE(pv::isFile(home.path()));
  EXPECT_TRUE(pv::isFolder(home.path()));
  EXPECT_EQ(pv::fileSize(home.path()), -1);
  EXPECT_FALSE(pv::readFile(home.file("missing"), bytes));
  // A plain write doesn't make missing folders; the atomic one does, as the next but one test
  // relies on.
  EXPECT_FALSE(pv::writeFile(home.file("missing/file"), "x"));
}

TEST(file, aFullDiskIsAFailure) {
  // This device opens normally and refuses the data. With buffering the error may appear only at
  // the flush or close, so their results matter.
  EXPECT_FALSE(pv::writeFile("/dev/full", "x"));
}

TEST(file, isReplacedWholeOrNotAtAll) {
  const support::TemporaryHome home;
  // The name has 255 bytes, the usual limit on Linux, so a temporary name can't be had by adding
  // to it.
  const std::string folder = home.file("a:/b"), path = folder + "/" + std::string(250, 'n') + ".json";
  ASSERT_TRUE(pv::writeFileAtomically(path, "first"));
  ASSERT_TRUE(pv::writeFileAtomically(path, "second"));
  EXPECT_EQ(contentOf(path), "second");

  // No file may grow beyond 1000 bytes: what a full disk looks like to a program.
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit drops. Lowering the hard one couldn't be undone without privileges.
  const rlimit small = {1000, before.rlim_max};
  // By default this signal ends the process; ignored, it lets the write fail with an error
  // instead.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool written = pv::writeFileAtomically(path, std::string(5000, 'x'));
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);

  EXPECT_FALSE(written);
  EXPECT_EQ(contentOf(path), "second");
  // The half-written file must be gone as well.
  EXPECT_EQ(namesIn(folder).size(), 1u);
}

TEST(file, remainsOfInterruptedWritesGoAfterAnHour) {
  const support::TemporaryHome home;
  for (const char* name : {".unfinished-7-1", "ride.json"}) ASSERT_TRUE(pv::writeFile(home.file(name), "x"));
  // Time is counted from the file's own, so the test needn't wait: 3,000,000 ms are 50 minutes and
  // 4,000,000 almost 67. "ride.json" is just as old and stays, because the name decides as well.
  const std::int64_t now = pv::listFolder(home.path())[0].modifiedMs;
  pv::removeUnfinished(home.path(), now + 3'000'000);
  EXPECT_EQ(namesIn(home.path()).size(), 2u) << "another program may still write it";
  pv::removeUnfinished(home.path(), now + 4'000'000);
  EXPECT_EQ(namesIn(home.path()), std::vector<std::string>{"ride.json"});
}

TEST(file, replacingKeepsItPrivate) {
  const support::TemporaryHome home;
  const std::string path = home.file("token");
  ASSERT_TRUE(pv::writeFile(path, "a"));
  chmod(path.c_str(), 0600);
  ASSERT_TRUE(pv::writeFileAtomically(path, "b"));
  struct stat status;
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  // Replacing may put a new file in the old one's place, and that would come with default rights
  // unless they are carried over.
  EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST(file, brokenOnesAreKeptAside) {
  const support::TemporaryHome home;
  const std::string path = home.file("settings.json");
  // The second round shows that a file set aside earlier isn't overwritten: both remain.
  for (const char* text : {"first", "second"}) {
    ASSERT_TRUE(pv::writeFile(path, text));
    const std::string aside = pv::moveAside(path);
    EXPECT_TRUE(aside.ends_with(".bad"));
    EXPECT_EQ(contentOf(aside), text);
    EXPECT_FALSE(pv::isFile(path));
  }
  EXPECT_EQ(namesIn(home.path()).size(), 2u);
  EXPECT_EQ(pv::moveAside(path), "");
}

TEST(file, foldersAreListedAndCleared) {
  const support::TemporaryHome home;
  // The slash at the end makes "er" a folder to create, too, not a file name to leave out.
  pv::makeParentDirs(home.file("deep/er/"));
  ASSERT_TRUE(pv::writeFile(home.file("b"), "12"));
  ASSERT_TRUE(pv::writeFile(home.file("a"), "1"));
  const auto entries = pv::listFolder(home.path());
  ASSERT_EQ(entries.size(), 3u);
  EXPECT_EQ(entries[0].name, "a");
  EXPECT_EQ(entries[1].bytes, 2);
  // This many milliseconds lead to 2017; a time in seconds would fall far short.
  EXPECT_GT(entries[1].modifiedMs, 1'500'000'000'000);
  EXPECT_TRUE(entries[2].folder);

  // Renaming replaces a file that already has the name.
  EXPECT_TRUE(pv::renameFile(home.file("a"), home.file("b")));
  EXPECT_EQ(contentOf(home.file("b")), "1");
  // "deep" still holds "er", so it stays. Nor does removing a file take a folder, even an empty
  // one.
  EXPECT_FALSE(pv::removeEmptyFolder(home.file("deep")));
  EXPECT_FALSE(pv::removeFile(home.file("deep/er")));
  EXPECT_TRUE(pv::removeEmptyFolder(home.file("deep/er")));
  EXPECT_TRUE(pv::removeFile(home.file("b")));
  EXPECT_EQ(namesIn(home.path()), std::vector<std::string>{"deep"});
  EXPECT_TRUE(pv::listFolder(home.file("missing")).empty());
}

}  // namespace
