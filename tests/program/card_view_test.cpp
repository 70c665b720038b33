#include "program/captures/card_view.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A straight road to the north, over a plain that ends at one high ridge in the west.
pvw::RouteViewInput ridgeInTheWest() {
  pvw::RouteViewInput input;
  for (int i = 0; i < 200; ++i) input.points.push_back({0, 0, 25.0 * i});
  input.groundHeightAt = [](double x, double z) -> std::optional<double> {
    if (std::abs(x) > 9000 || std::abs(z) > 12000) return {};
    return x < -2000 ? 500 + 150 * std::sin(z / 700) : 0;
  };
  return input;
}

TEST(card_view, looksWhereTheLandIs) {
  const auto views = pvw::findCardViews(ridgeInTheWest(), 3);
  ASSERT_EQ(views.size(), 3u);
  EXPECT_GT(views[0].azimuthDeg, 180) << "away from the ridge";
  EXPECT_GT(views[0].reliefM, 300);
  EXPECT_GE(views[0].score, views[1].score);
  pvw::RouteViewInput noLand = ridgeInTheWest();
  noLand.groundHeightAt = [](double, double) { return std::optional<double>(); };
  EXPECT_TRUE(pvw::findCardViews(noLand, 1).empty());
}

TEST(card_view, prefersWoodToABareMeadowInFront) {
  pvw::RouteViewInput input = ridgeInTheWest();
  input.canopyTopAt = [](double, double z) -> std::optional<double> {
    if (z < 3000) return {};
    return 3;
  };
  const auto views = pvw::findCardViews(input, 1);
  ASSERT_EQ(views.size(), 1u);
  EXPECT_GT(views[0].stationM, 3000);
}

TEST(card_view, picturesThatShowNothing) {
  const auto picture = [](std::size_t dark, std::size_t blue, std::size_t bright) {
    std::vector<std::uint8_t> rgba;
    for (std::size_t i = 0; i < dark; ++i) rgba.insert(rgba.end(), {0, 0, 0, 255});
    for (std::size_t i = 0; i < blue; ++i)
      rgba.insert(rgba.end(), {static_cast<std::uint8_t>(20 + i), 60, 230, 255});
    for (std::size_t i = 0; i < bright; ++i) rgba.insert(rgba.end(), {240, 240, 200, 255});
    return pvw::cardPictureFault(rgba);
  };
  EXPECT_EQ(picture(91, 0, 9), "black");
  EXPECT_EQ(picture(90, 0, 10), "");
  EXPECT_EQ(picture(0, 98, 2), "all sky");
  EXPECT_EQ(picture(0, 0, 100).substr(0, 4), "flat");
  EXPECT_EQ(picture(0, 0, 0), "no pixels");
}

}  // namespace
