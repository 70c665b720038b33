/*
 * Times two jobs on the cyclist model. The first opens the .glb from memory and reads its
 * accessors as floats, beside tinygltf. The second computes the joint palette for one frame in
 * three ways: from the rig, through remotePosePalette, and from the clip. Loading from disk and
 * the rig map are done before the timed loops of the poses.
 */
#include <benchmark/benchmark.h>

#define TINYGLTF_IMPLEMENTATION
#define TINYGLTF_NO_STB_IMAGE
#define TINYGLTF_NO_STB_IMAGE_WRITE
#define TINYGLTF_NO_EXTERNAL_IMAGE
#include <tiny_gltf.h>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/rider/model.h"

// The rider that lies beside the program.
namespace {

std::string asset(const char* name) {
  return pv::joinPath(platform::exeDir(), "assets", name);
}

const pv::Bytes& riderFile() {
  // Read once and kept, so later iterations parse from memory. Without the file there is nothing
  // to measure, and the program aborts.
  static const pv::Bytes bytes = [] {
    pv::Bytes read;
    if (!pv::readFile(asset("cyclist.glb"), read)) std::abort();
    return read;
  }();
  return bytes;
}

// --- opening the file and reading all its numbers ---

void readOurs(benchmark::State& state) {
  for (auto _ : state) {
    const auto model = pv::GLB::fromBytes(riderFile());
    const auto count = static_cast<std::int32_t>(model->json()["accessors"].size());
    for (std::int32_t i = 0; i < count; ++i) benchmark::DoNotOptimize(model->floats(i));
  }
}
BENCHMARK(readOurs)->Name("glb_read/ours");

// It opens the file only; the loop takes the numbers out of its buffer as floats too.
void readTiny(benchmark::State& state) {
  for (auto _ : state) {
    tinygltf::Model model;
    tinygltf::TinyGLTF loader;
    std::string error, warning;
    // Accepts pictures without decoding them. tinygltf's own decoder is compiled out above, and
    // the figure is about numbers only.
    loader.SetImageLoader([](tinygltf::Image*, int, std::string*, std::string*, int, int,
                             const unsigned char*, int, void*) { return true; },
                          nullptr);
    if (!loader.LoadBinaryFromMemory(&model, &error, &warning, riderFile().data(),
                                     static_cast<unsigned>(riderFile().size())))
      std::abort();
    for (const tinygltf::Accessor& accessor : model.accessors) {
      // Relies on each accessor having a buffer view and on the numbers lying in the first buffer,
      // where a .glb keeps its binary chunk.
      const tinygltf::BufferView& view = model.bufferViews[static_cast<std::size_t>(accessor.bufferView)];
      // ByteStride falls back to the packed element size when the view gives no stride, so the
      // loop below serves interleaved and packed data alike.
      const int stride = accessor.ByteStride(view),
                size = tinygltf::GetComponentSizeInBytes(static_cast<std::uint32_t>(accessor.componentType));
      const unsigned char* from = model.buffers[0].data.data() + view.byteOffset + accessor.byteOffset;
      const int components = tinygltf::GetNumComponentsInType(static_cast<std::uint32_t>(accessor.type));
      std::vector<float> out;
      out.reserve(accessor.count * static_cast<std::size_t>(components));
      for (std::size_t i = 0; i < accessor.count; ++i, from += stride) {
        for (int c = 0; c < components; ++c) {
          const unsigned char* p = from + c * size;
          // Bytes and 16-bit values become floats as whole numbers, without scaling: a byte of 255
          // becomes 255.0.
          float value = *p;
          std::uint16_t narrow = 0;
          // Copied with memcpy, since p need not be aligned for a float.
          if (size == 4) std::memcpy(&value, p, 4);
          if (size == 2) std::memcpy(&narrow, p, 2), value = narrow;
          out.push_back(value);
        }
      }
      benchmark::DoNotOptimize(out);
    }
  }
}
BENCHMARK(readTiny)->Name("glb_read/tinygltf");

// --- one rider's joints for one frame ---

struct Posed {
  // Declared before the palette, whose size the constructor takes from the loaded model.
  std::unique_ptr<pv::RiderModel> model = pv::loadRiderModel(asset("cyclist.glb"));
  std::vector<pv::float4x4> palette;
  pv::RiderFrame frame;
  Posed() {
    if (!model || !pv::loadRigMap(*model, asset("rider-rig.json"))) std::abort();
    palette.resize(static_cast<std::size_t>(model->paletteSize));
    frame.feetOnPedals = frame.handsOnBars = frame.bodyMotion = true;
  }
  // Turns the crank a little for each frame, so that no two neighbouring frames ask for the same
  // pose. The angle stays below 6.28: 6.2 + 0.15 wraps to 0.07. The new angle is both stored in
  // the frame and returned.
  float next() { return frame.crankAngle = std::fmod(frame.crankAngle + 0.15f, 6.28f); }
};

void poseRig(benchmark::State& state) {
  Posed rider;
  for (auto _ : state) {
    rider.next();
    rider.model->posePalette(rider.frame, rider.frame.world, rider.palette);
  }
}
BENCHMARK(poseRig)->Name("rider_pose/rig");

void poseKept(benchmark::State& state) {
  Posed rider;
  // next() changes only the crank angle, so it doesn't matter whether it runs before or after
  // frame.world is read for the same call.
  for (auto _ : state) rider.model->remotePosePalette(rider.next(), {}, 1, rider.frame.world, rider.palette);
}
BENCHMARK(poseKept)->Name("rider_pose/kept");

void poseClip(benchmark::State& state) {
  Posed rider;
  // Divided by the same 6.28 that next() wraps at, which gives a share of one turn from 0 up to,
  // but not including, 1.
  for (auto _ : state) benchmark::DoNotOptimize(rider.model->clipPalette(rider.next() / 6.28f));
}
BENCHMARK(poseClip)->Name("rider_pose/clip");

}  // namespace
