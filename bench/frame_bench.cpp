// What a frame of a ride costs the thread that records it. The picture is tiny, so that drawing it doesn't
// count.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <cstring>
#include <map>

#include "gpu/objects.h"
#include "picture/renderer.h"
#include "program/renderer_setup.h"
#include "pv/base/text.h"
#include "pv/route/gpx_import.h"
#include "pv/stage/road_stage.h"
#include "pv/world/files.h"
#include "ride/company.h"

using namespace platform::gpu;

namespace {

// A winding road through hills, heading east.
std::string gpxOfRoad(double km) {
  // A point every 25 m, so 5 km make 200 points. A degree of longitude is about 78,700 m at 45
  // degrees north, which turns x into degrees.
  std::string text = "<gpx><trk><name>Bench</name><trkseg>";
  for (double x = 0; x < km * 1000; x += 25) {
    text += pv::formatString("<trkpt lat=\"%.7f\" lon=\"%.7f\"><ele>%.1f</ele></trkpt>",
                             45 + 0.002 * std::sin(x / 400), 7 + x / 78'700, 400 + 30 * std::sin(x / 900));
  }
  return text + "</trkseg></trk></gpx>";
}

// A renderer with one road loaded and a ride on it. The constructor does all the slow work, so
// that frame can be called again and again.
struct Riding {
  pvw::Device device;
  std::unique_ptr<pvw::Renderer> renderer;
  Commands commands;
  pv::Ride ride;
  pvw::Company nobody;
  const pvw::PictureSwitches switches = pvw::pictureSwitches({});

  explicit Riding(double km) {
    pv::FolderFiles files("");
    if (!pvw::createDevice(device, true, false)) std::abort();
    renderer = std::make_unique<pvw::Renderer>(device);
    commands = Commands(device.gpu, "bench");
    const auto route = pv::importGpxRoute(gpxOfRoad(km), "");
    const pv::Json look = pv::readJsonFile("assets/looks/gpx-ribbon.json");
    // The calls run in this order and the first that fails ends the program, since there would be
    // nothing to measure.
    if (!renderer->createPipelines() || !renderer->setOutputSize(64, 36) ||
        !renderer->uploadWorld(pv::buildRouteStage(route, look), files, "", nullptr)) {
      std::abort();
    }
    // Halfway along the road, 2,500 m on one of 5 km, so that there is road both behind and ahead
    // at any length.
    ride.distanceM = km * 500;
    // One frame is drawn right away, so that what is prepared on first use isn't counted in the
    // measured ones.
    frame();
  }

  // Seconds of this thread, without waiting for the picture.
  double frame() {
    const auto start = std::chrono::steady_clock::now();
    pvw::stepRide(ride, nobody, renderer->world.stage->roadLine, 1.0 / 60);
    renderer->renderAlone(commands, ride, switches, 1.0 / 60);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    // Waits only after the clock has been read. The next frame then starts with an idle device,
    // and the wait is in nobody's time.
    if (commands.finish()) std::abort();
    return taken.count();
  }

  // Adds up the draws of all passes, which is the number the plain Vulkan benchmark repeats.
  std::uint32_t draws() const {
    int sum = 0;
    for (const auto& [name, pass] : renderer->drawStats) sum += pass.draws;
    return static_cast<std::uint32_t>(sum);
  }
};

// Kept for all repetitions: a long road takes longer to build than to measure.
Riding& ridingOn(int km) {
  // A map keeps its entries where they are when others are added, so the references handed out
  // stay valid. The second km goes to the constructor, which runs only if that length is new.
  static std::map<int, Riding> roads;
  return roads.try_emplace(km, km).first->second;
}

// The time comes from frame itself, so the benchmarks registered for it use manual time.
void ours(benchmark::State& state, int km) {
  Riding& riding = ridingOn(km);
  for (auto _ : state) state.SetIterationTime(riding.frame());
  state.counters["draws"] = riding.draws();
}

// As many draws of the same land, each with constants of its own, recorded and thrown away.
void vulkan(benchmark::State& state) {
  // Pipeline, meshes and draw count are borrowed from the 5 km road, the one shortRoad measures.
  Riding& riding = ridingOn(5);
  Core& core = *riding.device.gpu.core();
  const PipelineObject& pipeline = pipelineOf(riding.renderer->pipelines.terrain);
  const pvw::Targets& targets = riding.renderer->targets;
  VkPipeline variant = VK_NULL_HANDLE;
  Range memory;
  VkCommandPool pool = VK_NULL_HANDLE;
  std::array<VkCommandBuffer, 1> buffers = {};
  const std::uint32_t draws = riding.draws();
  // Draw i keeps its constants at byte i * 128, so draw 3 starts at 384. A block must not be
  // larger than this step, and the step must suit the device's alignment for uniform buffers.
  constexpr std::uint64_t step = 128;
  // A pipeline in Vulkan is tied to the formats and the sample count it draws to, so the variant
  // is chosen by those of the renderer's targets.
  const TargetFormats formats = {Format::bgra8Srgb, Format::depth32,
                                 static_cast<std::uint32_t>(targets.msaaSamples)};
  if (pipeline.variant(formats, variant) ||
      core.memory.takeBuffer(draws * step, MemoryKind::upload, memory) != VK_SUCCESS ||
      makeCommandPool(core, pool, buffers) != VK_SUCCESS) {
    return state.SkipWithError("no device");
  }
  const std::vector<pvw::LandMesh>& land = riding.renderer->world.ribbon;
  const VkCommandBuffer commands = buffers[0];
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    // Resetting the pool makes its buffer ready to be recorded again. That is allowed without
    // waiting because the buffer is never submitted.
    vkResetCommandPool(core.device, pool, 0);
    if (beginCommands(commands) != VK_SUCCESS) break;
    vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, variant);
    for (std::uint32_t i = 0; i < draws; ++i) {
      // Goes round the meshes when there are more draws than pieces of land: with 12 pieces, draw
      // 13 takes number 1. There has to be at least one.
      const pvw::LandMesh& mesh = land[i % land.size()];
      const pv::DrawUniforms block = {
          .a = {static_cast<float>(i), 0, 0, 0}, .b = {}, .tint = {}, .c = {}, .e = {}};
      std::memcpy(memory.mapped + i * step, &block, sizeof block);
      // The mapped pointer already starts at this range, but the descriptor counts from the start
      // of the whole buffer, hence the added offset.
      const VkDescriptorBufferInfo buffer = {memory.buffer, memory.offset + i * step, sizeof block};
      VkWriteDescriptorSet write = {VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET};
      write.dstBinding = 2;
      write.descriptorCount = 1;
      write.descriptorType = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
      write.pBufferInfo = &buffer;
      // The descriptor is written into the command buffer itself, so no descriptor sets have to be
      // allocated for the draws.
      core.pushDescriptors(commands, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline.bindings->pipeline, 0, 1,
                           &write);
      for (std::uint32_t stream = 0; stream < mesh.streamCount; ++stream) {
        const BufferObject& vertices = bufferOf(mesh.streams[stream]);
        vkCmdBindVertexBuffers(commands, stream, 1, &vertices.buffer, &vertices.offset);
      }
      const BufferObject& indices = bufferOf(mesh.indices);
      // The index type must match how the buffer was filled, or the indices would be read in the
      // wrong width.
      const bool wide = indices.use == BufferUse::indices32;
      vkCmdBindIndexBuffer(commands, indices.buffer, indices.offset,
                           wide ? VK_INDEX_TYPE_UINT32 : VK_INDEX_TYPE_UINT16);
      vkCmdDrawIndexed(commands, mesh.indexCount, 1, 0, 0, 0);
    }
    vkEndCommandBuffer(commands);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(taken.count());
  }
  // The pool and the memory live through all iterations and are handed back together once the loop
  // is over.
  core.passage.retire({pool}, memory);
}

void longRoad(benchmark::State& state) {
  ours(state, 80);
}
void middleRoad(benchmark::State& state) {
  ours(state, 20);
}
void shortRoad(benchmark::State& state) {
  ours(state, 5);
}

// With manual time only what SetIterationTime is given counts, so the waiting in frame is left
// out.
BENCHMARK(shortRoad)->Name("frame_recording/ours")->UseManualTime()->Iterations(20);
BENCHMARK(vulkan)->Name("frame_recording/vulkan")->UseManualTime()->Iterations(20);
// A frame must not cost more because the road is long.
BENCHMARK(middleRoad)->Name("frame_on_20_km/ours")->UseManualTime()->Iterations(20);
// The short road is measured again under this name, to stand as the yardstick beside the longer
// one.
BENCHMARK(shortRoad)->Name("frame_on_20_km/5 km")->UseManualTime()->Iterations(20);
BENCHMARK(longRoad)->Name("frame_on_80_km/ours")->UseManualTime()->Iterations(20);
BENCHMARK(shortRoad)->Name("frame_on_80_km/5 km")->UseManualTime()->Iterations(20);

}  // namespace
