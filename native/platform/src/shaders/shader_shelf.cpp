/*
 * Keeps compiled shaders as files whose names follow from what they were made of, so a changed
 * source asks for a new name and not for a stale file. What is read back has to pass shaderNeeds
 * before a caller gets it.
 */
#include "platform/shader_shelf.h"

#include <cstring>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/sha256.h"

namespace platform {

std::string builtShaderFolder() {
  return pv::joinPath(exeDir(), "shaders");
}

std::string shaderFileName(const ShaderSource& source) {
  // With the compiler's version in the hash, another compiler doesn't pick up files of this one.
  const std::string hashed = source.text + "\n" + shaderCompilerVersion();
  const char* target = source.stage == ShaderStage::vertex ? "-vs_5_0.cso" : "-ps_5_0.cso";
  return pv::sha256Hex(hashed.data(), hashed.size()).substr(0, 32) + "-" + source.entry + target;
}

std::optional<ShaderCode> readShader(const std::string& folder, const std::string& fileName) {
  const std::string path = pv::joinPath(folder, fileName);
  pv::Bytes bytes;
  ShaderCode code;
  if (!pv::isFile(path) || !pv::readFile(path, bytes) || bytes.size() % sizeof(code[0]) != 0)
    return std::nullopt;
  code.resize(bytes.size() / sizeof(code[0]));
  if (!bytes.empty()) std::memcpy(code.data(), bytes.data(), bytes.size());
  // An empty or cut file fails here and counts as not found.
  return shaderNeeds(code) ? std::optional(std::move(code)) : std::nullopt;
}

// Through a temporary name: a full disk must not leave half a shader that later starts stumble over.
void keepShader(const std::string& folder, const std::string& fileName, const ShaderCode& code) {
  (void)pv::writeFileAtomically(pv::joinPath(folder, fileName), code.data(), code.size() * sizeof(code[0]));
}

}  // namespace platform
