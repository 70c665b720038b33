#include "pv/rideimport/gzip.h"

#include <algorithm>
#include <cstring>

#include "pv/rideimport/inflate.h"
#include "pv/rideimport/records.h"

namespace pv::rideimport {
namespace {

constexpr std::size_t headerSize = 10, trailerSize = 8;

// Where the member's data begins; beyond the end when the header runs past it.
std::size_t skipHeader(std::span<const unsigned char> member) {
  const unsigned flags = member[3];
  std::size_t at = headerSize;
  const auto skipText = [&] {
    while (at < member.size() && member[at] != 0) ++at;
    ++at;
  };
  if (flags & 4) at += 2 + member[10] + 256u * member[11];
  if (flags & 8) skipText();
  if (flags & 16) skipText();
  if (flags & 2) at += 2;
  return at;
}

}  // namespace

bool looksLikeGzip(std::span<const unsigned char> bytes) {
  return bytes.size() >= headerSize + trailerSize && bytes[0] == 0x1F && bytes[1] == 0x8B;
}

Bytes gunzipToMemory(std::span<const unsigned char> bytes, std::uint64_t limit) {
  if (!looksLikeGzip(bytes)) throw Failure("This is not a .gz file.");
  Bytes result;
  const auto append = [&](const unsigned char* piece, std::size_t size) {
    if (size > limit - result.size()) throw Failure("This file is too large when unpacked.");
    result.insert(result.end(), piece, piece + size);
  };
  while (looksLikeGzip(bytes)) {
    if (bytes[2] != 8) throw Failure("This .gz file uses a compression this app does not read.");
    const std::size_t dataStart = skipHeader(bytes);
    if (dataStart >= bytes.size()) throw Failure("This .gz file ends early.");
    bytes = bytes.subspan(dataStart);
    Inflater inflater(makeMemorySource(bytes), append, noInflateLimit);
    try {
      inflater.run();
    } catch (const Failure& failure) {
      if (std::strcmp(failure.what(), endsEarlyMessage) == 0) throw Failure("This .gz file ends early.");
      throw;
    }
    bytes = bytes.subspan(std::min<std::size_t>(bytes.size(), inflater.inputUsed() + trailerSize));
  }
  return result;
}

}  // namespace pv::rideimport
