/*
 * Checks SHA-256 against known digests, then checks the other ways of computing it against the
 * one-call sha256Hex. Text may arrive in pieces, from a file, or through either of two block
 * functions, and the result must not change.
 */
#include "pv/base/sha256.h"

#include <cstring>

#include "../../native/core/src/base/sha256_blocks.h"
#include "pv/base/file.h"
#include "support.h"

namespace {

TEST(sha256, agreesWithPublishedDigests) {
  // The lengths sit around the 64-byte block. Padding takes at least nine bytes, so 55 still fits
  // in one block and 56 needs a second.
  const struct {
    std::string name, digest;
  } rows[] = {
      {"", "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
      {"abc", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
      {std::string(55, 'a'), "9f4390f8d30c2dd92ec9f095b65e2b9ae9b0a925a5258e241c9f1e910f734318"},
      {std::string(56, 'a'), "b35439a4ac6f0948b6d6f9e3c6af0f5f590ce20f1bde7090ef7970686ec6738a"},
      {std::string(63, 'a'), "7d3e74a05d7db15bce4ad9ec0658ea98e3f06eeecf16b4c6fff2da457ddc2f34"},
      {std::string(64, 'a'), "ffe054fe7ae0cb6dc65c3af9b61d5209f439851db43d0ba5997337df154668eb"},
      {std::string(1000000, 'a'), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
  };
  for (const auto& row : rows) EXPECT_EQ(pv::sha256Hex(row.name.data(), row.name.size()), row.digest);
}

std::string mixedText() {
  std::string text(3000, ' ');
  // Only the low byte is kept: at 100, 10000 >> 3 is 1250, which leaves 226. The varied text shows
  // up swapped or repeated blocks.
  for (std::size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * i >> 3);
  return text;
}

TEST(sha256, takesTheTextInAnyPieces) {
  const std::string text = mixedText();
  for (const std::size_t piece : {1, 63, 64, 65, 130, 999}) {
    pv::Sha256 digest;
    // The last piece is shorter: 3000 bytes in pieces of 999 leave 3.
    for (std::size_t at = 0; at < text.size(); at += piece)
      digest.add(text.data() + at, std::min(piece, text.size() - at));
    EXPECT_EQ(digest.hexDigest(), pv::sha256Hex(text.data(), text.size())) << piece;
  }
}

// Only one of the two ways runs on any one machine.
TEST(sha256, isTheSameWithoutTheProcessorsHelp) {
  const std::string text = mixedText();
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
  std::uint32_t plain[8] = {1, 2, 3, 4, 5, 6, 7, 8}, chosen[8] = {1, 2, 3, 4, 5, 6, 7, 8};
  // Both start from the same arbitrary state and take 40 blocks, 2560 of the 3000 bytes.
  pv::addSha256BlocksPlain(plain, bytes, 40);
  pv::addSha256Blocks(chosen, bytes, 40);
  EXPECT_EQ(std::memcmp(plain, chosen, sizeof plain), 0);
}

TEST(sha256, ofAFile) {
  const support::TemporaryHome home;
  const std::string text(2500000, 'x');
  ASSERT_TRUE(pv::writeFile(home.file("x"), text));
  EXPECT_EQ(pv::sha256FileHex(home.file("x")), pv::sha256Hex(text.data(), text.size()));
  // A failed read gives an empty text, which cannot be confused with the digest of an empty file.
  EXPECT_EQ(pv::sha256FileHex(home.file("missing")), "");
  EXPECT_EQ(pv::sha256FileHex("/proc/self/mem"), "");  // opens, but its first byte cannot be read
}

}  // namespace
