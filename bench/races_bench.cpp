/*
 * Compares one tick of RaceSim with one Box2D step for the same number of riders or boxes. Both
 * sides first run 2000 untimed steps, so the loop measures a field that has settled rather than
 * its start.
 */
#include <benchmark/benchmark.h>
#include <box2d/box2d.h>

#include <cmath>

#include "pv/races/sim.h"

// A tick of a race beside a step of a physics engine with as many boxes in a lane of the same width.
namespace {

constexpr int riders = 15;

void race(benchmark::State& state) {
  // Sized before the loop, because field keeps pointers into it and growth would move the
  // personas.
  std::vector<pv::races::Persona> cast(riders);
  std::vector<const pv::races::Persona*> field;
  for (int i = 0; i < riders; ++i) {
    cast[static_cast<std::size_t>(i)].id = "rider-" + std::to_string(i);
    cast[static_cast<std::size_t>(i)].attackRate = i % 4;
    field.push_back(&cast[static_cast<std::size_t>(i)]);
  }
  // Heights zigzag between 30 and 0 with a slope of 3 in 100: 30 at 0, 15 at 500, 0 at 1000, and
  // 30 again at 2000.
  const auto heights = [](double at) { return 3 * std::abs(std::fmod(at, 2000) - 1000) / 100; };
  const auto course = pv::races::buildCourseProfile(4e6, heights);
  pv::races::RaceSim sim(field, 1, course, {}, {});
  for (int i = 0; i < 2000; ++i) sim.tick({});  // the bunch has formed
  for (auto _ : state) sim.tick({});
}

void boxes(benchmark::State& state) {
  b2World world({0, 0});
  b2BodyDef still;
  b2Body* walls = world.CreateBody(&still);
  for (const float side : {-2.2f, 2.2f}) {
    b2EdgeShape wall;
    wall.SetTwoSided({-100, side}, {4e6f, side});
    walls->CreateFixture(&wall, 0);
  }
  std::vector<b2Body*> bodies;
  for (int i = 0; i < riders; ++i) {
    b2BodyDef body;
    body.type = b2_dynamicBody;
    // Rows of three, 2.5 apart: box 4 starts at x -2.5, y 0, in the middle of the second row.
    body.position.Set(-2.5f * static_cast<float>(i / 3), static_cast<float>(i % 3 - 1) * 0.9f);
    bodies.push_back(world.CreateBody(&body));
    b2PolygonShape box;
    box.SetAsBox(0.9f, 0.3f);
    bodies.back()->CreateFixture(&box, 80);
  }
  const auto step = [&] {
    for (std::size_t i = 0; i < bodies.size(); ++i) {
      // Target speeds run from 10 to 10.4, so faster boxes press on slower ones and the solver has
      // contacts to work on.
      const float speed = 10 + 0.1f * static_cast<float>(i % 5);
      bodies[i]->ApplyForceToCenter({(speed - bodies[i]->GetLinearVelocity().x) * 80, 0}, true);
    }
    world.Step(0.25f, 8, 3);
  };
  for (int i = 0; i < 2000; ++i) step();
  for (auto _ : state) step();
}

BENCHMARK(race)->Name("race_tick/ours");
BENCHMARK(boxes)->Name("race_tick/box2d");

}  // namespace
