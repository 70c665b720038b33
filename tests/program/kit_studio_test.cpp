#include "kit/screens/kit_studio.h"
#include "history/history.h"
#include "kit/kit_shelf.h"
#include "kit/rider_picture.h"
#include "pv/apparel/kit_edits.h"
#include "rider/rider.h"
#include "rider/rider_actions.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using pv::apparel::KitDesign;

// A rider in the kit studio, with the shelf that keeps the kits behind it.
struct Studio : support::UiDriver {
  Studio() {
    kits.open(home.path());
    frame.history = &history;  // the studio waits for it
    frame.kits = &kits;
    whose = &rider;
    ui.openSheet(Sheet::KitStudio);
    step();
  }
  void step() {
    for (int i = 0; i < 6; ++i) {  // as many as the studio gives the shelf
      draw();
      for (const UiAction& action : ui.takeActions())
        if (!clicks.act(action) && action.kind == Action::Kit) {
          kits.handle(action);
          ui.done(action.request);
        }
    }
  }
  void press(std::string_view text) {
    click(text);
    step();
  }
  void waitUntilKept() {
    kit().editedAt -= 1;
    step();
  }
  KitUi& kit() { return ui.impl->state<KitUi>(); }
  const KitDesign& worn() const { return wornDesign(kits.designs); }

  support::TemporaryHome home;
  pvw::Rider rider;
  History history{rider};
  KitShelf kits{rider};
  Clicks clicks{riderClicks(rider)};
};

TEST(kit_studio, aReadyDesignBecomesTheRidersOwnWithItsFirstChange) {
  Studio studio;
  const pv::apparel::KitPreset& preset = pv::apparel::kitPresets()[1];
  studio.press(preset.design.name);
  EXPECT_EQ(studio.kits.designs.worn, "preset:" + preset.id);

  studio.press("Pattern");
  studio.press("Dots");
  ASSERT_TRUE(studio.kits.preview) << "shown on the rider at once";
  EXPECT_EQ(studio.kits.preview->pattern->kind, "dots");
  studio.waitUntilKept();
  EXPECT_EQ(studio.worn().name, "My " + pv::apparel::lowerFirst(preset.design.name));
  const std::string id = studio.kits.designs.worn;

  studio.press("Lettering");
  studio.press("+ Add lettering");
  studio.type("Ada\u200b");
  studio.waitUntilKept();
  EXPECT_EQ(studio.kits.shown().marks.at(0).text, "Ada");
  EXPECT_TRUE(studio.worn().marks.empty()) << "kept when the rider has done with typing";
  studio.key(platform::keyEscape);
  studio.step();
  EXPECT_EQ(studio.worn().marks.at(0).text, "Ada");
  EXPECT_EQ(studio.kits.designs.worn, id);
  EXPECT_FALSE(studio.kits.preview);

  studio.ui.openSheet(Sheet::KitStudio);
  studio.step();
  studio.press("Remove");
  EXPECT_TRUE(studio.kits.preview);
  studio.press("Designs");
  for (int i = 0; i < 2; ++i) studio.press("Delete");
  EXPECT_FALSE(studio.kits.preview) << "the rider went on wearing what is gone";
}

TEST(kit_studio, ownDesignsAreCopiedRenamedAndDeleted) {
  Studio studio;
  studio.press("Duplicate");
  EXPECT_EQ(studio.worn().name, "My kit copy");
  studio.press("Rename");  // the list's last one
  studio.type(" 7");
  studio.press("Save");
  EXPECT_TRUE(studio.canvas.shows("My kit copy 7"));
  studio.press("Delete");
  EXPECT_TRUE(studio.canvas.shows("Delete “My kit copy 7”?"));
  studio.key(platform::keyEscape);
  studio.step();
  EXPECT_EQ(studio.worn().name, "My kit copy 7") << "only asked";
  studio.press("Delete");
  studio.draw(1);
  studio.key(platform::keyEnter);
  studio.step();
  EXPECT_EQ(studio.worn().name, "My kit copy 7") << "Enter is for \"Cancel\"";
  for (int i = 0; i < 2; ++i) studio.press("Delete");
  EXPECT_EQ(studio.worn().name, "My kit");
  EXPECT_EQ(studio.kit().design, studio.worn());
  for (int i = 0; i < 2; ++i) studio.press("Delete");
  EXPECT_TRUE(studio.canvas.shows("None yet. Wear a ready design and change anything: it becomes yours."));
}

