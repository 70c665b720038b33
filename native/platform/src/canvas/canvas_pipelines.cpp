#include "canvas/canvas_pipelines.h"

#include <cstddef>
#include <optional>
#include <utility>

#include "canvas/gradient_rows.h"
#include "embedded/canvas_shaders.h"
#include "platform/error.h"
#include "platform/shader_shelf.h"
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

constexpr std::array vertexEntries = {"shapeVertex", "markVertex"};
constexpr std::array pixelEntries = {"plainPixel", "fillPixel", "rimPixel", "paintedPixel", "markPixel"};

ShaderSource canvasShader(const char* entry, ShaderStage stage) {
  const auto source = embedded::canvas_shaders()[0];
  return {std::string(reinterpret_cast<const char*>(source.bytes.data()), source.bytes.size()),
          std::string(source.name), entry, stage};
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
    const ShaderSource source = canvasShader(entry, stage);
    std::optional<ShaderCode> code = readShader(builtShaderFolder(), shaderFileName(source));
    if (!code) {
      CompiledShader compiled = compileShader(source.text, source.name, source.entry, stage);
      if (!compiled.ok && error.empty()) error = compiled.messages;
      if (compiled.ok) code = std::move(compiled.code);
    }
    if (code) check(device.makeShader(std::string("canvas ") + entry, *code, made));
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

std::vector<ShaderSource> canvasShaders() {
  std::vector<ShaderSource> all;
  for (const char* entry : vertexEntries) all.push_back(canvasShader(entry, ShaderStage::vertex));
  for (const char* entry : pixelEntries) all.push_back(canvasShader(entry, ShaderStage::pixel));
  return all;
}

std::string makeCanvasPipelines(gpu::Device device, CanvasPipelines& out) {
  if (!device) return errorText(errorNullPointer);
  Maker make{device, {}};
  const gpu::Shader shape = make.shader(vertexEntries[0], ShaderStage::vertex);
  const gpu::Shader mark = make.shader(vertexEntries[1], ShaderStage::vertex);
  for (std::size_t ink = 0; ink < out.inks.size(); ++ink) {
    const bool marks = ink == static_cast<std::size_t>(Ink::mark);
    out.inks[ink] = make.pipeline(pixelEntries[ink], marks ? mark : shape,
                                  make.shader(pixelEntries[ink], ShaderStage::pixel),
                                  marks ? markLayout() : shapeLayout());
  }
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
