#include "pv/stage/animals.h"

#include <cmath>
#include <numbers>

#include "support.h"

namespace {

using pv::animals::Animal;

TEST(animals, anElkPacesAndTurns) {
  Animal elk;
  elk.heading = std::numbers::pi / 2;  // along x
  elk.length = 11;
  elk.pause = 4;
  elk.scale = 1;
  elk.ground = {0, 1, 2, 3, 4};
  struct Row {
    const char* name;
    double seconds, along, turned;  // turned: in half turns from the path's direction
    bool walking;
  };
  const double most = 2.0 / 3;
  const Row rows[] = {
      {"turns at the start", 1.5, 0, 0.5, true},
      {"grazes", 3.5, 0, 0, false},
      {"walks out", 9, 5.5, 0, true},
      {"turns at the far end", 16, 11, most * most * (3 - 2 * most), true},
      {"walks back", 27, 1.1, 1, true},
      {"a cycle later", 28 + 27, 1.1, 1, true},
  };
  support::forEachRow(rows, [&](const Row& row) {
    const auto pose = pv::animals::poseAt(elk, row.seconds);
    EXPECT_NEAR(pose.x, row.along, 1e-9);
    EXPECT_NEAR(pose.z, 0, 1e-9);
    EXPECT_NEAR(pose.yaw, elk.heading + row.turned * std::numbers::pi, 1e-9);
    EXPECT_EQ(pose.walking, row.walking);
    // Uphill the rear foot is the lower one, whose ground begins the reach before the path.
    EXPECT_NEAR(pose.y, row.along / 13 * 4, 1e-9);
  });
  EXPECT_NEAR(pv::animals::poseAt(elk, 9).clipPhase, 0.5, 1e-9);
  elk.length = 0.49;
  EXPECT_EQ(pv::animals::poseAt(elk, 9).x, 0);
}

TEST(animals, rowsOfUnknownSpeciesAreSkipped) {
  std::vector<float> rows(6 * 16 + 15);
  const float species[] = {3.5f, -0.4f, 2.5f, -1, NAN, 1e30f};
  for (std::size_t i = 0; i < 6; ++i) rows[16 * i] = species[i], rows[16 * i + 1] = static_cast<float>(i);
  std::string read;
  for (const Animal& animal : pv::animals::readRows(rows)) {
    read += std::to_string(static_cast<int>(animal.x)) + ":" + std::to_string(animal.species) + " ";
  }
  EXPECT_EQ(read, "1:0 2:3 4:0 ");
}

TEST(animals, aClipsFramesStayInside) {
  EXPECT_EQ(pv::animals::clipFrame(0.999, 8), 7);
  EXPECT_EQ(pv::animals::clipFrame(1, 8), 7);
  EXPECT_EQ(pv::animals::clipFrame(0.5, 0), 0);
}

}  // namespace
