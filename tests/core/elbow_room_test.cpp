#include "pv/mp/elbow_room.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "support.h"

namespace {

using pv::mp::Neighbour;

// Elbows that touch part, wheels that overlap too, and who has room stays where he is. Who was drawn on the other side of
// the user than he rode on stayed within him for as long as both rode at one speed, and who came up from behind him stayed
// with his wheel in the user's.
TEST(elbow_room, nobodyTouchesAnother) {
  struct Row {
    const char* name;
    std::vector<Neighbour> bunch;  // the first is the user
    bool moves;
  };
  const Row rows[] = {{"side by side", {{100, 0}, {100.3f, 0.7f}}, true},
                      {"three abreast", {{100, 0}, {100.2f, 0.75f}, {100, -0.7f}}, true},
                      {"on one another's wheel", {{100, 0}, {101.8f, 0.1f}, {103.6f, 0}}, true},
                      {"in the same place", {{100, 0}, {100, 0}}, true},
                      {"drawn on the other side", {{100, 0.7f}, {100, 0, 0, 1}}, true},
                      {"come up from behind", {{100, 0}, {99.8f, 0.1f, -1.2f}}, true},
                      {"with room", {{100, 0}, {103, 0.2f}, {100, 1.1f}}, false}};
  support::forEachRow(rows, [](const Row& row) {
    std::vector<Neighbour> bunch = row.bunch;
    bunch[0].held = true;
    for (int i = 0; i < 200; ++i) pv::mp::makeElbowRoom(bunch, 0.05);
    EXPECT_EQ(bunch[0].ahead, 0);
    EXPECT_EQ(bunch[0].aside, 0);
    for (std::size_t i = 1; i < bunch.size(); ++i) {
      EXPECT_EQ(bunch[i].ahead != 0 || bunch[i].aside != 0, row.moves);
      for (std::size_t k = 0; k < i; ++k) {
        const Neighbour &a = bunch[i], &b = bunch[k];
        const float gap = std::fabs(a.distance + a.ahead - b.distance - b.ahead),
                    side = std::fabs(a.lateral + a.aside - b.lateral - b.aside);
        EXPECT_TRUE(gap > 2.2f || side > 0.9f) << i << " and " << k << ": " << gap << ", " << side;
      }
    }
  });
}

// Who overtook the user on his line kept his distance at first, and then darted aside at 2.5 m/s.
TEST(elbow_room, whoOvertakesPullsOutSmoothly) {
  constexpr float frame = 1 / 60.0f, faster = 1.5f;
  std::vector<Neighbour> both = {{.distance = 100, .held = true}, {.distance = 96, .lateral = 0.1f}};
  float fastest = 0;
  for (; both[1].distance < 104; both[1].distance += faster * frame) {
    const float before = both[1].aside;
    pv::mp::makeElbowRoom(both, frame);
    fastest = std::max(fastest, std::fabs(both[1].aside - before) / frame);
  }
  EXPECT_GT(fastest, 0);
  EXPECT_LT(fastest, 2);
}

}  // namespace
