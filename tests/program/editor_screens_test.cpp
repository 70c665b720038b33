#include "studio/editor_view.h"
#include "studio/studio_ui.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

// The world editor's page as a rider finds it.
struct editor_screens : testing::Test {
  support::UiDriver rider;
  pvw::EditorView view;

  void SetUp() override {
    rider.frame.editor = &view;
    view.active = view.ready = view.assetsReady = true;
    view.banner = "Six Gap";
    view.palette = {{.id = "a/oak", .label = "Oak", .kind = "tree", .category = "Trees"},
                    {.id = "a/crate", .label = "Crate", .kind = "crate", .category = "Buildings and props"}};
    rider.ui.open(pvw::Page::Editor);
    rider.draw();
  }
  // What was asked of the editor, such as "choose a/oak".
  std::string asked() {
    std::string all;
    for (const pvw::UiAction& action : rider.ui.takeActions()) {
      if (action.kind != pvw::Action::Editor) continue;
      all += (all.empty() ? "" : ", ") + action.text + (action.text2.empty() ? "" : " " + action.text2);
    }
    return all;
  }
};

}  // namespace

TEST_F(editor_screens, anObjectIsFoundAndChosen) {
  EXPECT_TRUE(editorOwnsPoint(rider.ui, 780, 540));
  rider.click("+  Add an object");
  EXPECT_FALSE(editorOwnsPoint(rider.ui, 780, 540));
  rider.click("Rocks");
  EXPECT_TRUE(rider.canvas.placeOf("Nothing matches."));
  rider.click("All");
  rider.click("Oak");
  EXPECT_EQ(asked(), "choose a/oak");
  EXPECT_EQ(rider.ui.topSheet(), pvw::Sheet::None);
}

TEST_F(editor_screens, unsavedChangesAreAskedAbout) {
  view.canUndo = false;
  rider.click("↶  Undo");
  rider.click("✕  Close");
  EXPECT_EQ(asked(), "close");
  view.closePrompt = true;
  rider.draw();
  rider.draw();
  rider.key(platform::keyEscape);
  EXPECT_EQ(asked(), "close-cancel");
  rider.draw();  // the editor has not answered yet
  rider.draw();
  rider.click("Keep as a draft");
  EXPECT_EQ(asked(), "close-draft");
}

// A double click on a model placed it where its card had been; one on the ground turned what it had placed, or deleted
// it: the panel comes under the pointer.
TEST_F(editor_screens, aSecondPressIsForTheGroundOrThePanelAndNeverForBoth) {
  rider.click("+  Add an object");
  rider.click("Oak");
  EXPECT_FALSE(isForView(rider.ui));
  rider.draw(1);
  EXPECT_TRUE(isForView(rider.ui));
  (void)asked();

  view.selected = "o-1";
  view.objects = {{.id = "o-1", .label = "Oak"}};
  rider.draw();
  for (const char* below : {"Turn", "Duplicate", "Delete"}) {
    const platform::Rect place = *rider.canvas.placeOf(below);
    const float x = place.x + place.w / 2,
                y = place.y + (below == std::string_view("Turn") ? 30 : place.h / 2);
    rider.draw(1);
    rider.pointAt(x, y);
    EXPECT_TRUE(isForView(rider.ui));
    rider.click(x, y);
    EXPECT_EQ(asked(), "") << below;
    rider.draw(1);
    rider.click(x, y);
    EXPECT_NE(asked(), "") << below;
    EXPECT_FALSE(isForView(rider.ui)) << below;
  }
}

// It led there and back at once.
TEST_F(editor_screens, aDoubleClickLeadsOntoTheBicycle) {
  const platform::Rect place = *rider.canvas.placeOf("From the bike");
  for (int i = 0; i < 2; ++i) {
    rider.click(place.x + place.w / 2, place.y + place.h / 2);
    view.bikeView = true;
    rider.draw();
  }
  EXPECT_EQ(asked(), "bike");
}

TEST_F(editor_screens, theSampleIsOfferedOnceItIsHere) {
  view.sampleState = pvw::EditorView::Sample::downloading;
  view.samplePercent = 42;
  view.drafts = {"practice:six-gap-choestoe", "practice:old-hill", "practice:third"};
  rider.ui.goHome();
  rider.ui.openSheet(pvw::Sheet::WorldEditor);
  rider.draw();
  rider.draw();
  EXPECT_TRUE(rider.canvas.placeOf("Downloading · 42 %"));
  EXPECT_TRUE(rider.canvas.placeOf("third"));
  rider.click("Choestoe · Six Gap");
  EXPECT_EQ(asked(), "");
  view.sampleState = pvw::EditorView::Sample::ready;
  rider.click("Choestoe · Six Gap");
  EXPECT_EQ(asked(), "open sample");
}
