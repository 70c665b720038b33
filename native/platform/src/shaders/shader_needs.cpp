/*
 * Walks a SPIR-V module and tells what its shader asks of the program: stage, entry point, vertex
 * inputs and resource slots. forEachInstruction cuts the words into instructions, and
 * readInstruction files the useful ones in Module under their ids. Only after the walk does
 * shaderNeeds join variables with decorations and types, so the order in which these stand doesn't
 * matter. withoutInputNames makes the same walk to copy the module without its semantic strings;
 * shaderNeeds has to see the code before that, or the inputs it lists have empty names.
 */
#include <algorithm>
#include <cstring>
#include <map>

#include "platform/shader_compiler.h"

// Reads SPIR-V: five words of header, then instructions whose first word holds their length and number.
namespace platform {

namespace {

using Words = std::span<const std::uint32_t>;

constexpr std::uint32_t magic = 0x07230203;
constexpr std::uint32_t headerWords = 5;

enum Instruction : std::uint32_t {
  opExtension = 10,
  opEntryPoint = 15,
  opTypeInt = 21,
  opTypeImage = 25,
  opTypeSampler = 26,
  opTypePointer = 32,
  opFunctionEnd = 56,
  opVariable = 59,
  opDecorate = 71,
  opDecorateString = 5632,
  opMemberDecorateString = 5633,
};
enum Decoration : std::uint32_t { builtIn = 11, location = 30, binding = 33, userSemantic = 5635 };
enum StorageClass : std::uint32_t { uniformConstant = 0, input = 1, uniform = 2, storageBuffer = 12 };

struct Image {
  std::uint32_t sampledType = 0, dimension = 0;
  bool layers = false;
};
constexpr std::uint32_t dimensionBuffer = 5;

struct Variable {
  std::uint32_t id = 0, pointerType = 0, storage = 0;
};

// What is known of one id; -1 means that no such decoration was seen.
struct Decorations {
  int location = -1, binding = -1;
  std::string semantic;
};

// Calls f(number, operands) for each instruction; false when the code ends inside of one.
template <typename F>
bool forEachInstruction(Words code, F f) {
  if (code.size() <= headerWords || code[0] != magic) return false;
  for (std::size_t at = headerWords; at < code.size();) {
    const std::uint32_t length = code[at] >> 16;
    // A length of 0 would keep the loop in place for good, and one beyond the rest would read past
    // the end. The word 0x0004003B has length 4 and number 59: an opVariable with three operands.
    if (length == 0 || length > code.size() - at) return false;
    f(code[at] & 0xffff, code.subspan(at + 1, length - 1));
    at += length;
  }
  return true;
}

// A text of SPIR-V: four bytes a word, ended by a zero.
std::string textAt(Words words) {
  const char* bytes = reinterpret_cast<const char*>(words.data());
  // The limit keeps a text without its zero from being read past its operands.
  return std::string(bytes, strnlen(bytes, words.size_bytes()));
}

struct Module {
  std::map<std::uint32_t, Decorations> decorations;
  std::map<std::uint32_t, std::uint32_t> pointers;  // from a pointer's type to what it points to
  std::map<std::uint32_t, Image> images;
  std::vector<std::uint32_t> samplers, unsignedIntegers;
  std::vector<Variable> variables;
};

// Files one instruction; words are its operands, without the first word. Each branch checks the
// count before it reads, so an instruction that is too short is passed over.
void readInstruction(Module& module, ShaderNeeds& needs, bool& entryFound, std::uint32_t number,
                     Words words) {
  const std::size_t count = words.size();
  if (number == opEntryPoint && count >= 3) {
    // Execution model 0 is a vertex shader and 4 a fragment shader. With another model entryFound
    // is false and shaderNeeds gives nothing. If there are several entry points, the last one
    // counts.
    entryFound = words[0] == 0 || words[0] == 4;
    needs.stage = words[0] == 0 ? ShaderStage::vertex : ShaderStage::pixel;
    // The name starts after the model and the function's id. Ids of interface variables may follow
    // it; textAt stops at the zero before them.
    needs.entry = textAt(words.subspan(2));
  } else if (number == opDecorate && count >= 3) {
    if (words[1] == location) module.decorations[words[0]].location = static_cast<int>(words[2]);
    if (words[1] == binding) module.decorations[words[0]].binding = static_cast<int>(words[2]);
  } else if (number == opDecorateString && count >= 3 && words[1] == userSemantic) {
    module.decorations[words[0]].semantic = textAt(words.subspan(2));
  } else if (number == opTypePointer && count >= 3) {
    module.pointers[words[0]] = words[2];
  } else if (number == opTypeImage && count >= 8) {
    module.images[words[0]] = {words[1], words[2], words[4] != 0};
  } else if (number == opTypeSampler && count >= 1) {
    module.samplers.push_back(words[0]);
  } else if (number == opTypeInt && count >= 3 && words[2] == 0) {
    // Signedness 0 only: images of signed integers don't get slot.integers.
    module.unsignedIntegers.push_back(words[0]);
  } else if (number == opVariable && count >= 3) {
    // Here the type comes before the variable's own id, unlike in the type instructions above.
    module.variables.push_back({words[1], words[0], words[2]});
  }
}

bool contains(const std::vector<std::uint32_t>& ids, std::uint32_t id) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

ShaderSlot slotOf(const Module& module, const Variable& variable, int bound, ShaderStage stage) {
  ShaderSlot slot;
  slot.binding = bound;
  const auto pointer = module.pointers.find(variable.pointerType);
  // No id in SPIR-V is 0, so an unknown pointer type finds neither an image nor a sampler below.
  const std::uint32_t type = pointer == module.pointers.end() ? 0 : pointer->second;
  if (const auto image = module.images.find(type); image != module.images.end()) {
    slot.kind =
        image->second.dimension == dimensionBuffer ? ShaderSlotKind::texelBuffer : ShaderSlotKind::texture;
    slot.layers = image->second.layers;
    slot.integers = contains(module.unsignedIntegers, image->second.sampledType);
  } else if (contains(module.samplers, type)) {
    slot.kind = ShaderSlotKind::sampler;
  } else if (bound >= 64) {
    slot.kind = ShaderSlotKind::structuredBuffer;
  }
  // Bindings are numbered in ranges, and the slot's number counts from the start of its range.
  // Binding 7 stays 7 and 35 becomes 3 in both stages; 70 in a pixel shader becomes 6, and 100 in
  // a vertex shader becomes 4.
  const int textures = stage == ShaderStage::vertex ? 96 : 64;
  slot.number = bound - (bound >= textures ? textures : bound >= 32 ? 32 : 0);
  return slot;
}

}  // namespace

std::optional<ShaderNeeds> shaderNeeds(Words code) {
  Module module;
  ShaderNeeds needs;
  bool entryFound = false;
  std::uint32_t last = 0;
  const bool whole = forEachInstruction(code, [&](std::uint32_t number, Words words) {
    readInstruction(module, needs, entryFound, number, words);
    last = number;
  });
  // Code cut exactly between two instructions passes the length checks. Functions come last in a
  // module, so a different last instruction shows that the end is gone.
  if (!whole || !entryFound || last != opFunctionEnd) return std::nullopt;
  for (const Variable& variable : module.variables) {
    const auto found = module.decorations.find(variable.id);
    if (found == module.decorations.end()) continue;
    const Decorations& decorations = found->second;
    // Built-in inputs carry no location and drop out here. Inputs of a pixel shader match neither
    // branch.
    if (variable.storage == input && needs.stage == ShaderStage::vertex && decorations.location >= 0) {
      needs.inputs.push_back({decorations.semantic, decorations.location});
    } else if (variable.storage != input && decorations.binding >= 0) {
      needs.slots.push_back(slotOf(module, variable, decorations.binding, needs.stage));
    }
  }
  // Variables come in the module's order; callers get the slots by rising binding.
  std::sort(needs.slots.begin(), needs.slots.end(),
            [](const ShaderSlot& a, const ShaderSlot& b) { return a.binding < b.binding; });
  return needs;
}

ShaderCode withoutInputNames(Words code) {
  // At most the header, so that shorter code isn't read past its end. Its bound on ids still
  // holds, as removing instructions only leaves ids unused.
  ShaderCode result(code.begin(), code.begin() + std::min<std::size_t>(code.size(), headerWords));
  forEachInstruction(code, [&](std::uint32_t number, Words words) {
    if (number == opDecorateString || number == opMemberDecorateString) return;
    if (number == opExtension && textAt(words).starts_with("SPV_GOOGLE_")) return;
    // The length counts this word too: two operands give 3 in the upper half.
    result.push_back(static_cast<std::uint32_t>((words.size() + 1) << 16 | number));
    result.insert(result.end(), words.begin(), words.end());
  });
  return result;
}

}  // namespace platform
