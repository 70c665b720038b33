#include <array>
#include <cstdlib>

#include "gpu_support.h"
#include "pv/base/image.h"
#include "support.h"

namespace {

// "pvtool gpu" fails when the validation layer says anything.
int runTool(const std::string& before, const std::string& arguments) {
  return std::system(
      (before + support::programFolder() + "/pvtool gpu --warp --validate " + arguments + " >&2").c_str());
}

struct Region {
  const char* name;
  int x, y;
  std::array<int, 3> colour;
};

// Places of 5 × 5 pixels in the first picture of the scene.
const Region regions[] = {
    {"ground in the sun", 300, 480, {127, 157, 90}},
    {"ground in the shadow of a box: a quarter of the light", 600, 370, {71, 89, 49}},
    {"sky", 50, 220, {137, 161, 193}},
    {"a leaf", 565, 200, {55, 130, 36}},
    {"ground beside a trunk, where the card is cut out", 530, 462, {127, 157, 90}},
    {"the strip, bent by its second joint", 455, 290, {226, 168, 82}},
    {"ground through the red pane", 320, 345, {188, 129, 149}},
    {"a wall from the second layer", 610, 298, {166, 157, 138}},
};

TEST(gpu_scene, hasTheColoursOfItsParts) {
  support::TemporaryHome home;
  ASSERT_EQ(runTool("", "--out " + home.file("scene.png")), 0);
  pv::RgbaImage picture;
  ASSERT_TRUE(pv::loadImageFile(home.file("scene.png"), picture));
  support::forEachRow(regions, [&](const Region& region) {
    for (int channel = 0; channel < 3; ++channel) {
      int sum = 0;
      for (int i = 0; i < 25; ++i) {
        const int x = region.x + i % 5 - 2, y = region.y + i / 5 - 2;
        sum += picture.pixels[static_cast<std::size_t>((y * picture.width + x) * 4 + channel)];
      }
      EXPECT_NEAR(sum / 25, region.colour[static_cast<std::size_t>(channel)], 4) << channel;
    }
  });
}

TEST(gpu_scene, staysInAWindowThatIsResizedHiddenAndShown) {
  EXPECT_EQ(runTool("xvfb-run -a ", "--window 2"), 0);
}

}  // namespace
