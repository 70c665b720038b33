#include "platform/desktop.h"

#include "pv/base/file.h"
#include "support.h"

namespace {

TEST(desktop, commandIsQuotedForTheDesktop) {
  const struct {
    const char* name;
    const char* command;
  } rows[] = {{"/opt/pelvantir", "/opt/pelvantir %u"},
              {"/opt/50%/pelvantir", "/opt/50%%/pelvantir %u"},
              {"/home/a b/pelvantir", R"("/home/a b/pelvantir" %u)"},
              {"/x$y/100%/p", R"("/x\\$y/100%%/p" %u)"}};
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(
        platform::commandOf({.id = "x", .name = "", .comment = "", .program = row.name, .mimeTypes = {}}),
        row.command);
  });
}

TEST(desktop, aProgramIsRegisteredAndForgottenAgain) {
  const support::TemporaryHome home;
  const platform::DesktopEntry entry = {.id = "rider",
                                        .name = "Rider",
                                        .comment = "Rides",
                                        .program = "/opt/rider",
                                        .mimeTypes = {"x-scheme-handler/rider", "text/x-ride"},
                                        .newKinds = {{"text/x-ride", "Ride & more", {"*.ride"}}}};
  EXPECT_EQ(platform::registerProgram(entry, home.path()), "");
  EXPECT_EQ(platform::registeredCommand("rider", home.path()), platform::commandOf(entry));
  EXPECT_TRUE(platform::isRegisteredFor("rider", "x-scheme-handler/rider", home.path()));
  EXPECT_FALSE(platform::isRegisteredFor("rider", "text/x", home.path()));
  EXPECT_TRUE(pv::isFile(home.file("mime/packages/rider.xml")));
  platform::unregisterProgram("rider", home.path());
  EXPECT_EQ(platform::registeredCommand("rider", home.path()), "");
  EXPECT_FALSE(pv::isFile(home.file("mime/packages/rider.xml")));

  const std::string file = home.file("file");
  ASSERT_TRUE(pv::writeFile(file, "no folder"));
  EXPECT_EQ(platform::registerProgram(entry, file), "rider.png, rider.xml, rider.desktop");
}

}  // namespace
