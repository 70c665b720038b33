#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

namespace pv {

// One SHA-256 digest in the making: start, add, finish. Lives on the stack of one thread.
class Sha256 {
 public:
  Sha256() { start(); }
  void start();
  void add(const void* data, std::size_t count);
  void finish(std::uint8_t (&out)[32]);  // once; start again afterwards
  std::string hexDigest();               // finish, as 64 lower-case digits

 private:
  std::array<std::uint32_t, 8> state;
  std::array<std::uint8_t, 64> block;
  std::uint64_t buffered;
  std::uint64_t length;
};

std::string sha256Hex(const void* data, std::size_t count);
std::string sha256FileHex(const std::string& path);  // "" when the file cannot be read to its end

}  // namespace pv
