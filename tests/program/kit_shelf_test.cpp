#include "kit/kit_shelf.h"

#include "pv/base/file.h"
#include "rider/rider.h"
#include "support.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace {

// A shelf on a folder of its own, as after a start of the program.
struct Scene {
  void handle(pvw::KitCommand command, std::string text, std::string id) {
    kits.handle({.kind = pvw::Action::Kit,
                 .text = std::move(text),
                 .text2 = std::move(id),
                 .index = static_cast<std::int32_t>(command)});
  }

  support::TemporaryHome home;
  pvw::Rider rider;
  pvw::KitShelf kits{rider};
};

TEST(kit_shelf, keptKitsAreWornAndComeBack) {
  Scene scene;
  scene.kits.open(scene.home.path());
  const pv::apparel::KitDesigns& store = scene.kits.designs;
  EXPECT_EQ(wornDesign(store).name, "My kit");
  using enum pvw::KitCommand;
  scene.handle(preview, R"({"v":1,"c":{"helmet":"00FF00"}})", "");
  EXPECT_EQ(designColour(scene.kits.shown(), "helmet"), 0x00FF00);
  scene.handle(keep, R"({"v":1,"c":{"helmet":"0000FF"}})", "abcd1234");
  EXPECT_EQ(store.worn, "abcd1234");
  EXPECT_EQ(wornDesign(store).name, "My kit 2");
  EXPECT_EQ(scene.rider.settings().look[2], 0x0000FF);
  scene.handle(keep, R"({"v":1})", "preset:navy");  // never changed in place
  EXPECT_EQ(store.worn.size(), 8u);
  scene.handle(wear, "", "nothing");
  for (const char* const unseen : {"\x01", "  "}) scene.handle(rename, unseen, "abcd1234");
  EXPECT_EQ(findDesign(store, "abcd1234")->name, "My kit 2");
  scene.handle(rename, "Sunday", "abcd1234");
  scene.handle(keep, R"({"v":1,"n":"My kit"})", "abcd1234");  // changed before the studio heard of it
  scene.handle(wear, "", "abcd1234");
  scene.handle(keep, "damaged", "abcd1234");

  pvw::KitShelf next(scene.rider);
  next.open(scene.home.path());
  EXPECT_EQ(wornDesign(next.designs).name, "Sunday");
  EXPECT_EQ(next.designs.designs.size(), 3u);
}

TEST(kit_shelf, damagedKitsAreMovedAside) {
  Scene scene;
  const std::string path = scene.home.file("kit-designs.json");
  ASSERT_TRUE(pv::writeFile(path, "{\"designs\":"));
  scene.kits.open(scene.home.path());
  EXPECT_EQ(scene.kits.designs.designs.size(), 1u);
  EXPECT_TRUE(pv::isFile(path + ".bad"));
}

}  // namespace
