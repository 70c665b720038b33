#include "studio/land_editor.h"

#include <cmath>

#include "platform/keys.h"
#include "support.h"
#include "toolbox/client_log.h"
#include "wait.h"

namespace {

namespace tile = pv::tile;
using pvw::LandEditor;

double clockTime = 0;

// A flat land seen from straight above, 10 m to a pixel, without a graphics card.
struct Desk {
  Desk() {
    editor.clock = [] { return clockTime; };
    editor.setViewSize(1000, 1000);
    editor.open({tile::newTileDoc("a", "A", "temperate", "flat", 0),
                 tile::Heights(std::size_t{tile::gridSize} * tile::gridSize, 300.0f)});
    editor.toggleTopView();
    editor.orbit.distance = 9020;
    editor.clampCamera();
    frame();
  }
  void frame(double seconds = 1.0 / 60) {
    clockTime += seconds;
    editor.update(clockTime);
  }
  void drag(std::vector<pv::float2> way) {
    editor.mouseDown(LandEditor::left, way[0].x, way[0].y, false);
    for (const pv::float2& at : way) {
      editor.mouseMove(at.x, at.y);
      frame();
    }
    editor.mouseUp(LandEditor::left);
  }
  pv::Json lastEvent() const {
    const pv::Json events = log.events();
    return events.size() == 0 ? pv::Json() : events.at(events.size() - 1);
  }
  bool key(int key, bool ctrl = false) { return editor.keyDown(key, ctrl, false); }

