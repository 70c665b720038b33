#include "platform/shader_compiler.h"

// The declarations for HLSL are hidden behind this switch, which the library itself was built with.
#define ENABLE_HLSL 1
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include "pv/base/text.h"

namespace platform {

namespace {

// A new word here makes every cached code unread: change it with any option below.
constexpr const char* optionsName = "hlsl vulkan1.1 spirv1.3 optimised b0 s32 t64 vt96";

void startCompiler() {
  static const bool started = glslang::InitializeProcess();
  (void)started;
}

std::string messagesOf(const char* log) {
  std::string messages = log ? log : "";
  while (!messages.empty() && (messages.back() == '\n' || messages.back() == '\0')) messages.pop_back();
  return messages;
}

}  // namespace

std::string shaderCompilerVersion() {
  const glslang::Version version = glslang::GetVersion();
  return pv::formatString("glslang %d.%d.%d %s", version.major, version.minor, version.patch, optionsName);
}

CompiledShader compileShader(std::string_view text, const std::string& sourceName, const std::string& entry,
                             ShaderStage stage) {
  startCompiler();
  const EShLanguage language = stage == ShaderStage::vertex ? EShLangVertex : EShLangFragment;
  const auto rules =
      static_cast<EShMessages>(EShMsgSpvRules | EShMsgVulkanRules | EShMsgReadHlsl | EShMsgHlslOffsets);

  glslang::TShader shader(language);
  const char* const texts[] = {text.data()};
  const int lengths[] = {static_cast<int>(text.size())};
  const char* const names[] = {sourceName.c_str()};
  shader.setStringsWithLengthsAndNames(texts, lengths, names, 1);
  shader.setEntryPoint(entry.c_str());
  shader.setSourceEntryPoint(entry.c_str());
  shader.setEnvInput(glslang::EShSourceHlsl, language, glslang::EShClientVulkan, 100);
  // With a later client the code for structured buffers is invalid.
  shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_1);
  shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_3);
  shader.setEnvTargetHlslFunctionality1();
  shader.setShiftBinding(glslang::EResUbo, 0);
  shader.setShiftBinding(glslang::EResSampler, 32);
  const unsigned textures = stage == ShaderStage::vertex ? 96 : 64;
  for (const auto kind : {glslang::EResTexture, glslang::EResImage, glslang::EResSsbo, glslang::EResUav}) {
    shader.setShiftBinding(kind, textures);
  }

  CompiledShader result;
  if (!shader.parse(GetDefaultResources(), 100, false, rules)) {
    result.messages = messagesOf(shader.getInfoLog());
    return result;
  }
  result.messages = messagesOf(shader.getInfoLog());
  glslang::TProgram program;
  program.addShader(&shader);
  // The shifts count only once the program's registers have been mapped.
  if (!program.link(rules) || !program.mapIO()) {
    if (!result.messages.empty()) result.messages += '\n';
    result.messages += messagesOf(program.getInfoLog());
    return result;
  }
  glslang::SpvOptions options;
  options.disableOptimizer = false;  // otherwise registers that nobody reads stay in the code
  glslang::GlslangToSpv(*program.getIntermediate(language), result.code, &options);
  result.ok = !result.code.empty();
  return result;
}

}  // namespace platform
