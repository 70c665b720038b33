/*
 * Checks which animals chooseAnimals puts into drawn, in what order, and which frame each gets for
 * its distance.
 */
#include "picture/layers/animals.h"

#include "support.h"

namespace {

// Every call makes a new empty list, so frames are told apart by their pointers.
pvw::PrimitiveList frame() {
  return std::make_shared<const std::vector<pvw::GpuPrimitive>>();
}

TEST(animals_layer, theNearestAreDrawnAsTheirDistanceAsks) {
  constexpr std::int32_t elk = 1, goat = 2, bear = 3;
  pv::SceneData stage;
  const auto stand = [&](std::int32_t species, double x) {
    pv::animals::Animal animal;
    animal.species = species;
    animal.x = x;
    stage.animals.push_back(animal);
  };
  // Added farthest first, so the order checked below has to come from sorting.
  for (int i = 99; i >= 0; --i) stand(elk, 1 + 5 * i);
  stand(goat, 600);
  stand(goat, 600.5);  // too far
  stand(bear, 2);      // no model

  pvw::Animals animals;
  const auto close = frame(), middle = frame(), walking = frame();
  animals.species[elk] = {{80, {walking}, {close}}, {250, {walking}, {middle}}};
  animals.species[goat] = {{600, {walking}, {}}};  // cannot stand still
  pvw::chooseAnimals(stage, animals, {}, 0);
  // Of 100 elk the nearest 64 are kept, the last at 1 + 5 * 63 = 316. That is beyond 250, and the
  // last level still serves it.
  ASSERT_EQ(animals.drawn.size(), 64u);
  for (std::size_t i = 0; i < animals.drawn.size(); ++i) {
    EXPECT_FLOAT_EQ(animals.drawn[i].place.position.x, 1 + 5 * static_cast<float>(i));
    EXPECT_EQ(animals.drawn[i].frame, animals.drawn[i].distance <= 80 ? close : middle);
  }

  animals.species.erase(elk);
  animals.species[goat][0].graze = {middle};
  pvw::chooseAnimals(stage, animals, {}, 0);
  ASSERT_EQ(animals.drawn.size(), 1u);
  EXPECT_EQ(animals.drawn[0].distance, 600);
}

}  // namespace
