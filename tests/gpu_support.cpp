#include "gpu_support.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "platform/error.h"

namespace support {
namespace {

using platform::gpu::Code;
using platform::gpu::Device;

void require(Code code, const std::string& what) {
  if (!code) return;
  std::fprintf(stderr, "%s: %s\n", what.c_str(), platform::errorText(code).c_str());
  std::exit(1);
}

// Gives each test the messages that came while it ran, and takes the device down while the driver still
// stands.
class Messages : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    for (const std::string& message : gpuDevice().takeMessages()) ADD_FAILURE() << message;
  }
};

Device makeDevice() {
  Device device;
  std::vector<std::string> notes;
  require(openDevice({.software = true, .validation = true}, device, notes), "software device");
  for (const std::string& note : notes) require(platform::errorUnspecified, note);
  testing::UnitTest::GetInstance()->listeners().Append(new Messages);
  return device;
}

Device* plainDevice = nullptr;

}  // namespace

WithoutValidation::WithoutValidation() {
  std::vector<std::string> notes;
  plainDevice = new Device;
  require(openDevice({.software = true}, *plainDevice, notes), "software device without validation");
}

WithoutValidation::~WithoutValidation() {
  delete std::exchange(plainDevice, nullptr);
}

Device& gpuDevice() {
  // Never taken down: the driver would leave the process and some memory of its own behind, which the leak checker
  // could then no longer tell from ours.
  static Device* const device = new Device(makeDevice());
  return plainDevice ? *plainDevice : *device;
}

platform::gpu::Shader gpuShader(const std::string& source, const std::string& entry,
                                platform::ShaderStage stage) {
  const auto compiled = platform::compileShader(source, "test.hlsl", entry, stage);
  require(compiled.ok ? platform::errorNone : platform::errorInvalidArgument, compiled.messages);
  platform::gpu::Shader shader;
  require(gpuDevice().makeShader(entry, compiled.code, shader), entry);
  return shader;
}

Picture readPicture(platform::gpu::Commands& commands, const platform::gpu::Texture& texture) {
  platform::gpu::Readback readback;
  commands.read(texture, readback);
  Picture picture;
  require(commands.submit(), "submit");
  require(readback.take(picture.rgba, true), "reading " + texture->name);
  picture.width = readback.width();
  picture.height = readback.height();
  return picture;
}

}  // namespace support
