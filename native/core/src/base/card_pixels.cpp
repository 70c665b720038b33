/*
 * Copies four-byte pixels into tightly packed RGBA rows, swapping red and blue where the source
 * has blue first and making each pixel opaque. On x86-64 processors with AVX2 a row is done eight
 * pixels at a time, and a plain loop finishes it; elsewhere the plain loop does it all.
 */
#include "pv/base/image.h"

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace pv {
namespace {

#if defined(__x86_64__)
// Eight pixels at a time; answers how many of the row it has done.
[[gnu::target("avx2")]] std::size_t packEights(const std::uint8_t* from, std::uint8_t* to, std::size_t width,
                                               bool blueFirst) {
  // The arguments run from the highest byte down, so each pixel takes its bytes 2, 1, 0, 3. The
  // shuffle works within each 16-byte half, which is why the indexes repeat and stay below 16.
  const __m256i swapped = _mm256_set_epi8(15, 12, 13, 14, 11, 8, 9, 10, 7, 4, 5, 6, 3, 0, 1, 2, 15, 12, 13,
                                          14, 11, 8, 9, 10, 7, 4, 5, 6, 3, 0, 1, 2);
  const __m256i kept = _mm256_set_epi8(15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0, 15, 14, 13, 12,
                                       11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0);
  const __m256i order = blueFirst ? swapped : kept;
  const __m256i opaque = _mm256_set1_epi32(static_cast<int>(0xFF000000));
  std::size_t x = 0;
  // Whole groups only, so that nothing is read or written past the row: of 19 pixels it does 16
  // and leaves 3 to the caller.
  for (; x + 8 <= width; x += 8) {
    const __m256i pixels = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(from + x * 4));
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + x * 4),
                        _mm256_or_si256(_mm256_shuffle_epi8(pixels, order), opaque));
  }
  return x;
}
// Asked at run time, since AVX2 instructions would stop the program on a processor without them.
const bool wide = __builtin_cpu_supports("avx2") != 0;
#else
constexpr bool wide = false;
std::size_t packEights(const std::uint8_t*, std::uint8_t*, std::size_t, bool) {
  return 0;
}
#endif

void packRow(const std::uint8_t* from, std::uint8_t* to, std::size_t width, bool blueFirst) {
  const std::size_t red = blueFirst ? 2 : 0, blue = 2 - red;
  for (std::size_t x = wide ? packEights(from, to, width, blueFirst) : 0; x < width; x++) {
    to[x * 4] = from[x * 4 + red];
    to[x * 4 + 1] = from[x * 4 + 1];
    to[x * 4 + 2] = from[x * 4 + blue];
    to[x * 4 + 3] = 255;
  }
}

}  // namespace

void packPixels(const CardPixels& from, std::uint32_t width, std::uint32_t height, std::uint8_t* rgba) {
  // Source rows lie rowPitch bytes apart, which may be more than width * 4. The target has no gaps
  // and needs width * height * 4 bytes.
  for (std::size_t y = 0; y < height; y++)
    packRow(from.bytes + y * from.rowPitch, rgba + y * width * 4, width, from.blueFirst);
}

}  // namespace pv
