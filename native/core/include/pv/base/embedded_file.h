#pragma once
#include <span>
#include <string_view>

namespace pv {

// A file that was linked into the program by the build.
struct EmbeddedFile {
  std::string_view name;  // without folders
  std::span<const unsigned char> bytes;
};

}  // namespace pv
