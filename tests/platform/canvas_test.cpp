#include "platform/canvas.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "gpu_support.h"
#include "platform/text.h"

using namespace platform;

namespace {

constexpr Colour black{0, 0, 0, 1}, white{1, 1, 1, 1}, red{1, 0, 0, 1}, green{0, 1, 0, 1};

gpu::Texture makeTarget(std::uint32_t width, std::uint32_t height, gpu::Format format = gpu::Format::bgra8) {
  gpu::TextureDesc desc;
  desc.name = "canvas test";
  desc.width = width;
  desc.height = height;
  desc.format = format;
  desc.target = true;
  gpu::Texture target;
  EXPECT_EQ(support::gpuDevice().makeTexture(desc, target), 0u);
  return target;
}

class canvas : public testing::Test {
 protected:
  static constexpr int width = 160, height = 100;

  void SetUp() override {
    ASSERT_EQ(on->start(support::gpuDevice(), commands), "");
    ASSERT_EQ(on->bind(target, width, height), "");
    on->begin(black);
  }
  support::Picture finish() {
    EXPECT_EQ(on->end(), "");
    return support::readPicture(commands, target);
  }

  gpu::Commands commands{support::gpuDevice(), "canvas test"};
  gpu::Texture target = makeTarget(width, height);
  std::unique_ptr<Canvas> on = createGpuCanvas();
};

}  // namespace

TEST_F(canvas, a_translucent_line_has_one_alpha_where_it_crosses_and_meets_itself) {
  const Point corners[] = {{20, 20}, {80, 80}, {80, 20}, {20, 80}};
  on->stroke(makePath(corners, PathEnd::closed), {}, 10, {1, 1, 1, 0.5f});
  const support::Picture picture = finish();
  for (const auto& [x, y] : {std::pair{50, 50}, {35, 35}, {80, 80}, {79, 21}, {20, 50}, {80, 50}}) {
    EXPECT_NEAR(*picture.at(x, y), 128, 1) << x << ", " << y;
  }
  EXPECT_EQ(*picture.at(50, 30), 0);
}

TEST_F(canvas, a_long_line_has_no_seam_where_it_was_cut_into_pieces) {
  std::vector<Point> points;
  for (int i = 0; i <= 20000; ++i)
    points.push_back({10 + 0.3f * static_cast<float>(i % 400), 20 + 0.003f * static_cast<float>(i)});
  for (int i = 0; i < 2; ++i) on->stroke(makePath(points, PathEnd::open), {}, 6, {1, 1, 1, 0.25f});
  const support::Picture picture = finish();
  for (int y = 24; y < 76; ++y) {
    for (int x = 14; x < 126; ++x) ASSERT_NEAR(*picture.at(x, y), 112, 2) << x << ", " << y;
  }
}

TEST_F(canvas, a_gradient_tells_127_stops_apart_and_goes_on_at_its_ends) {
  Gradient row;
  for (int i = 0; i < 127; ++i) row.stops.push_back({static_cast<float>(i) / 126, i % 2 ? white : black});
  on->fill({0, 0, width, 10}, 0, Paint(row, {16.5f, 0}, {142.5f, 0}));
  const support::Picture picture = finish();
  for (int i = 0; i < 127; ++i) {
    EXPECT_NEAR(*picture.at(16 + i, 5), i % 2 ? 255 : 0, 70) << i;
  }
  EXPECT_LT(*picture.at(2, 5), 5);
  EXPECT_LT(*picture.at(157, 5), 5);
}

TEST_F(canvas, clips_cut_at_pixel_centres_and_round_everything_inside) {
  on->pushClip({10, 10.4f, 80, 80.2f}, 30);
  on->fill({0, 0, width, height}, 0, red);
  const Point whole[] = {{0, 0}, {160, 0}, {160, 100}, {0, 100}};
  on->fill(makePath(whole, PathEnd::closed), {}, white);
  on->popClip();
  on->pushClip({100, 20.6f, 40, 20});
  on->fill({100, 0, 40, 100}, 0, green);
  on->popClip();
  const support::Picture picture = finish();
  EXPECT_EQ(picture.at(50, 50)[1], 255);
  EXPECT_EQ(picture.at(13, 14)[0], 0) << "outside the round corner";
  EXPECT_EQ(picture.at(50, 10)[0], 255) << "its centre lies inside";
  EXPECT_EQ(picture.at(120, 20)[1], 0) << "its centre lies outside";
  EXPECT_EQ(picture.at(120, 21)[1], 255) << "no half covered row";
  EXPECT_EQ(picture.at(120, 40)[1], 255);
  EXPECT_EQ(picture.at(120, 41)[1], 0);
}

