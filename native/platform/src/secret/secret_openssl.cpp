#include <fcntl.h>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdint>
#include <memory>

#include "platform/folders.h"
#include "platform/secret.h"
#include "platform/system.h"
#include "pv/base/file.h"

// A sealed text: one byte for the form, the nonce, the seal (AES-256-GCM's tag), then as many bytes as the
// plain one has.
namespace platform {
namespace {

constexpr char form = 1;
constexpr std::size_t nonceBytes = 12, tagBytes = 16, headBytes = 1 + nonceBytes + tagBytes;

struct Key : std::array<unsigned char, 32> {
  ~Key() { OPENSSL_cleanse(data(), size()); }
};

bool readKey(const std::string& path, Key& key) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
  if (file < 0) return false;
  const bool whole = read(file, key.data(), key.size()) == static_cast<ssize_t>(key.size());
  close(file);
  return whole;
}

// Another process may make it at the same moment: the first one's stays, and it appears whole.
bool makeKey(const std::string& path) {
  Key key;
  // A cut one opens nothing any more, and nothing could be sealed for good.
  if (const std::int64_t bytes = pv::fileSize(path); bytes >= 0 && bytes < std::ssize(key))
    (void)pv::removeFile(path);
  randomBytes(key.data(), key.size());
  pv::makeParentDirs(path);
  const std::string draft = path + "." + std::to_string(getpid());
  const int file = open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) return false;
  const bool written =
      write(file, key.data(), key.size()) == static_cast<ssize_t>(key.size()) && !fsync(file);
  close(file);
  const bool there = written && (link(draft.c_str(), path.c_str()) == 0 || errno == EEXIST);
  unlink(draft.c_str());
  return there;
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

// The nonce and the purpose are in place; text goes through from `from` to `to`.
bool run(EVP_CIPHER_CTX* cipher, const Key& key, const unsigned char* nonce, std::string_view purpose,
         std::string_view from, unsigned char* to, bool seal) {
  const auto bytes = [](std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
  };
  int count = 0;
  return EVP_CipherInit_ex(cipher, EVP_aes_256_gcm(), nullptr, key.data(), nonce, seal) == 1 &&
         EVP_CipherUpdate(cipher, nullptr, &count, bytes(purpose), static_cast<int>(purpose.size())) == 1 &&
         EVP_CipherUpdate(cipher, to, &count, bytes(from), static_cast<int>(from.size())) == 1;
}

std::string keyPath() {
  return pv::joinPath(dataFolder(), "secret.key");
}

}  // namespace

std::optional<std::string> sealSecret(std::string_view plain, std::string_view purpose) {
  const std::string path = keyPath();
  Key key;
  if (plain.size() > INT32_MAX) return std::nullopt;
  if (!readKey(path, key) && !(makeKey(path) && readKey(path, key))) return std::nullopt;

  std::string sealed(headBytes + plain.size(), form);
  auto* out = reinterpret_cast<unsigned char*>(sealed.data());
  randomBytes(out + 1, nonceBytes);
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  int rest = 0;
  if (!cipher || !run(cipher.get(), key, out + 1, purpose, plain, out + headBytes, true) ||
      EVP_CipherFinal_ex(cipher.get(), out + sealed.size(), &rest) != 1 ||
      EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, tagBytes, out + 1 + nonceBytes) != 1)
    return std::nullopt;
  return sealed;
}

std::optional<std::string> openSecret(std::string_view sealed, std::string_view purpose) {
  Key key;
  if (sealed.size() < headBytes || sealed.size() > INT32_MAX || sealed[0] != form || !readKey(keyPath(), key))
    return std::nullopt;
  std::string head(sealed.substr(0, headBytes));  // the library wants to write to the tag
  auto* in = reinterpret_cast<unsigned char*>(head.data());
  std::string plain(sealed.size() - headBytes, '\0');
  auto* out = reinterpret_cast<unsigned char*>(plain.data());
  const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  int rest = 0;
  if (cipher && run(cipher.get(), key, in + 1, purpose, sealed.substr(headBytes), out, false) &&
      EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, tagBytes, in + 1 + nonceBytes) == 1 &&
      EVP_CipherFinal_ex(cipher.get(), out + plain.size(), &rest) == 1)
    return plain;
  wipe(plain);
  return std::nullopt;
}

void wipe(std::string& text) {
  OPENSSL_cleanse(text.data(), text.size());
  text.clear();
}

}  // namespace platform
