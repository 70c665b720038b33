/*
 * Places birds along a road and works out their wing and body corners for any moment. buildBirds
 * puts soaring birds over climbs and flocks across the road, then makes one mesh from their shapes
 * at time 0. birdPositions computes the same corners for a later time, in the same order of birds
 * and corners, so its output can replace the positions of that mesh. Nothing is random: placement
 * hangs on seeds taken from bird numbers and road distances, and movement on time alone.
 */
#include "pv/stage/birds.h"

#include <array>
#include <cmath>
#include <numbers>

#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"

namespace pv {

namespace {

constexpr std::size_t mostSoaring = 12;
// Checked before a flock is added and not within it, so a last flock of four can take 39 birds to
// 43.
constexpr std::size_t enoughBirds = 40;
constexpr std::size_t verticesABird = 8;

// --- chance ---

// The sine that places the birds. Never change it: math libraries differ in the last digit of large
// arguments, and that digit decides where a bird flies.
float placingSine(float angle) {
  constexpr double turn = 2 * std::numbers::pi;
  // Taking off whole turns leaves an angle between -pi and pi, where the series below converges
  // quickly.
  const double x = angle - turn * std::nearbyint(angle / turn);
  double term = x;
  double sum = x;
  for (int n = 2; n <= 26; n += 2) {
    // Each pass makes the next term of the sine's Taylor series from the last one, up to the 27th
    // power. Only basic arithmetic is used, not the library's sine.
    term *= -x * x / (n * (n + 1));
    sum += term;
  }
  return static_cast<float>(sum);
}

// 0 to 1, the same for the same seed: a bird's number or a distance along the road.
float chance(float seed) {
  const float value = placingSine(seed * 127.1f + 311.7f) * 43758.547f;
  return value - std::floor(value);
}

// --- placing ---

float3 roadHeading(const RouteLine& line, float distance) {
  // The direction between points 4 before and 4 behind the spot, which evens out small kinks in
  // the road.
  return levelDirection(line.pointAt(distance - 4), line.pointAt(distance + 4));
}

Bird soaringBird(const RouteLine& line, const RoadClimb& climb, float i) {
  // Between 62 and 82 percent of the way up: a climb from 1000 to 2000 has its bird between 1620
  // and 1820.
  const float at = climb.start + (0.62f + 0.2f * chance(i + 0.5f)) * (climb.summit - climb.start);
  const float3 road = line.pointAt(at);
  const float3 heading = roadHeading(line, at);
  // Between 45 and 85 to one side of the road; the sign picks the side.
  const float aside = (45 + 40 * chance(i + 7.7f)) * (chance(i + 3.1f) < 0.5f ? -1.0f : 1.0f);
  Bird bird;
  bird.soaring = true;
  bird.centre = {road.x - aside * heading.z, road.y + 55 + 35 * chance(i + 5.5f), road.z + aside * heading.x};
  bird.radius = 38 + 30 * chance(i + 1.3f);
  bird.scale = 2.3f + 0.5f * chance(i + 2.9f);
  // For a soaring bird the rate is an angle per second. Dividing by the radius keeps the flying
  // speed at 9.5 on small and large circles alike, and the sign sets the direction round.
  bird.rate = (chance(i + 9.1f) < 0.5f ? -9.5f : 9.5f) / bird.radius;
  bird.phase = 6.28f * chance(i + 4.4f);
  return bird;
}

void addFlock(std::vector<Bird>& birds, const RouteLine& line, float at) {
  const float3 road = line.pointAt(at);
  const float3 heading = roadHeading(line, at);
  // Gives 2, 3 or 4 birds: chance stays below 1, so the product stays below 2.99.
  const int count = 2 + static_cast<int>(2.99f * chance(at + 1.7f));
  const float across = chance(at + 8.3f) < 0.5f ? -1.0f : 1.0f;
  const float tilt = 0.9f * (chance(at + 2.2f) - 0.5f);
  for (int i = 0; i < count; ++i) {
    const auto k = static_cast<float>(i);
    Bird bird;
    bird.centre = road + heading * (3.5f * k) + float3{0, 9 + 7 * chance(at + 5) + 1.1f * k, 0};
    // Flies square across the road, to the side that across picks, with up to 0.45 of the road's
    // direction mixed in. That turns the path by at most about 24 degrees.
    bird.heading = std::atan2(tilt * heading.z - across * heading.x, tilt * heading.x + across * heading.z);
    // For a flock the rate is a distance per second and the phase a time in seconds, unlike the
    // angles of a soaring bird. The seeds leave out k, so the whole flock shares one speed and
    // stays together; only 0.35 seconds of phase separate neighbours.
    bird.rate = 11 + 3 * chance(at + 6);
    bird.phase = 60 * chance(at + 3.3f) + 0.35f * k;
    bird.scale = 0.85f + 0.3f * chance(k + at);
    bird.halfPath = 170;
    birds.push_back(bird);
  }
}

// --- moving ---

// Where a bird is, which way it flies and what its wings do.
struct Pose {
  float3 body;
  float3 forward;
  float roll = 0;
  float flap = 0;
};

Pose soaringPose(const Bird& bird, float time) {
  const float angle = bird.rate * time + bird.phase;
  const float side = bird.rate < 0 ? -1.0f : 1.0f;
  const float rise = 4 * std::sin(bird.phase + 0.11f * time);
  return {bird.centre + float3{bird.radius * std::cos(angle), rise, bird.radius * std::sin(angle)},
          float3{-std::sin(angle), 0, std::cos(angle)} * side, 0.35f * side,
          0.1f + 0.015f * std::sin(bird.phase + 0.9f * time)};
}

Pose flockPose(const Bird& bird, float time) {
  constexpr float outOfSight = 4000;
  // With a halfPath of 170 the cycle is 1020 long. The first 340 lead across the road, from 170
  // before the centre to 170 beyond it; for the other 680 the bird is lowered out of sight. At a
  // rate of 11 it shows for about 31 of every 93 seconds.
  const float way = std::fmod(bird.rate * (time + bird.phase), 6 * bird.halfPath);
  const float3 forward = {std::cos(bird.heading), 0, std::sin(bird.heading)};
  float3 body = bird.centre + forward * (way - bird.halfPath);
  body.y += 0.7f * std::sin(9 * bird.phase + 1.3f * time);
  if (way > 2 * bird.halfPath) body.y -= outOfSight;
  return {body, forward, 0, 0.34f * std::sin(20 * bird.phase + 2 * std::numbers::pi_v<float> * 3.4f * time)};
}

// --- the shape, in units of a bird's scale ---

struct Corner {
  float side, flaps, forward;  // flaps: how far it moves with the wing tips
};
// The wing tips lie 1 apart, so a bird's scale is its wingspan. The order matters: triangles
// refers to these corners by index, and birdPositions writes them in this order.
constexpr std::array<Corner, verticesABird> corners = {{{0, 0, 0.3f},
                                                        {-0.09f, 0, -0.46f},
                                                        {0.09f, 0, -0.46f},
                                                        {-0.5f, 1, -0.04f},
                                                        {0.5f, 1, -0.04f},
                                                        {-0.24f, 0.4f, -0.21f},
                                                        {0.24f, 0.4f, -0.21f},
                                                        {0, 0, -0.14f}}};
constexpr std::array<std::array<std::uint32_t, 3>, 5> triangles = {
    {{0, 3, 5}, {0, 5, 7}, {0, 6, 4}, {0, 7, 6}, {7, 1, 2}}};

void addShape(MeshBuilder& mesh, const Bird& bird, const float* positions) {
  const VertexColour body = bird.soaring ? VertexColour{74, 56, 40} : VertexColour{46, 44, 44};
  const VertexColour tip = bird.soaring ? VertexColour{38, 30, 24} : VertexColour{28, 28, 30};
  const std::uint32_t first = mesh.vertexCount();
  for (std::size_t i = 0; i < verticesABird; ++i) {
    const float* p = positions + 3 * i;
    // Only the two wing tips flap fully, so the comparison with 1 gives them the darker colour.
    // The normals point straight up and do not follow the wings.
    mesh.add({p[0], p[1], p[2]}, {0, 1, 0}, corners[i].flaps == 1 ? tip : body);
  }
  for (const auto& [a, b, c] : triangles) mesh.triangle(first + a, first + b, first + c);
}

}  // namespace

void buildBirds(SceneData& scene, const std::vector<RoadClimb>& climbs) {
  const RouteLine& line = scene.roadLine;
  const float end = line.length();
  scene.birds.clear();
  scene.birdMeshes.clear();
  if (end < 200) return;

  for (const RoadClimb& climb : climbs) {
    if (scene.birds.size() == mostSoaring) break;
    // Takes climbs longer than 400 whose summit lies on the road, with 1 to spare for rounding.
    // Written as a negation, it also skips climbs with NaN in them.
    if (!(climb.summit > climb.start + 400 && climb.summit <= end + 1)) continue;
    // The seed is the number of birds so far, so a skipped climb uses up no number.
    scene.birds.push_back(soaringBird(line, climb, static_cast<float>(scene.birds.size())));
  }
  if (end >= 1500) {
    // The first flock comes 900 to 2300 along, the next ones 2200 to 4800 apart, and none in the
    // last 300.
    for (float at = 900 + 1400 * chance(end); at < end - 300 && scene.birds.size() < enoughBirds;
         at += 2200 + 2600 * chance(at)) {
      addFlock(scene.birds, line, at);
    }
  }

  std::vector<float> positions;
  birdPositions(scene, 0, positions);
  MeshBuilder mesh;
  for (std::size_t i = 0; i < scene.birds.size(); ++i) {
    addShape(mesh, scene.birds[i], &positions[3 * verticesABird * i]);
  }
  if (auto made = mesh.finish("birds")) scene.birdMeshes.push_back(std::move(*made));
}

void birdPositions(const SceneData& scene, double time, std::vector<float>& positions) {
  constexpr double repeatSeconds = 36000;  // so that single precision goes on being enough
  // The remainder is taken in double, before the narrowing to float. Every ten hours the time
  // starts again at 0, and the birds jump to their places of that moment.
  const auto now = static_cast<float>(std::fmod(time, repeatSeconds));
  positions.resize(3 * verticesABird * scene.birds.size());
  float* out = positions.data();
  for (const Bird& bird : scene.birds) {
    const Pose pose = bird.soaring ? soaringPose(bird, now) : flockPose(bird, now);
    const float3 side = {-pose.forward.z, 0, pose.forward.x};
    const float3 origin = pose.body + scene.origin;
    const float c = std::cos(pose.roll), s = std::sin(pose.roll);
    for (const Corner& corner : corners) {
      // Wing corners are lifted in proportion to flaps, then the cross-section is turned by the
      // roll. Corners with flaps 0 keep to the body's plane.
      const float rise = corner.flaps * pose.flap;
      const float3 point = origin + side * ((corner.side * c - rise * s) * bird.scale) +
                           float3{0, (corner.side * s + rise * c) * bird.scale, 0} +
                           pose.forward * (corner.forward * bird.scale);
      *out++ = point.x;
      *out++ = point.y;
      *out++ = point.z;
    }
  }
}

}  // namespace pv
