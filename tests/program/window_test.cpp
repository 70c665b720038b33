#include "platform/window.h"

#include <cstdlib>

#include "pv/base/file.h"
#include "support.h"

namespace {

// What a rider does to the window, on a display of the test's own: other tests would take the focus. Each deed waits until
// the one before has arrived.
const char* const script = R"(
openbox 2>/dev/null & manager=$!
until xdotool get_num_desktops; do sleep 0.05; done >/dev/null 2>&1
$TOOL window --seconds 300 >$FOLDER/output & tool=$!
heard() { until [ $(grep -c "^$1" $FOLDER/output) -ge ${2:-1} ]; do sleep 0.05; done; }
window=$(xdotool search --sync --name 'window test' | tail -1)
xdotool windowactivate --sync $window
xdotool key --delay 40 shift+b ctrl+c ctrl+1 b; heard 'character U+0062'
xdotool key ctrl+v; heard clipboard
xdotool mousemove --window $window 100 100 mousedown 1; heard 'button 0 down'
xdotool mousemove 3 3 mouseup 1; heard 'button 0 up'
xdotool mousemove --window $window 50 60 click 5; heard wheel
xdotool key F11; heard 'size 1280'
xdotool key alt+Return; heard 'size 800' 2
xdotool windowminimize $window; heard minimised
xdotool windowactivate $window; heard restored
xdotool set_num_desktops 2 set_desktop 1; sleep 0.3; xdotool set_desktop 0; sleep 0.3
kill -TERM $tool; wait $tool; result=$?; kill $manager; exit $result
)";

TEST(window, tellsWhatTheRiderDoes) {
  support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("script"), script));
  const std::string command = "FOLDER=" + home.path() + " TOOL=" + support::programFolder() +
                              "/pvtool xvfb-run -a -s '-screen 0 1280x1024x24' timeout 100 bash " +
                              home.file("script") + " 2>/dev/null";
  EXPECT_EQ(std::system(command.c_str()), 0);
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(home.file("output"), bytes));
  const std::string output(bytes.begin(), bytes.end());
  std::size_t from = 0;
  for (const char* line : {
           "size 800 x 600, ",
           "key 66 scan 5 shift\ncharacter U+0042\n",  // the character beside its key
           "key 67 scan 6 ctrl\nkey 17",               // and none for Ctrl+C
           "key 49 scan 30 ctrl\nkey 66",              // nor for Ctrl+1
           "clipboard: Côte d’Azur 🚲\n",
           "button 0 down 100 100\n",
           "button 0 up -",  // outside the window, to the left of it
           "wheel -1 at 50 60\n",
           "size 1280 x 1024, ",
           "alt+enter\n",
           "size 800 x 600, ",
           "minimised\n",
           "restored\n",
           "termination signal\n",
       }) {
    const std::size_t found = output.find(line, from);
    ASSERT_NE(found, std::string::npos) << line << " is missing or too early in:\n" << output;
    from = found + 1;
  }
  EXPECT_EQ(output.find("minimised", output.find("restored")), std::string::npos)
      << "another workspace is no minimise";
  EXPECT_EQ(output.find("U+0003"), std::string::npos);
}

// A rider who logs out, or a crash of the graphics driver: the program must hear of it, and not end with Xlib.
TEST(window, aDisplayThatEndsIsATermination) {
  support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("script"), R"(
Xvfb -displayfd 3 3>$FOLDER/number 2>/dev/null & server=$!
until [ -s $FOLDER/number ]; do sleep 0.05; done
DISPLAY=:$(cat $FOLDER/number) $TOOL window --seconds 300 >$FOLDER/output & tool=$!
until grep -q ^size $FOLDER/output; do sleep 0.05; done
kill -KILL $server; wait $tool; result=$?; cat $FOLDER/output; exit $result
)"));
  const support::Finished done = support::run("FOLDER=" + home.path() + " TOOL=" + support::programFolder() +
                                              "/pvtool timeout 100 bash " + home.file("script") + " 2>&1");
  EXPECT_EQ(done.code, 0);
  EXPECT_TRUE(done.output.ends_with("termination signal\n")) << done.output;
}

TEST(window, isRefusedWhereThereIsNoDisplay) {
  const std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY " + support::programFolder() +
                              "/pvtool window --seconds 0 2>&1 | grep -q '^window: '";
  EXPECT_EQ(std::system(command.c_str()), 0);
}

}  // namespace
