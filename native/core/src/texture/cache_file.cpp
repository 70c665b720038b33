/*
 * Writes a prepared texture as one run of bytes and reads it back: a header, a row of four words
 * for each level, then the data of the levels. The reader trusts none of the sizes it finds; it
 * lays the levels out anew from width, height and format and compares. The caller's texture is
 * replaced after the last check, so a refused file leaves it as it was.
 */
#include <array>
#include <cstring>

#include "pv/texture/cache.h"

namespace pv {

namespace {

using Word = std::uint32_t;

constexpr Word magic = 0x31545650;  // "PVT1"
constexpr Word version = 1;

// Copied as it lies in memory: eight words, 32 bytes, no padding. The order of the fields is the
// file format, so a change to it needs a new version.
struct Header {
  Word magic, version, format, width, height, levelCount, hasAlpha, dataBytes;
};
using Row = std::array<Word, 4>;  // width, height, row pitch, size

// The offset is left out, as it follows from the sizes of the levels before.
Row rowOf(const MipLevel& level) {
  return {level.width, level.height, level.rowPitch, level.size};
}

}  // namespace

std::vector<std::uint8_t> writeTexture(const PreparedTexture& texture) {
  const Header header = {magic,
                         version,
                         static_cast<Word>(texture.format),
                         texture.width,
                         texture.height,
                         static_cast<Word>(texture.levels.size()),
                         texture.hasAlpha ? 1u : 0u,
                         static_cast<Word>(texture.data.size())};
  // A BC7 texture of 8 by 8 has four levels of 64, 16, 16 and 16 bytes, so its file takes 32 + 64
  // + 112 = 208.
  std::vector<std::uint8_t> file(sizeof header + texture.levels.size() * sizeof(Row) + texture.data.size());
  std::uint8_t* at = file.data();
  const auto put = [&](const void* bytes, std::size_t count) {
    std::memcpy(at, bytes, count);
    at += count;
  };
  put(&header, sizeof header);
  for (const MipLevel& level : texture.levels) put(rowOf(level).data(), sizeof(Row));
  put(texture.data.data(), texture.data.size());
  return file;
}

// The size and format decide the whole layout: the file's own table must say the same.
bool readTexture(std::span<const std::uint8_t> file, TextureFormat format, PreparedTexture& out) {
  Header header;
  if (file.size() < sizeof header) return false;
  std::memcpy(&header, file.data(), sizeof header);
  file = file.subspan(sizeof header);
  if (header.magic != magic || header.version != version || header.format != static_cast<Word>(format)) {
    return false;
  }
  // A side of 0 wraps round to the largest word and fails the same test; maxTextureSide itself
  // passes.
  if (header.width - 1 >= maxTextureSide || header.height - 1 >= maxTextureSide) return false;  // nor 0
  PreparedTexture texture = {.format = format,
                             .width = header.width,
                             .height = header.height,
                             .hasAlpha = header.hasAlpha != 0,
                             .fromCache = true,
                             .levels = {},
                             .data = {}};
  const std::size_t bytes = layOutLevels(texture), tableBytes = texture.levels.size() * sizeof(Row);
  if (header.levelCount != texture.levels.size() || header.dataBytes != bytes) return false;
  // The exact length keeps the comparison of rows below within the file and refuses cut or
  // overlong ones.
  if (file.size() != tableBytes + bytes) return false;
  for (std::size_t i = 0; i < texture.levels.size(); i++) {
    if (std::memcmp(file.data() + i * sizeof(Row), rowOf(texture.levels[i]).data(), sizeof(Row)) != 0)
      return false;
  }
  texture.data.assign(file.begin() + static_cast<std::ptrdiff_t>(tableBytes), file.end());
  out = std::move(texture);
  return true;
}

}  // namespace pv
