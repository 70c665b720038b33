#include "gpu/spirv.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace platform::gpu {
namespace {

// The few instructions of SPIR-V that matter here, by their numbers in its standard.
enum : std::uint32_t {
  opExtension = 10,
  opEntryPoint = 15,
  opTypeImage = 25,
  opTypeSampler = 26,
  opTypeStruct = 30,
  opTypePointer = 32,
  opFunctionEnd = 56,
  opVariable = 59,
  opDecorate = 71,
  opDecorateId = 332,
  opDecorateString = 5632,
  opMemberDecorateString = 5633,
};
enum : std::uint32_t {
  decorationBufferBlock = 3,
  decorationLocation = 30,
  decorationBinding = 33,
  decorationCounterBuffer = 5634,
  decorationUserSemantic = 5635,
};
enum : std::uint32_t { classConstant = 0, classInput = 1, classUniform = 2, classStorageBuffer = 12 };
constexpr std::uint32_t dimBuffer = 5;

struct Id {
  std::uint32_t op = 0;
  std::uint32_t storage = 0, pointee = 0;  // of pointers
  std::uint32_t dim = 0, arrayed = 0;      // of images
  bool bufferBlock = false;
  std::uint32_t location = ~0u, binding = ~0u;
  std::string semantic;
};

std::string textAt(const std::uint32_t* words, std::size_t count) {
  const char* text = reinterpret_cast<const char*>(words);
  return {text, strnlen(text, count * 4)};
}

Need needOf(const std::map<std::uint32_t, Id>& ids, std::uint32_t pointer) {
  const auto found = ids.find(pointer);
  if (found == ids.end()) return Need::nothing;
  const auto target = ids.find(found->second.pointee);
  if (target == ids.end()) return Need::nothing;
  const Id& type = target->second;
  const std::uint32_t storage = found->second.storage;
  if (storage == classStorageBuffer) return Need::structuredBuffer;
  if (storage == classUniform) return type.bufferBlock ? Need::structuredBuffer : Need::constants;
  if (storage != classConstant) return Need::nothing;
  if (type.op == opTypeSampler) return Need::sampler;
  if (type.op != opTypeImage) return Need::nothing;
  if (type.dim == dimBuffer) return Need::texelBuffer;
  return type.arrayed ? Need::textureArray : Need::texture;
}

}  // namespace

bool readSpirv(Bytes code, SpirvContents& out) {
  constexpr std::size_t header = 5;
  if (code.size() % 4 != 0 || code.size() < header * 4) return false;
  std::vector<std::uint32_t> words(code.size() / 4);
  std::memcpy(words.data(), code.data(), code.size());
  if (words[0] != 0x07230203) return false;

  out = {};
  out.code.assign(words.begin(), words.begin() + header);
  std::map<std::uint32_t, Id> ids;
  std::vector<std::pair<std::uint32_t, std::uint32_t>> variables;  // id, pointer type
  bool entryFound = false;
  std::uint32_t last = 0;
  for (std::size_t at = header; at < words.size();) {
    const std::uint32_t* word = &words[at];
    const std::uint32_t op = word[0] & 0xFFFF;
    const std::size_t length = word[0] >> 16;
    if (length == 0 || length > words.size() - at) return false;
    at += length;
    last = op;
    auto has = [&](std::size_t wanted) { return length >= wanted; };

    if (op == opDecorateString && has(4) && word[2] == decorationUserSemantic) {
      ids[word[1]].semantic = textAt(word + 3, length - 3);
    }
    const bool sourceName = op == opDecorateString || op == opMemberDecorateString ||
                            (op == opDecorateId && has(3) && word[2] == decorationCounterBuffer) ||
                            (op == opExtension && textAt(word + 1, length - 1).starts_with("SPV_GOOGLE_"));
    if (!sourceName) out.code.insert(out.code.end(), word, word + length);

    if (op == opEntryPoint && has(4)) {
      if (word[1] != 0 && word[1] != 4) return false;
      out.stage = word[1] == 0 ? Stage::vertex : Stage::pixel;
      out.entry = textAt(word + 3, length - 3);
      entryFound = true;
    } else if (op == opDecorate && has(3)) {
      Id& id = ids[word[1]];
      if (word[2] == decorationBufferBlock) id.bufferBlock = true;
      if (word[2] == decorationLocation && has(4)) id.location = word[3];
      if (word[2] == decorationBinding && has(4)) id.binding = word[3];
    } else if (op == opTypeImage && has(9)) {
      Id& id = ids[word[1]];
      id.op = op;
      id.dim = word[3];
      id.arrayed = word[5];
    } else if ((op == opTypeSampler || op == opTypeStruct) && has(2)) {
      ids[word[1]].op = op;
    } else if (op == opTypePointer && has(4)) {
      Id& id = ids[word[1]];
      id.storage = word[2];
      id.pointee = word[3];
    } else if (op == opVariable && has(4)) {
      variables.emplace_back(word[2], word[1]);
    }
  }
  if (!entryFound || last != opFunctionEnd) return false;  // a cut file may end between two instructions

  for (const auto& [variable, pointer] : variables) {
    const Id& id = ids[variable];
    if (ids[pointer].storage == classInput && out.stage == Stage::vertex && id.location != ~0u) {
      out.inputs.push_back({id.semantic, id.location});
    }
    if (id.binding == ~0u) continue;
    const Need need = needOf(ids, pointer);
    if (id.binding >= bindingCount || need == Need::nothing) return false;
    out.needs.push_back({id.binding, need});
  }
  std::sort(out.inputs.begin(), out.inputs.end(),
            [](const ShaderInput& a, const ShaderInput& b) { return a.location < b.location; });
  return true;
}

}  // namespace platform::gpu
