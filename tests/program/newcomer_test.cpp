// What the pages do for who has never seen them.
#include "platform/keys.h"
#include "program_driver.h"
#include "ui/ui_numbers.h"
#include "worlds/world_files.h"

namespace {

using support::ProgramDriver;

// The button with the focus held the page where it was.
TEST(newcomer, theStartPageGoesToItsTop) {
  const support::TemporaryHome home;
  ProgramDriver program;
  pv::Json worlds = pv::Json::array();
  for (const char* id : {"a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l"})
    worlds.push(
        pv::Json::object().set("id", id).set("title", std::string("Road ") + id).set("distanceM", 9000));
  pvw::applyCatalogue(program.app->worlds,
                      pv::Json::object().set("format", "pelvantir-catalog/1").set("worlds", worlds));
  program.turns(3);
  const pvw::Ui::Impl& page = *program.app->ui.impl;
  const auto scrollDown = [&] {
    for (int i = 0; i < 6; ++i) program.wheel(-1);
    return program.until([&] { return page.scroll > 300; });
  };
  ASSERT_TRUE(scrollDown());
  program.key('1', false, true);  // the tab "Ride"
  EXPECT_TRUE(program.until([&] { return page.scroll == 0; })) << page.scroll;
  ASSERT_TRUE(scrollDown());
  program.key(platform::keyHome);
  EXPECT_TRUE(program.until([&] { return page.scroll == 0; })) << page.scroll;
}

// It was thrown away, and the next "Save" said "Saved." without one.
TEST(newcomer, aStreamKeyStaysWhileTheServerIsMistyped) {
  const support::TemporaryHome home;
  ProgramDriver program;
  program.app->ui.openSheet(pvw::Sheet::Livestream);
  program.turns(2);
  program.type("secret-key-99");
  program.key(platform::keyEnter);  // on to the server
  program.key('A', false, true);
  program.type("live.example/app");
  program.key(platform::keyEnter);
  EXPECT_TRUE(program.sees("The server should start with rtmps:// or rtmp://")) << program.canvas->texts();
  EXPECT_EQ(program.app->live.settings.key(), "");
  program.key('A', false, true);
  program.type("rtmp://live.example/app");
  program.key(platform::keyEnter);
  EXPECT_TRUE(program.sees("Stream key saved.")) << program.canvas->texts();
  EXPECT_EQ(program.app->live.settings.key(), "secret-key-99");
}

}  // namespace
