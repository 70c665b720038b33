#include "canvas/canvas_pipelines.h"

#include <cstddef>
#include <initializer_list>

#include "canvas/gradient_rows.h"
#include "embedded/canvas_shaders.h"
#include "platform/error.h"
#include "platform/shader_compiler.h"
#include "text/glyph_atlas.h"

namespace platform {
namespace {

constexpr auto four = gpu::Format::rgba32Float;

gpu::InputLayout shapeLayout() {
  return {{{"QUAD", four, 0, offsetof(ShapeRecord, quad)},
           {"BOX", four, 0, offsetof(ShapeRecord, box)},
           {"FORM", four, 0, offsetof(ShapeRecord, form)},
           {"COLOUR", four, 0, offsetof(ShapeRecord, colour)},
           {"ACROSS", four, 0, offsetof(ShapeRecord, across)},
           {"DOWN", four, 0, offsetof(ShapeRecord, down)},
           {"CLIP", four, 0, offsetof(ShapeRecord, clip)},
           {"MASK", four, 0, offsetof(ShapeRecord, mask)}},
          {{sizeof(ShapeRecord), true}}};
}

gpu::InputLayout markLayout() {
  return {{{"QUAD", four, 0, offsetof(MarkRecord, quad)},
           {"SHIFT", gpu::Format::rg32Float, 0, offsetof(MarkRecord, shift)},
           {"COLOUR", four, 0, offsetof(MarkRecord, colour)}},
          {{sizeof(MarkRecord), true}}};
}

// Remembers the first failure, so that making many objects reads as a list.
struct Maker {
  gpu::Device device;
  std::string error;

  void check(gpu::Code code) {
    if (code != 0 && error.empty()) error = errorText(code);
  }
  gpu::Shader shader(const char* entry, ShaderStage stage) {
    gpu::Shader made;
    const auto source = embedded::canvas_shaders()[0];
    const std::string_view text(reinterpret_cast<const char*>(source.bytes.data()), source.bytes.size());
    const CompiledShader compiled = compileShader(text, std::string(source.name), entry, stage);
    if (compiled.ok) {
      check(device.makeShader(std::string("canvas ") + entry, compiled.code, made));
    } else if (error.empty()) {
      error = compiled.messages;
    }
    return made;
  }
  gpu::Pipeline pipeline(const char* name, const gpu::Shader& vertex, const gpu::Shader& pixel,
                         const gpu::InputLayout& layout) {
    gpu::Pipeline made;
    if (!error.empty()) return made;
    gpu::PipelineDesc desc;
    desc.name = name;
    desc.vertex = vertex;
    desc.pixel = pixel;
    desc.layout = layout;
    desc.blend.blend = gpu::Blend::premultiplied;
    check(device.makePipeline(desc, made));
    return made;
  }
  gpu::Buffer buffer(const char* name, gpu::BufferUse use) {
    gpu::Buffer made;
    check(device.makeBuffer({.name = name, .use = use, .dynamic = true}, made));
    return made;
  }
  gpu::Texture texture(const char* name, gpu::Format format, int width, int height) {
    gpu::Texture made;
    gpu::TextureDesc desc;
    desc.name = name;
    desc.format = format;
    desc.width = static_cast<std::uint32_t>(width);
    desc.height = static_cast<std::uint32_t>(height);
    check(device.makeTexture(desc, made));
    return made;
  }
};

}  // namespace

std::string makeCanvasPipelines(gpu::Device device, CanvasPipelines& out) {
  if (!device) return errorText(errorNullPointer);
  Maker make{device, {}};
  const gpu::Shader shape = make.shader("shapeVertex", ShaderStage::vertex);
  const gpu::Shader mark = make.shader("markVertex", ShaderStage::vertex);
  const auto pixel = [&](const char* entry) { return make.shader(entry, ShaderStage::pixel); };
  out.inks = {make.pipeline("canvas plain", shape, pixel("plainPixel"), shapeLayout()),
              make.pipeline("canvas fill", shape, pixel("fillPixel"), shapeLayout()),
              make.pipeline("canvas rim", shape, pixel("rimPixel"), shapeLayout()),
              make.pipeline("canvas painted", shape, pixel("paintedPixel"), shapeLayout()),
              make.pipeline("canvas mark", mark, pixel("markPixel"), markLayout())};
  out.screen = make.buffer("canvas screen", gpu::BufferUse::constants);
  out.shapes = make.buffer("canvas shapes", gpu::BufferUse::vertices);
  out.marks = make.buffer("canvas marks", gpu::BufferUse::vertices);
  out.glyphs = make.texture("canvas glyphs", gpu::Format::r8, GlyphAtlas::size, GlyphAtlas::size);
  out.gradients =
      make.texture("canvas gradients", gpu::Format::rgba8, GradientRows::width, GradientRows::count);
  make.check(device.makeSampler({.name = "canvas", .filter = gpu::Filter::linearLevels}, out.sampler));
  return make.error;
}

}  // namespace platform
