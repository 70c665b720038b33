
/*
 * Captures each screen by an offline run of the program, with the runs spread over parallel jobs,
 * and then joins the pictures into one sheet.
 */
#include "program/captures/screens.h"
#include "gpu_support.h"
#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "support.h"

namespace {

// Each in a process of its own, as people call them. The pictures stay in the build folder.
TEST(screens, allCanBeCaptured) {
  const support::TemporaryHome home;
  const std::vector<pvw::ScreenCapture> screens = pvw::allScreenCaptures();
  const std::string folder = support::programFolder() + "/../screens/";
  // Made at full size beforehand, so that each parallel job writes to an element of its own and
  // needs no lock.
  std::vector<support::Finished> finished(screens.size());
  const auto pathOf = [&](std::size_t i) { return folder + std::string(screens[i].name) + ".png"; };
  pv::parallelFor(static_cast<int>(screens.size()), [&](int number) {
    const auto i = static_cast<std::size_t>(number);
    finished[i] =
        support::run(support::programFolder() + "/pelvantir --offline --warp --frames 1 --msaa 1 --gpx " +
                     support::fixture("hill.gpx") + " --capture-screen " + std::string(screens[i].name) +
                     " --capture " + pathOf(i));
  });
  std::string pictures;
  for (std::size_t i = 0; i < screens.size(); i++) {
    // A failure does not stop the loop, so one run of the test names each screen that went wrong
    // along with its output.
    EXPECT_EQ(finished[i].code, 0) << screens[i].name << ":\n" << finished[i].output;
    pictures += " " + pathOf(i);
  }
  const auto sheet =
      support::run(support::programFolder() + "/pvtool sheet " + folder + "all.png" + pictures);
  EXPECT_EQ(sheet.code, 0) << sheet.output;
}

}  // namespace
