#include "picture/shader_library.h"

#include <optional>

#include "embedded/shaders.h"
#include "platform/clock.h"
#include "platform/error.h"
#include "pv/base/file.h"
#include "pv/base/text.h"

namespace pvw {

namespace {

// What stands before the text of every file, in this order.
constexpr const char* commonFiles[] = {"common/constants.hlsl", "common/land.hlsl",  "common/air.hlsl",
                                       "common/lamp.hlsl",      "common/shadows.hlsl", "common/light.hlsl",
                                       "common/riders.hlsl"};

const char* targetName(platform::ShaderStage stage) {
  return stage == platform::ShaderStage::vertex ? "vs_5_0" : "ps_5_0";
}

}  // namespace

bool ShaderLibrary::source(const std::string& file, std::string& text) const {
  if (!folder.empty()) {
    pv::Bytes bytes;
    if (!pv::readFile(pv::joinPath(folder, file), bytes)) return false;
    text.assign(bytes.begin(), bytes.end());
    return true;
  }
  for (const pv::EmbeddedFile& embedded : embedded::shaders()) {
    if (embedded.name != pv::fileName(file)) continue;
    text.assign(reinterpret_cast<const char*>(embedded.bytes.data()), embedded.bytes.size());
    return true;
  }
  return false;
}

std::vector<ShaderEntry> ShaderLibrary::entries() const {
  std::vector<ShaderEntry> found;
  for (const pv::EmbeddedFile& file : embedded::shaders()) {
    std::string text;
    if (!source(std::string(file.name), text)) continue;
    for (const std::string& line : pv::splitText(text, '\n')) {
      const std::size_t end = line.find('(');
      if (end == std::string::npos || end < 4 || line[0] == ' ' || line[0] == '/') continue;
      const std::string suffix = line.substr(end - 2, 2);
      if (suffix != "_v" && suffix != "_f") continue;
      const std::size_t begin = line.rfind(' ', end) + 1;
      found.push_back({std::string(file.name), line.substr(begin, end - begin),
                       suffix == "_v" ? platform::ShaderStage::vertex : platform::ShaderStage::pixel});
    }
  }
  return found;
}

bool ShaderLibrary::compile(const std::string& file, const std::string& entry, platform::ShaderStage stage,
                            platform::ShaderCode& code) {
  platform::ShaderSource source = {facts, commonFiles[0], entry, stage};
  std::vector<std::string> files(std::begin(commonFiles), std::end(commonFiles));
  files.push_back(file);
  for (const std::string& each : files) {
    std::string text;
    if (!this->source(each, text)) {
      log_.errors.push_back("shader source missing: " + each);
      return false;
    }
    source.text += "#line 1 \"" + each + "\"\n" + text + "\n";  // messages name the line of the file itself
  }
  std::string name;
  if (folder.empty() && !(builtFolder.empty() && cacheFolder.empty())) {
    name = platform::shaderFileName(source);
    for (const std::string& made : {builtFolder, cacheFolder}) {
      std::optional<platform::ShaderCode> found;
      if (!made.empty()) found = platform::readShader(made, name);
      if (!found) continue;
      code = std::move(*found);
      cacheHits_++;
      return true;
    }
  }
  if (!compileText(source, file, code)) return false;
  if (!name.empty() && !cacheFolder.empty()) platform::keepShader(cacheFolder, name, code);
  return true;
}

bool ShaderLibrary::compileText(const platform::ShaderSource& source, const std::string& file,
                                platform::ShaderCode& code) {
  const auto& [text, name, entry, stage] = source;
  const double begin = platform::nowSeconds();
  platform::CompiledShader compiled = platform::compileShader(text, name, entry, stage);
  compileMs_ += (platform::nowSeconds() - begin) * 1000;
  if (!compiled.messages.empty()) {
    messages_ += entry + " (" + targetName(stage) + "):\n" + compiled.messages + "\n";
  }
  if (!compiled.ok) {
    log_.errors.push_back("shader " + entry + " (" + file + ", " + targetName(stage) + ") did not compile: " +
                          platform::errorText(platform::errorUnspecified) + "\n" + compiled.messages);
    return false;
  }
  if (!compiled.messages.empty())
    log_.warnings.push_back("shader " + entry + ": compiler warnings (see shaderLog)");
  code = std::move(compiled.code);
  return true;
}

platform::gpu::Shader ShaderLibrary::shader(const std::string& file, const std::string& entry,
                                            platform::ShaderStage stage) {
  const std::string key = entry + "-" + targetName(stage);
  if (const auto known = shaders_.find(key); known != shaders_.end()) return known->second;
  // Also a failure is kept: several pipelines use one shader, and each fault is told once.
  platform::gpu::Shader& shader = shaders_[key];
  platform::ShaderCode code;
  if (compile(file, entry, stage, code)) log_.check(log_.gpu.makeShader(entry, code, shader), entry);
  return shader;
}

}  // namespace pvw
