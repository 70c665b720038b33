/*
 * Records what is drawn instead of showing it, then asks the canvas which texts are visible, where
 * they are and what colour a point has.
 */
#include "platform/recording_canvas.h"

#include <gtest/gtest.h>

#include "platform/text.h"

using namespace platform;

TEST(recording_canvas, finds_texts_where_they_can_be_seen) {
  RecordingCanvas canvas;
  canvas.begin();
  const TextLayout pause = layoutText("Pause", {.size = 20});
  canvas.text(pause, 10.4f, 20.6f, {});
  canvas.pushClip({0, 0, 100, 50});
  // Clips intersect: only rows 40 to 50 remain, so the text at 60 is hidden although the inner
  // clip alone would show it.
  canvas.pushClip({0, 40, 100, 100});
  canvas.text(layoutText("Below the list", {.size = 20}), 0, 60, {});
  canvas.popClip();
  canvas.popClip();

  const auto place = canvas.placeOf("Pause");
  ASSERT_TRUE(place);
  // Places are rounded to whole pixels: 10.4 gives 10 and 20.6 gives 21.
  EXPECT_EQ(place->x, 10);
  EXPECT_EQ(place->y, 21);
  EXPECT_EQ(place->w, pause.width);
  EXPECT_EQ(canvas.texts(), "Pause\n");
  canvas.begin();
  EXPECT_FALSE(canvas.shows("Pause"));
}

TEST(recording_canvas, blends_the_colour_at_a_place) {
  RecordingCanvas canvas;
  canvas.begin(Colour{0, 0, 0, 1});
  canvas.fill({0, 0, 100, 100}, 20, Colour{1, 0, 0, 1});
  {
    // The canvas has to keep the colours themselves, not a reference to this gradient.
    const Gradient row{{{0, {0, 0, 0, 0.5f}}, {1, {0, 1, 0, 0.5f}}}};  // gone before the question is asked
    canvas.fill({50, 0, 50, 100}, 0, Paint(row, {50, 0}, {100, 0}));
  }
  canvas.stroke({10, 10, 30, 30}, 0, 4, Colour{1, 1, 1, 1});
  EXPECT_EQ(canvas.colourAt({1, 1}), (Colour{0, 0, 0, 1})) << "outside the round corner";
  EXPECT_EQ(canvas.colourAt({25, 25}), (Colour{1, 0, 0, 1})) << "inside the frame";
  EXPECT_EQ(canvas.colourAt({10, 25}), (Colour{1, 1, 1, 1})) << "on the frame";
  // Halfway through the gradient the paint is half green at half opacity. Over red this gives 1 *
  // 0.5 = 0.5 red and 0.5 * 0.5 = 0.25 green.
  EXPECT_EQ(canvas.colourAt({75, 50}), (Colour{0.5f, 0.25f, 0, 1}));
}