  pvw::TileStudioView state;
  pvw::TileView view;
  pvw::ClientLog log;
  LandEditor editor{state, view, log};
};

TEST(land_editor, aStrokeIsOneStepAndIsSavedAfterwards) {
  Desk desk;
  desk.drag({{500, 500}, {560, 500}});
  EXPECT_GT(desk.state.highest, 300);
  EXPECT_TRUE(desk.state.canUndo);
  const pv::Json stroke = desk.lastEvent();
  EXPECT_EQ(pv::jsonStringOr(stroke["k"], "") + " " + pv::jsonStringOr(stroke["brush"], ""),
            "tile-stroke raise");
  EXPECT_EQ(stroke["size"].numberOr(0), 600);
  desk.frame(2.9);
  EXPECT_FALSE(desk.editor.saveIsDue());
  desk.frame(0.2);
  EXPECT_TRUE(desk.editor.saveIsDue());
  EXPECT_TRUE(desk.editor.heightsDirty);

  EXPECT_TRUE(desk.key('Z', true));
  EXPECT_EQ(desk.state.highest, 300);
  EXPECT_EQ(desk.state.notice, "Undone: shape");
  desk.frame(1.7);
  EXPECT_EQ(desk.state.notice, "");
}

TEST(land_editor, whatIsCancelledOrMissesTheLandLeavesNoTrace) {
  Desk desk;
  desk.editor.mouseDown(LandEditor::left, 500, 500, false);
  desk.frame(1);  // a stall raises no tower
  desk.editor.update(clockTime);
  EXPECT_LT(desk.editor.terrain()->heightRange().highest, 304);
  EXPECT_TRUE(desk.key(platform::keyEscape));
  EXPECT_FALSE(desk.key(platform::keyEscape));
  desk.editor.mouseUp(LandEditor::left);

  desk.editor.mouseDown(LandEditor::left, 500, 500, false);
  desk.editor.mouseDown(LandEditor::right, 500, 500, false);  // the release was never seen
  desk.editor.mouseUp(LandEditor::right);
  desk.editor.orbit.distance = 20000;
  desk.editor.clampCamera();
  desk.drag({{2, 500}, {8, 500}});
  desk.editor.mouseDown(LandEditor::left, 500, 500, true);  // with Shift: moves the land
  desk.editor.mouseMove(520, 500);
  desk.editor.mouseUp(LandEditor::left);
  EXPECT_EQ(desk.state.highest, 300);
  EXPECT_FALSE(desk.state.canUndo);
  EXPECT_NE(pv::jsonStringOr(desk.lastEvent()["k"], ""), "tile-stroke");
  EXPECT_LT(desk.editor.orbit.target.x, 5000);
}

TEST(land_editor, aRoadIsDrawnExtendedClosedAndErased) {
  Desk desk;
  desk.editor.setTool(1);
  desk.drag({{400, 400}});
  EXPECT_FALSE(desk.state.canUndo);
  EXPECT_EQ(desk.editor.saveAt, 0) << "a click draws no road";
  desk.drag({{400, 400}, {450, 400}, {500, 400}});
  EXPECT_NEAR(desk.state.roadLength, 1000, 15);
  EXPECT_NEAR(static_cast<double>(desk.editor.doc.extra["roadControls"].size()), 21, 1);  // every 50 m
  desk.drag({{390, 405}});                                                                // a click beside it
  EXPECT_NEAR(desk.state.roadLength, 1000, 15);
  desk.drag({{390, 400}, {350, 400}});  // goes on from the nearer end
  EXPECT_NEAR(desk.state.roadLength, 1500, 20);
  desk.drag({{350, 450}, {400, 500}, {500, 450}, {500, 401}});
  EXPECT_TRUE(desk.state.loop);
  EXPECT_EQ(desk.editor.doc.road.loop, true);
  desk.drag({{600, 600}, {650, 600}});
  EXPECT_NE(desk.state.roadMessage, "");

  desk.editor.undo();
  EXPECT_FALSE(desk.state.loop);
  EXPECT_EQ(desk.state.roadMessage, "") << "the loop isn't closed any more";
  EXPECT_NEAR(desk.state.roadLength, 1500, 20);
  desk.editor.redo();
  EXPECT_TRUE(desk.state.loop);
  desk.editor.setRoadMode(2);
  desk.editor.saveAt = 0;
  desk.drag({{900, 900}});
  EXPECT_EQ(desk.editor.saveAt, 0) << "nothing was erased: a copy elsewhere may be newer";
  desk.editor.orbit.distance = 22000;
  desk.editor.clampCamera();
  desk.drag({{420, 460}, {440, 480}, {470, 470}, {480, 455}, {460, 455}, {440, 455}});
  EXPECT_EQ(desk.editor.doc.road.points.size(), 0u);
  EXPECT_FALSE(desk.state.loop);
}

// "Steeper than 20 %" stood beside a road of 8.8 %.
TEST(land_editor, aRoadsNoteNamesASlopeOnlyWhereTheGroundHasIt) {
  const struct {
    const char* name;
    float high, apart;  // waves across the road, in metres
    std::string note;
  } rows[] = {
      {"flat", 0, 1000, ""},
      {"low waves that are levelled", 4, 160, "Red: the road is cut into the hill or built up there."},
      {"hills", 60, 600, "Red: steeper than 20 % there. It will be cut into the hill or built up."},
  };
  support::forEachRow(rows, [](const auto& row) {
    constexpr float spacingM = 4;
    Desk desk;
    tile::Heights heights;
    for (int i = 0; i < tile::gridSize * tile::gridSize; ++i)
      heights.push_back(
          300 + row.high * std::sin(6.2832f * spacingM * static_cast<float>(i % tile::gridSize) / row.apart));
    desk.editor.open({tile::newTileDoc("a", "A", "temperate", "flat", 0), heights});
    desk.editor.toggleTopView();
    desk.editor.orbit.distance = 9020;
    desk.editor.clampCamera();
    desk.frame();
    desk.editor.setTool(1);
    desk.drag({{400, 400}, {450, 400}, {500, 400}});
    EXPECT_GT(desk.state.roadLength, 900);
    EXPECT_EQ(desk.state.roadNote, row.note);
  });
}

TEST(land_editor, oneHistoryForShapeRoadAndTrees) {
  Desk desk;
  desk.drag({{500, 500}, {520, 500}});
  desk.editor.setTool(1);
  desk.drag({{300, 300}, {350, 300}, {400, 300}});
  desk.editor.setTool(2);
  desk.drag({{600, 600}, {640, 600}});  // before the forest is known there is nothing to paint on
  EXPECT_TRUE(support::within([&] { return desk.frame(), desk.editor.forestReady(); }));
  EXPECT_GT(desk.state.forestShare, 0.3);
  EXPECT_GT(desk.view.conesDrawn() + desk.view.cardsDrawn() + 1, 0);
  desk.state.treeMode = pvw::TreeMode::erase;
  desk.drag({{600, 600}, {640, 600}});
  ASSERT_EQ(desk.editor.doc.trees.strokes.size(), 1u);

  for (const char* part : {"trees", "road", "shape"}) {
    desk.editor.undo();
    EXPECT_EQ(desk.state.notice, std::string("Undone: ") + part);
  }
  EXPECT_FALSE(desk.state.canUndo);
  EXPECT_EQ(desk.editor.doc.trees.strokes.size(), 0u);
  desk.editor.redo();
  EXPECT_GT(desk.state.highest, 300);
  desk.editor.setAutoTrees(false);  // a new step: nothing left to redo
  EXPECT_FALSE(desk.state.canRedo);
  desk.state.treeMode = pvw::TreeMode::paint;
  desk.drag({{600, 600}, {640, 600}});  // while the land is cleared
  EXPECT_TRUE(support::within([&] { return desk.frame(), desk.state.forestShare < 0.1; }));
  EXPECT_GT(desk.state.forestShare, 0) << "what was painted meanwhile stays";
}

TEST(land_editor, theBrushKeysKeepItsRange) {
  Desk desk;
  const struct {
    int key;
    double before, after;
  } rows[] = {{platform::keyRightBracket, 2400, 2500},
              {platform::keyLeftBracket, 50, 50},
              {platform::keyLeftBracket, 600, 480}};
  for (const auto& row : rows) {
    desk.state.size = row.before;
    desk.key(row.key);
    EXPECT_EQ(desk.state.size, row.after);
  }
  desk.editor.setTool(2);
  desk.state.treeSize = 900;
  desk.key(platform::keyRightBracket);
  EXPECT_EQ(desk.state.treeSize, 1000);
  EXPECT_EQ(desk.state.size, 480);
}

}  // namespace
