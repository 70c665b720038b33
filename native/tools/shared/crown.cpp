#include "shared/crown.h"

#include <algorithm>
#include <cmath>

namespace trees {
namespace {
using pv::float3;
using tools::Random;

constexpr float pi = 3.14159265f;

// Half the crown's width at a share of its height, as a share of its widest.
float outline(const Broadleaf& tree, float up) {
  const float away =
      up < tree.widest ? 0.94f * (tree.widest - up) / tree.widest : (up - tree.widest) / (1 - tree.widest);
  return std::sqrt(std::max(0.02f, 1 - std::pow(away, tree.round)));
}

// Leaves want light: they stand along the crown's outline, in clumps of all sizes with gaps between them.
std::vector<float3> placeSprays(const Broadleaf& tree, Random& random) {
  const float low = tree.height * tree.crownFrom, crown = tree.height - low, half = tree.crownWidth * 0.5f;
  const int number = std::clamp(tree.lobes * 26, 60, 1700);
  const std::uint32_t face = random.next() % 100000;
  const auto noise = [&](float a, float b, float cells, std::uint32_t seed) {
    return tools::valueNoise(a / half * cells + 40, b / half * cells + 40, face + seed);
  };
  const float open = 0.93f + 0.16f * tree.airy;
  std::vector<float3> sprays;
  for (int tries = 0; static_cast<int>(sprays.size()) < number && tries < 20 * number; ++tries) {
    const float up = random.unit(), turn = random.unit() * 2 * pi, across = std::cos(turn),
                near = std::sin(turn);
    // No crown is round: one side had more light, and boughs of all lengths reach out of it.
    const float lump = 0.42f + 0.31f * tools::valueNoise(1.2 * across + 9, 1.2 * near + 2.4 * up, face) +
                       0.34f * tools::valueNoise(2.7 * across + 9, 2.7 * near + 6 * up, face + 1);
    const float reach = half * outline(tree, up) * lump * std::pow(random.unit(), 0.36f);
    const float3 at = {across * reach, std::max(low + crown * up * 0.91f, 0.02f * tree.height), near * reach};
    // Three views of one cloud: gaps go through it from all sides.
    const float y = at.y / tree.boughHeight;
    const float cloud = noise(at.x, y, 2.7f, 2) + noise(at.z, y, 2.7f, 3) +
                        0.6f * noise(at.x, at.z, 2.6f, 4) + 0.4f * noise(at.x + at.z, y, 7, 5);
    if (cloud > 1.5f * open + random.between(-0.12f, 0.12f)) sprays.push_back(at);
  }
  return sprays;
}

// Each spray is reached from the wood that is nearest, unless the way from the foot there is long already: so boughs,
// branches and twigs come about by themselves.
class Growth {
 public:
  Growth(const Broadleaf& tree, const std::vector<float3>& sprays)
      : step_(0.05f * tree.height), wanted_(sprays), best_(sprays.size()), carries_(sprays.size(), false) {
    const float low = tree.height * std::max(tree.crownFrom, 0.02f);
    const float top = low + (tree.height - low) * tree.leader;
    for (float y = step_ * 0.5f; y < top; y += step_, ++stem)
      add({tree.lean * std::sin(2.4f * y / tree.height), y, 0}, static_cast<int>(wood.size()) - 1,
          y < 0.8f * low ? Bears::nothing : Bears::boughs);
  }

  void reachAll(Random& random) {
    for (std::size_t left = wanted_.size(); left > 0; --left) {
      std::size_t next = 0;
      float least = 1e30f;
      for (std::size_t i = 0; i < wanted_.size(); ++i)
        if (!carries_[i] && best_[i].cost < least) least = best_[i].cost, next = i;
      carries_[next] = true;
      grow(next, random);
    }
  }

  std::vector<Shoot> wood;
  std::size_t stem = 0;

 private:
  enum class Bears { nothing, boughs };
  struct Offer {
    float cost = 1e29f;
    int from = 0;
  };

  void grow(std::size_t spray, Random& random) {
    int from = best_[spray].from;
    const float3 root = wood[static_cast<std::size_t>(from)].at, way = wanted_[spray] - root;
    const int parts = std::max(1, static_cast<int>(pv::length(way) / step_));
    for (int k = 1; k <= parts; ++k) {
      const float t = static_cast<float>(k) / static_cast<float>(parts), bend = t * (1 - t);
      // Boughs leave the stem steeply and lie down under their weight.
      const float3 at = root + way * t +
                        float3{random.between(-1, 1), 0, random.between(-1, 1)} * (0.5f * bend * step_) +
                        float3{0, 0.35f * bend * std::hypot(way.x, way.z), 0};
      from = add(at, from, Bears::boughs);
    }
  }

  int add(float3 at, int from, Bears bears) {
    const auto number = static_cast<int>(wood.size());
    const float far = from < 0 ? 0
                               : far_[static_cast<std::size_t>(from)] +
                                     pv::length(at - wood[static_cast<std::size_t>(from)].at);
    wood.push_back({at, from, 0});
    far_.push_back(far);
    if (bears == Bears::nothing) return number;
    for (std::size_t i = 0; i < wanted_.size(); ++i) {
      if (carries_[i]) continue;
      const float3 way = wanted_[i] - at;
      const float cost = pv::length(way) + 0.32f * far + 0.7f * std::max(-way.y, 0.0f);  // nothing grows down
      if (cost < best_[i].cost) best_[i] = {cost, number};
    }
    return number;
  }

  float step_;
  const std::vector<float3>& wanted_;
  std::vector<Offer> best_;
  std::vector<bool> carries_;
  std::vector<float> far_;  // from the foot, along the wood
};

// A bough is as thick as all that it carries together.
void thicken(std::vector<Shoot>& wood, float foot) {
  std::vector<float> carried(wood.size(), 1);
  for (std::size_t i = wood.size(); i-- > 0;)
    if (wood[i].from >= 0) carried[static_cast<std::size_t>(wood[i].from)] += carried[i];
  for (std::size_t i = 0; i < wood.size(); ++i)
    wood[i].radius = foot * std::pow(carried[i] / carried[0], 0.52f);
}
}  // namespace

Crown growCrown(const Broadleaf& tree, Random& random) {
  Crown crown;
  crown.sprays = placeSprays(tree, random);
  Growth growth(tree, crown.sprays);
  growth.reachAll(random);
  crown.wood = std::move(growth.wood);
  crown.stem = growth.stem;
  thicken(crown.wood, tree.trunkWidth * tree.height);
  crown.spray = 1.35f * tree.crownWidth / std::sqrt(static_cast<float>(crown.sprays.size()));
  return crown;
}

}  // namespace trees
