/*
 * Computes SHA-256 digests of data that arrives in pieces of any size. add() passes whole 64-byte
 * blocks straight to addSha256Blocks and keeps a rest in block; finish() adds the padding and
 * writes out the state. The padding goes into the same state, so start() must come before the
 * object takes new data.
 */
#include "pv/base/sha256.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "sha256_blocks.h"

namespace pv {

void Sha256::start() {
  state = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
  buffered = 0;
  length = 0;
}

void Sha256::add(const void* data, std::size_t count) {
  const auto* source = static_cast<const std::uint8_t*>(data);
  length += count;
  while (count > 0) {
    if (buffered == 0 && count >= 64) {
      const std::size_t blocks = count / 64;
      addSha256Blocks(state.data(), source, blocks);
      source += blocks * 64;
      count -= blocks * 64;
      continue;
    }
    const std::size_t piece = std::min<std::size_t>(count, 64 - buffered);
    std::memcpy(block.data() + buffered, source, piece);
    buffered += piece;
    source += piece;
    count -= piece;
    if (buffered < 64) continue;
    addSha256Blocks(state.data(), block.data(), 1);
    buffered = 0;
  }
}

void Sha256::finish(std::uint8_t (&out)[32]) {
  std::uint8_t padding[72] = {0x80};
  // Leaves 8 bytes for the length: 3 buffered bytes give 53, and 3 + 53 + 8 = 64. With 60 buffered
  // it no longer fits, so 60 + 60 + 8 fills two blocks.
  const std::size_t zerosEnd = buffered < 56 ? 56 - buffered : 120 - buffered;
  // The bit count is taken before add(), which raises length by the padding.
  for (int i = 0; i < 8; ++i) padding[zerosEnd + i] = static_cast<std::uint8_t>(length * 8 >> (56 - 8 * i));
  add(padding, zerosEnd + 8);
  for (std::size_t i = 0; i < 32; ++i) out[i] = static_cast<std::uint8_t>(state[i / 4] >> (24 - 8 * (i % 4)));
}

std::string Sha256::hexDigest() {
  std::uint8_t digest[32];
  finish(digest);
  return toHex(digest, sizeof digest);
}

std::string sha256Hex(const void* data, std::size_t count) {
  Sha256 digest;
  digest.add(data, count);
  return digest.hexDigest();
}

std::string sha256FileHex(const std::string& path) {
  std::FILE* file = openFile(path, "rb");
  if (!file) return {};
  std::vector<std::uint8_t> piece(1 << 20);
  Sha256 digest;
  while (std::size_t count = std::fread(piece.data(), 1, piece.size(), file)) digest.add(piece.data(), count);
  // fread returns 0 on an error too, and a half-read file must give no digest.
  const bool whole = !std::ferror(file);
  std::fclose(file);
  return whole ? digest.hexDigest() : "";
}

}  // namespace pv
