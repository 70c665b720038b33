// What a full ride screen costs the main thread in each frame, beside Dear ImGui drawing as many rectangles and the
// same texts at the same places.
#include <benchmark/benchmark.h>
#include <imgui.h>

#include <cstring>
#include <stdexcept>

#include "platform/gpu.h"
#include "platform/recording_canvas.h"
#include "program/captures/sample_ride.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"

namespace {

using Call = platform::RecordingCanvas::Call;
using Kind = platform::RecordingCanvas::Kind;
constexpr int width = 1920, height = 1080;

// The sample ride is played and turned into a view once, in the constructor; after that, draw can
// be called any number of times.
struct Frame {
  pvw::SampleRide ride;
  pvw::UiFrame view;
  Frame() {
    ride.happen();
    ride.show(view);
  }
  void draw(pvw::Ui& ui) { ui.frame(view, 1 / 60.0, pvw::Ui::Background::Keep); }
};

void ours(benchmark::State& state) {
  namespace gpu = platform::gpu;
  // Locals are destroyed in reverse order, so the ui, the commands and the target go before the
  // device they were made with. Keep the device first.
  gpu::Device device;
  gpu::Texture target;
  std::vector<std::string> notes;
  gpu::TextureDesc desc;
  desc.format = gpu::Format::bgra8;
  desc.width = width;
  desc.height = height;
  desc.target = true;
  // Both calls give 0 on success; the texture is only tried once the device is open.
  if (gpu::openDevice({.software = true}, device, notes) != 0 || device.makeTexture(desc, target) != 0)
    throw std::runtime_error("no device");
  gpu::Commands commands(device, "bench");
  pvw::Ui ui;
  if (!ui.createDevice(device, commands) || !ui.bindTarget(target, width, height))
    throw std::runtime_error(ui.error);
  ui.page = pvw::Page::Ride;
  Frame frame;
  // Submits what was recorded and waits until the device has finished, so that no work from one
  // frame runs on into the timing of the next.
  const auto rest = [&] {
    (void)commands.submit();
    device.waitIdle();
  };
  for (int i = 0; i < 5; ++i) {  // glyphs and shapes are made once
    frame.draw(ui);
    rest();
  }
  for (auto _ : state) {
    frame.ride.hud.power.watts += 1;  // figures change
    frame.draw(ui);
    // Submitting and waiting stay out of the figure: only the drawing calls on the main thread are
    // timed.
    state.PauseTiming();
    rest();
    state.ResumeTiming();
  }
}
// The software device takes far longer to draw than what is measured: a fixed count ends in time.
BENCHMARK(ours)->Name("ride_screen/ours")->UseRealTime()->Iterations(60);

// Draws one frame of the ride screen into a canvas that records the calls, so that ImGui can be
// given the same places and texts.
std::vector<Call> callsOfRideScreen() {
  auto canvas = std::make_unique<platform::RecordingCanvas>();
  // Taken before the canvas is moved into the ui. Moving a unique_ptr leaves the object where it
  // is, so the reference holds as long as the ui lives; the calls are copied out on return.
  const platform::RecordingCanvas& calls = *canvas;
  pvw::Ui ui(std::move(canvas));
  if (!ui.bindTarget(nullptr, width, height)) throw std::runtime_error(ui.error);
  ui.page = pvw::Page::Ride;
  Frame().draw(ui);
  return calls.calls();
}

void withImGui(benchmark::State& state) {
  const std::vector<Call> calls = callsOfRideScreen();
  ImGui::CreateContext();
  ImGuiIO& io = ImGui::GetIO();
  io.DisplaySize = {width, height};
  // Keeps ImGui from reading or writing a settings file.
  io.IniFilename = nullptr;
  unsigned char* pixels = nullptr;
  int w = 0, h = 0;
  // Builds the font atlas, which has to exist before the first NewFrame; the pixels themselves are
  // not used.
  io.Fonts->GetTexDataAsRGBA32(&pixels, &w, &h);
  // 16 MiB, allocated once outside the timing. It has to hold the vertices and indices of a whole
  // frame.
  std::vector<char> upload(16 << 20);
  for (auto _ : state) {
    io.DeltaTime = 1 / 60.0f;
    ImGui::NewFrame();
    ImDrawList* list = ImGui::GetBackgroundDrawList();
    for (const Call& call : calls) {
      const ImVec2 from{call.rect.x, call.rect.y}, to{call.rect.x + call.rect.w, call.rect.y + call.rect.h};
      // Text takes its font size from the height of its rectangle, so 40 high gives about 30. Any
      // other kind of call becomes one filled rectangle with the call's radius.
      if (call.kind == Kind::text)
        list->AddText(ImGui::GetFont(), call.rect.h / 1.33f, from, 0xFFFFFFFF, call.text.c_str());
      else
        list->AddRectFilled(from, to, 0x80402010, call.radius);
    }
    ImGui::Render();
    char* at = upload.data();  // as every backend does
    for (int i = 0; i < ImGui::GetDrawData()->CmdListsCount; ++i) {
      const ImDrawList* drawn = ImGui::GetDrawData()->CmdLists[i];
      std::memcpy(at, drawn->VtxBuffer.Data, static_cast<std::size_t>(drawn->VtxBuffer.size_in_bytes()));
      at += drawn->VtxBuffer.size_in_bytes();
      std::memcpy(at, drawn->IdxBuffer.Data, static_cast<std::size_t>(drawn->IdxBuffer.size_in_bytes()));
      at += drawn->IdxBuffer.size_in_bytes();
    }
    benchmark::DoNotOptimize(upload.data());
  }
  ImGui::DestroyContext();
}
BENCHMARK(withImGui)->Name("ride_screen/imgui")->UseRealTime();

}  // namespace
