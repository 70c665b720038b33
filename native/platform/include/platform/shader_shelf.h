#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/shader_compiler.h"

// Byte code in folders, each file named after all that it came from: when the text or the compiler changes, nothing
// old is found. Any thread.
namespace platform {

// A function of a text, and what compileShader needs beside it.
struct ShaderSource {
  std::string text, name;  // name stands in messages
  std::string entry;
  ShaderStage stage = ShaderStage::vertex;
};

// Made when the program was built, beside it.
std::string builtShaderFolder();

std::string shaderFileName(const ShaderSource& source);
std::optional<ShaderCode> readShader(const std::string& folder, const std::string& fileName);
// When it can't be written the next start compiles again.
void keepShader(const std::string& folder, const std::string& fileName, const ShaderCode& code);

// The canvas's own.
std::vector<ShaderSource> canvasShaders();

}  // namespace platform
