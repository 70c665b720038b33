/*
 * Makes the two parts of a tile's id: a slug cut from its name, and four characters drawn from a
 * seed. The slug is gathered character by character, so that a UTF-8 sequence is never split by
 * the length limit. The four characters come from a generator written out here, whose results
 * depend on nothing but the seed.
 */
#include "tile_letters.h"

#include <algorithm>
#include <array>
#include <vector>

namespace pv::tile {
namespace {

constexpr std::size_t slugCharacters = 18;
constexpr std::string_view alphabet = "abcdefghjkmnpqrstuvwxyz23456789";

// Bytes in a UTF-8 sequence, told from its first byte: 0xC3 gives 2. ASCII and a byte that starts
// no sequence give 1.
std::size_t sequenceLength(unsigned char lead) {
  if ((lead & 0xE0) == 0xC0) return 2;
  if ((lead & 0xF0) == 0xE0) return 3;
  return (lead & 0xF8) == 0xF0 ? 4 : 1;
}

// The next character of a slug, cut off the name; "-" for what has no place in one.
std::string takeCharacter(std::string_view& name) {
  const char c = name[0];
  const std::size_t length = sequenceLength(static_cast<unsigned char>(c));
  std::string taken = "-";
  if (c >= 'A' && c <= 'Z') {
    taken = static_cast<char>(c - 'A' + 'a');
  } else if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) {
    taken = c;
  } else if (length > 1 && length <= name.size()) {
    taken = name.substr(0, length);
  }
  name.remove_prefix(taken == "-" ? 1 : taken.size());
  return taken;
}

// The 64-bit Mersenne Twister, for its first outputs only: the i-th of them needs the words i, i + 1 and
// i + 156 of the state.
class FirstTwists {
 public:
  explicit FirstTwists(std::uint64_t seed) {
    words_[0] = seed;
    for (std::size_t i = 1; i < words_.size(); ++i) {
      words_[i] = 6364136223846793005ULL * (words_[i - 1] ^ (words_[i - 1] >> 62)) + i;
    }
  }
  // Good for 156 calls; the next would read past the 312 words. Up to there no word is needed that
  // the full generator would have replaced by then, so the state is never written back.
  std::uint64_t next() {
    const std::uint64_t joined = (words_[at_] & ~lowBits) | (words_[at_ + 1] & lowBits);
    std::uint64_t x = words_[at_ + 156] ^ (joined >> 1) ^ (joined & 1 ? 0xB5026F5AA96619E9ULL : 0);
    at_++;
    x ^= (x >> 29) & 0x5555555555555555ULL;
    x ^= (x << 17) & 0x71D67FFFEDA60000ULL;
    x ^= (x << 37) & 0xFFF7EEE000000000ULL;
    return x ^ (x >> 43);
  }

 private:
  static constexpr std::uint64_t lowBits = 0x7FFFFFFF;
  std::array<std::uint64_t, 312> words_ = {};
  std::size_t at_ = 0;
};

}  // namespace

// "Big  Hill!" becomes "big-hill": the second space adds nothing after the first "-", and the one
// from the "!" is taken off the end. The limit counts characters, so the slug can have more than
// 18 bytes.
std::string tileSlug(std::string_view name) {
  std::vector<std::string> characters;
  while (!name.empty()) {
    std::string next = takeCharacter(name);
    if (next != "-" || (!characters.empty() && characters.back() != "-"))
      characters.push_back(std::move(next));
  }
  if (!characters.empty() && characters.back() == "-") characters.pop_back();
  std::string slug;
  for (std::size_t i = 0; i < std::min(characters.size(), slugCharacters); ++i) slug += characters[i];
  return slug.empty() ? "tile" : slug;
}

std::string tileLetters(std::uint64_t seed) {
  FirstTwists random(seed);
  std::string letters;
  for (int i = 0; i < 4; ++i) letters += alphabet[random.next() % alphabet.size()];
  return letters;
}

}  // namespace pv::tile