// There were two copies, and the colour that came under the pointer was in the second.
TEST(kit_studio, aDoubleClickMakesOneCopyAndChangesNothingInIt) {
  Studio studio;
  studio.press("Navy");
  const KitDesign navy = studio.worn();
  for (const char* button : {"Duplicate", "Customise a copy"}) {
    studio.press("Designs");
    if (studio.canvas.shows("Navy")) studio.press("Navy");
    const std::size_t known = studio.kits.designs.designs.size();
    const platform::Rect place = *studio.canvas.placeOf(button);
    for (int i = 0; i < 2; ++i) studio.click(place.x + place.w / 2, place.y + place.h / 2);
    studio.waitUntilKept();
    EXPECT_EQ(studio.kits.designs.designs.size(), known + 1) << button;
  }
  EXPECT_EQ(studio.worn().colours, navy.colours);
}

TEST(kit_studio, looksAreNoPartOfADesign) {
  Studio studio;
  studio.press("Rider");
  studio.press("Ponytail");
  studio.press("Face");
  studio.press("Beard");
  studio.press("Dark lenses");
  EXPECT_EQ(studio.rider.settings().look[6], 1);
  EXPECT_EQ(studio.rider.settings().look[8], 4);
  EXPECT_EQ(studio.rider.settings().look[9], 1);
  studio.press("The rider as photographed");
  EXPECT_EQ(studio.rider.settings().look[8], 0);
  EXPECT_FALSE(studio.canvas.shows("The rider as photographed"));
}

// The other leg was shown.
TEST(kit_studio, theRiderTurnsToShowItsLettering) {
  Studio studio;
  studio.press("Lettering");
  studio.press("+ Add lettering");
  studio.press("Right leg");
  EXPECT_EQ(studio.kit().cameraTo.turn, fromSide.turn) << "he rides to the right";
  for (int i = 0; i < 2; ++i) {  // also where the line is already
    studio.press("Front");
    studio.press("Left leg");
    EXPECT_EQ(studio.kit().cameraTo.turn, -fromSide.turn);
  }
}

// The field kept the keyboard, and with it the colour.
TEST(kit_studio, aTypedColourGivesWayToTheOneThatIsDragged) {
  Studio studio;
  studio.press("Colours");
  const platform::Rect hex = *studio.canvas.placeOf("HEX");
  studio.click(hex.x + 30, hex.y + 40);
  studio.key('A', false, true);
  studio.type("F80");
  studio.step();
  EXPECT_EQ(studio.kit().design.colours.at("jersey.body"), 0xFF8800u);
  studio.click(hex.x, hex.y + 200);  // on the field of colours
  studio.step();
  EXPECT_NE(studio.kit().design.colours.at("jersey.body"), 0xFF8800u);
}

TEST(kit_studio, draggingTurnsTheRider) {
  Studio studio;
  const KitPreviewRequest before = riderPictureWanted(studio.ui);
  EXPECT_TRUE(before.shown);
  const auto front = studio.canvas.placeOf("Front");
  ASSERT_TRUE(front);
  const float x = front->x + 100, y = front->y + 300;
  studio.ui.pointerMove(x, y);
  studio.ui.pointerButton(true, x, y);
  studio.draw();
  studio.ui.pointerMove(x + 100, y);
  studio.draw();
  EXPECT_NEAR(riderPictureWanted(studio.ui).turn, before.turn - 1.2f, 1e-4);
  studio.ui.pointerButton(false, x + 100, y);
  studio.ui.wheel(3);
  studio.draw();
  EXPECT_LT(riderPictureWanted(studio.ui).distance, before.distance);
  studio.key(platform::keyEscape);
  EXPECT_FALSE(riderPictureWanted(studio.ui).shown) << "nothing is drawn for a closed studio";
}

}  // namespace