// Shapes of one kind are drawn together, but never past something that lies between them.
TEST_F(canvas, what_is_drawn_later_lies_on_top) {
  const Point triangle[] = {{0, 0}, {160, 0}, {160, 100}, {0, 100}};
  const Path cover = makePath(triangle, PathEnd::closed);
  on->fill({10, 10, 30, 30}, 4, red);
  on->fill(cover, {}, Colour{0, 0, 1, 1});
  on->fill({30, 10, 30, 30}, 4, green);
  on->text(layoutText("▶▶▶", {.size = 30}), 30, 5, white);
  on->fill({10, 10, 100, 80}, 4, red);
  const support::Picture picture = finish();
  EXPECT_EQ(picture.at(35, 25)[0], 255);
  EXPECT_EQ(picture.at(35, 25)[1], 0);
  EXPECT_EQ(picture.at(150, 50)[2], 255);
}

TEST_F(canvas, edges_at_fractions_of_a_pixel_and_hairlines) {
  on->fill({10.5f, 10, 20, 20}, 0, white);
  on->fill({40.25f, 10, 0.5f, 20}, 0, white);
  on->stroke({50.5f, 10.5f, 90, 80}, 0, 1, white);
  on->line({10, 50.5f}, {30, 50.5f}, 1, white);
  const support::Picture picture = finish();
  EXPECT_NEAR(*picture.at(10, 15), 128, 1);
  EXPECT_NEAR(*picture.at(30, 15), 128, 1);
  EXPECT_EQ(*picture.at(20, 15), 255);
  EXPECT_NEAR(*picture.at(40, 15), 128, 1);
  for (const auto& [x, y] : {std::pair{50, 10}, {140, 90}, {50, 50}, {90, 10}})
    EXPECT_EQ(*picture.at(x, y), 255);
  for (const auto& [x, y] : {std::pair{49, 10}, {51, 11}, {90, 11}, {90, 50}})
    EXPECT_EQ(*picture.at(x, y), 0);
  EXPECT_EQ(*picture.at(20, 50), 255);
  EXPECT_EQ(*picture.at(20, 51), 0);
}

TEST_F(canvas, pictures_are_replaced_and_textures_show_what_they_hold) {
  const std::vector<std::uint8_t> reds(64 * 64 * 4, 255);
  const int number = on->addPicture(reds.data(), 64, 64);
  ASSERT_GE(number, 0);
  EXPECT_EQ(on->addPicture(nullptr, 64, 64), -1);
  EXPECT_FALSE(on->replacePicture(number, reds.data(), 0, 64));
  std::vector<std::uint8_t> greens(64 * 64 * 4, 0);
  for (std::size_t i = 0; i < greens.size(); i += 4) greens[i + 1] = greens[i + 3] = 255;
  ASSERT_TRUE(on->replacePicture(number, greens.data(), 64, 64));

  const gpu::Texture world = makeTarget(32, 32);
  const int seen = on->addPicture(world);
  EXPECT_EQ(on->addPicture(world), seen);
  EXPECT_NE(seen, number);
  commands.setTargets(world, nullptr);
  commands.clearColour({1, 0, 1, 0});                                  // without alpha
  on->fill({0, 0, 16, 16}, 0, Paint::picture(number, 0.25f, {0, 0}));  // from a smaller level
  on->fill({20, 0, 16, 16}, 0, Paint::picture(seen, 0.5f, {20, 0}, 0.5f));
  const support::Picture picture = finish();
  EXPECT_EQ(picture.at(8, 8)[0], 0);
  EXPECT_EQ(picture.at(8, 8)[1], 255);
  EXPECT_NEAR(picture.at(28, 8)[0], 128, 1);
  EXPECT_EQ(picture.at(28, 8)[1], 0);
}

TEST_F(canvas, refuses_a_target_it_cannot_draw_to) {
  EXPECT_TRUE(on->bind(makeTarget(8, 8, gpu::Format::rgba8), 8, 8).starts_with("canvas target: "));
  EXPECT_TRUE(on->end().starts_with("canvas frame: "));
  ASSERT_EQ(on->bind(target, width, height), "");
  on->begin(white);
  EXPECT_EQ(*finish().at(5, 5), 255);
}

TEST_F(canvas, a_picture_copied_by_another_thread_looks_as_one_that_the_canvas_copied) {
  constexpr int side = 64;
  std::vector<std::uint8_t> rgba;
  for (int i = 0; i < side * side; ++i)
    for (const int value : {i % side * 4, i / side * 4, 90, 255})
      rgba.push_back(static_cast<std::uint8_t>(value));
  gpu::Texture copied;
  std::thread([&] { copied = makePicture(support::gpuDevice(), rgba.data(), side, side); }).join();
  ASSERT_TRUE(copied);
  on->fill({0, 0, 40, 40}, 0, Paint::picture(on->addPicture(rgba.data(), side, side), 0.5f, {0, 0}));
  on->fill({80, 0, 40, 40}, 0, Paint::picture(on->addPicture(copied), 0.5f, {80, 0}));
  const support::Picture picture = finish();
  for (const auto& [x, y] : {std::pair{3, 3}, {30, 5}, {10, 28}}) {
    EXPECT_GT(*picture.at(x, y), 0) << x << ", " << y;
    for (int channel = 0; channel < 3; ++channel)
      EXPECT_EQ(picture.at(x, y)[channel], picture.at(x + 80, y)[channel]) << x << ", " << y;
  }
}
