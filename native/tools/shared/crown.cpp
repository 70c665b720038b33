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

// What one bough holds up to the light.
struct Mass {
  float3 at;
  float size = 0;
};

// Boughs of all lengths reach out on all sides, and the sky looks in between them: no crown is a ball.
std::vector<Mass> placeMasses(const Broadleaf& tree, Random& random) {
  const float low = tree.height * tree.crownFrom, half = tree.crownWidth * 0.5f;
  const int number = 10 + tree.lobes / 3;
  const float first = random.unit() * 2 * pi, sunny = random.unit() * 2 * pi;
  std::vector<Mass> masses;
  for (int i = 0; i < number; ++i) {
    const float up =
        pv::clamp01((static_cast<float>(i) + random.between(-1.0f, 2.0f)) / static_cast<float>(number));
    const float turn = first + 2.4f * static_cast<float>(i) + random.between(-0.6f, 0.6f);
    const float wide = half * outline(tree, up);
    const float size = random.between(0.20f, 0.42f) * (0.5f * half + 0.5f * wide);
    // One side had more room.
    const float reach = std::max(0.0f, wide * (0.95f + 0.16f * std::cos(turn - sunny)) - 0.6f * size) *
                        (i % 3 == 2 ? random.between(0.1f, 0.6f) : random.between(0.7f, 1.05f));
    const float top = 0.95f * tree.height - size * tree.boughHeight;
    masses.push_back({{std::cos(turn) * reach, pv::mix(low, top, up), std::sin(turn) * reach}, size});
  }
  return masses;
}

// Leaves want light: they stand on the outside of what their bough carries, and few below it.
std::vector<float3> placeSprays(const Broadleaf& tree, Random& random) {
  const std::vector<Mass> masses = placeMasses(tree, random);
  const int number = std::clamp(tree.lobes * 26, 60, 1700);
  float all = 0;
  for (const Mass& mass : masses) all += mass.size * mass.size;
  std::vector<float3> sprays;
  for (const Mass& mass : masses) {
    const int here = static_cast<int>(static_cast<float>(number) * mass.size * mass.size / all);
    for (int i = 0; i < here; ++i) {
      const float up = random.between(-0.6f, 1), turn = random.unit() * 2 * pi,
                  level = std::sqrt(1 - up * up);
      // A few twigs grew out of the shape.
      const float reach = mass.size * std::pow(random.unit(), 0.3f) * (random.chance(0.15f) ? 1.45f : 1.05f);
      const float3 at =
          mass.at + float3{std::cos(turn) * level, up * tree.boughHeight, std::sin(turn) * level} * reach;
      sprays.push_back({at.x, std::max(at.y, 0.02f * tree.height), at.z});
    }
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
