#include "toolbox/crash_records.h"

#include "pv/base/file.h"
#include "support.h"
#include "toolbox/client_log.h"

namespace {

std::vector<std::string> names(const std::string& folder) {
  std::vector<std::string> found;
  for (const pv::FolderEntry& entry : pv::listFolder(folder)) found.push_back(entry.name);
  return found;
}

// The whole way, with the real program: a crash leaves a record, the next start finds it.
TEST(crash_records, aCrashIsFoundByTheNextStart) {
  const support::TemporaryHome home;
  const std::string program = support::programFolder() + "/pelvantir";
  const support::Finished crash = support::run(program + " --crash-test 2>&1");
  EXPECT_NE(crash.code, 0);
  EXPECT_NE(crash.output.find("the record is in " + pvw::crashesDirectory()), std::string::npos);
  EXPECT_NE(crash.output.find("Pelvantir stopped unexpectedly: a crash report was written and is sent at the "
                              "next start.\n"),
            std::string::npos);

  const auto reports = pvw::readCrashReports(pvw::crashesDirectory());
  ASSERT_EQ(reports.size(), 1u);
  const pv::Json& record = reports[0].document;
  EXPECT_EQ(record["name"].asString(), "access violation");
  EXPECT_EQ(record["detail"].asString(), "write 0x0");
  EXPECT_EQ(record["module"].asString(), "pelvantir");
  EXPECT_EQ(record["minidump"].asBool(), true);

  const std::string result = home.file("c.json");
  EXPECT_EQ(support::run(program + " --crash-check " + result).output, "check passed: " + result + "\n");
  const std::vector<std::string> left = names(pvw::crashesDirectory());
  ASSERT_EQ(left.size(), 1u);
  EXPECT_TRUE(left[0].ends_with(".sent"));
  EXPECT_EQ(support::run(program + " --crash-check " + result).code, 1) << "nothing is left to be found";
}

TEST(crash_records, theTenNewestAreKeptAndOtherFilesLeftAlone) {
  const support::TemporaryHome home;
  const std::string folder = home.file("crashes");
  const auto write = [&](const std::string& name, const char* text) {
    ASSERT_TRUE(pv::writeFileAtomically(pv::joinPath(folder, name), text));
  };
  for (int i = 10; i < 22; ++i) {
    write("crash-" + std::to_string(i) + ".json", R"({"code":"0xC0000005"})");
    write("crash-" + std::to_string(i) + ".dmp", "");
  }
  write("crash-01.sent", "{}");
  write("other.json", "{}");
  write("crash-21.json", R"({"code":)");  // a full disk

  const auto reports = pvw::readCrashReports(folder);
  ASSERT_EQ(reports.size(), 10u);
  EXPECT_EQ(reports[0].path, pv::joinPath(folder, "crash-12.json"));
  EXPECT_EQ(pvw::crashEvent(reports[0]).dump(), R"({"code":"0xC0000005","source":"windows-seh"})");
  EXPECT_EQ(pvw::crashEvent(reports[9]).dump(), R"({"unreadable":true,"source":"windows-seh"})");
  EXPECT_EQ(names(folder).size(), 22u);
  pvw::markCrashReportsSent(reports);
  EXPECT_EQ(names(folder).size(), 12u);
}

}  // namespace
