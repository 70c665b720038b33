/*
 * Checks an Ed25519 signature with OpenSSL. The key is first turned from hexadecimal digits into
 * its 32 raw bytes; a malformed key, a failed allocation or a signature that does not match all
 * give the same false.
 */
#include <openssl/evp.h>

#include <array>
#include <charconv>
#include <memory>

#include "updater/signature.h"

namespace platform {
namespace {

constexpr std::size_t keyBytes = 32;

bool readKey(std::string_view hex, std::array<unsigned char, keyBytes>& key) {
  if (hex.size() != 2 * keyBytes) return false;
  for (std::size_t i = 0; i < keyBytes; ++i) {
    const char* digits = hex.data() + 2 * i;
    const auto [end, problem] = std::from_chars(digits, digits + 2, key[i], 16);
    // from_chars stops at the first character that is no digit, so "4g" would pass as 4 without
    // the test of end.
    if (problem != std::errc() || end != digits + 2) return false;
  }
  return true;
}

}  // namespace

bool isSignedBy(std::string_view keyHex, std::string_view text, std::string_view signature) {
  std::array<unsigned char, keyBytes> bytes{};
  if (!readKey(keyHex, bytes)) return false;
  const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes.data(), bytes.size()), EVP_PKEY_free);
  const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  const auto data = [](std::string_view view) { return reinterpret_cast<const unsigned char*>(view.data()); };
  // Ed25519 hashes by itself, so no digest is named and the text goes in as a whole. Failures can
  // be 0 or negative, hence the comparison with 1.
  return key && check && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
         EVP_DigestVerify(check.get(), data(signature), signature.size(), data(text), text.size()) == 1;
}

}  // namespace platform
