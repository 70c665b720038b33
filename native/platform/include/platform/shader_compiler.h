#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// HLSL text becomes byte code for the graphics card. Needs no device; every function may be called from any
// thread, also side by side.
namespace platform {

enum class ShaderStage { vertex, pixel };

using ShaderCode = std::vector<std::uint32_t>;  // SPIR-V

struct CompiledShader {
  bool ok = false;
  ShaderCode code;
  std::string
      messages;  // errors and warnings as "ERROR: road.hlsl:12: …"; empty when there is nothing to say
};
// sourceName stands in messages until the text itself names another file with a #line directive.
CompiledShader compileShader(std::string_view text, const std::string& sourceName, const std::string& entry,
                             ShaderStage stage);

// Changes whenever the same text could become other byte code: part of every cache key.
std::string shaderCompilerVersion();

// --- what byte code needs from its caller ---

// A value that a vertex shader reads, named by its semantic: "POSITION", "IPOSSX". Locations follow the order in
// the shader's own struct, so vertex layouts are matched by name.
struct ShaderInput {
  std::string name;
  int location = 0;
};

enum class ShaderSlotKind { constants, sampler, texture, texelBuffer, structuredBuffer };
// A register that the code really reads. binding is where the byte code expects it, in descriptor set 0:
// b + 0, s + 32, t + 64, and t + 96 in the vertex stage, so that both stages fit into one set.
struct ShaderSlot {
  ShaderSlotKind kind = ShaderSlotKind::constants;
  int number = 0;  // 1 for b1, 8 for t8
  int binding = 0;
  bool layers = false;    // a texture with layers
  bool integers = false;  // a texture or buffer of unsigned integers
};

struct ShaderNeeds {
  ShaderStage stage = ShaderStage::vertex;
  std::string entry;  // the name of the function inside the byte code
  std::vector<ShaderInput> inputs;
  std::vector<ShaderSlot> slots;  // by binding
};
// None when the words are no complete byte code of one vertex or pixel shader: a cached file may be cut.
std::optional<ShaderNeeds> shaderNeeds(std::span<const std::uint32_t> code);

// The same code without the names of its inputs, for devices that do not know this extension.
ShaderCode withoutInputNames(std::span<const std::uint32_t> code);

}  // namespace platform
