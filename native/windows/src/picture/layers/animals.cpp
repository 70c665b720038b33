/*
 * Uploads the animated models of a stage's animals and picks anew for each frame which of them are
 * drawn. uploadAnimals makes the instance buffer and the clips by species and distance. After that
 * updateAnimals has chooseAnimals fill the sorted list and copies its places to the GPU, so entry
 * i of the list belongs to instance i of the buffer.
 */
#include "picture/layers/animals.h"

#include <algorithm>
#include <cmath>

#include "picture/models.h"

namespace pvw {

namespace {

constexpr std::size_t mostDrawn = 64;
constexpr float farthestM = 600;

std::vector<PrimitiveList> uploadClip(const UploadTarget& target, const pv::AnimalLod& lod,
                                      const std::vector<std::vector<pv::GLB::Mesh>>& clip) {
  std::vector<PrimitiveList> frames;
  for (const auto& meshes : clip) {
    frames.push_back(uploadModel(target.log, target.textures, *lod.model, meshes));
  }
  return frames;
}

// Takes the first level that reaches far enough, so the levels have to stand in rising order of
// maxM. With levels up to 50 and 200, a distance of 120 gets the second, and 400 gets it too, as
// the last one. The list must not be empty; uploadAnimals adds a species only together with a
// level.
const AnimalLevel& levelAt(const std::vector<AnimalLevel>& levels, float distance) {
  const auto level = std::ranges::find_if(levels, [&](const auto& l) { return l.maxM >= distance; });
  return level == levels.end() ? levels.back() : *level;
}

}  // namespace

void uploadAnimals(const UploadTarget& target) {
  const pv::SceneData& stage = *target.world.stage;
  Animals& animals = target.world.animals;
  if (stage.animals.empty() || stage.animalModels.empty()) return;
  // The buffer gets its full size once, so that a later choice of up to mostDrawn animals fits.
  animals.places.resize(mostDrawn);
  const platform::gpu::BufferDesc desc = {
      .name = "animal instances", .contents = platform::gpu::bytesOf(animals.places), .dynamic = true};
  if (!target.log.check(target.log.gpu.makeBuffer(desc, animals.instances), desc.name)) return;
  for (const auto& [species, lods] : stage.animalModels) {
    for (const pv::AnimalLod& lod : lods) {
      animals.species[species].push_back(
          {lod.maxM, uploadClip(target, lod, lod.walk), uploadClip(target, lod, lod.graze)});
    }
  }
}

void chooseAnimals(const pv::SceneData& stage, Animals& animals, pv::float3 camera, double seconds) {
  animals.drawn.clear();
  for (const pv::animals::Animal& animal : stage.animals) {
    const float distance =
        std::hypot(static_cast<float>(animal.x) - camera.x, static_cast<float>(animal.z) - camera.z);
    const auto levels = animals.species.find(animal.species);
    // Written as a negation so that a distance that is not a number is left out too.
    if (!(distance <= farthestM) || levels == animals.species.end()) continue;
    const AnimalLevel& level = levelAt(levels->second, distance);
    const pv::animals::Pose pose = pv::animals::poseAt(animal, seconds);
    const std::vector<PrimitiveList>& frames = pose.walking ? level.walk : level.graze;
    if (frames.empty()) continue;
    const int frame = pv::animals::clipFrame(pose.clipPhase, static_cast<int>(frames.size()));
    const pv::CardInstance place = {
        .position = {static_cast<float>(pose.x), static_cast<float>(pose.y), static_cast<float>(pose.z),
                     static_cast<float>(animal.scale)},
        .params = {static_cast<float>(pose.yaw), 0, 0, 0}};
    animals.drawn.push_back({frames[static_cast<std::size_t>(frame)], place, distance});
  }
  // Sorting has to come before the cut, or near animals could be dropped for far ones.
  std::ranges::sort(animals.drawn, {}, &DrawnAnimal::distance);
  if (animals.drawn.size() > mostDrawn) animals.drawn.resize(mostDrawn);
}

void updateAnimals(platform::gpu::Commands& commands, GpuWorld& world, pv::float3 camera, double seconds) {
  Animals& animals = world.animals;
  if (!animals.instances) return;
  chooseAnimals(*world.stage, animals, camera, seconds);
  // Places behind the last drawn animal keep older values; drawn.size() tells how many count.
  for (std::size_t i = 0; i < animals.drawn.size(); i++) animals.places[i] = animals.drawn[i].place;
  commands.write(animals.instances, platform::gpu::bytesOf(animals.places));
}

}  // namespace pvw
