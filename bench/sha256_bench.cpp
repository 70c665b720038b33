/*
 * Hashes the same 100 MB in memory with pv::sha256Hex and with OpenSSL's one-call SHA256. The
 * bytes are filled once and shared.
 */
#include <benchmark/benchmark.h>
#include <openssl/sha.h>

#include <vector>

#include "pv/base/sha256.h"

namespace {

const std::vector<unsigned char>& package() {
  static const std::vector<unsigned char> bytes(100'000'000, 'x');
  return bytes;
}

void ours(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(pv::sha256Hex(package().data(), package().size()));
}
BENCHMARK(ours)->Name("sha256/ours");

void openssl(benchmark::State& state) {
  // SHA-256 gives 256 bits, hence 32 bytes.
  unsigned char digest[32];
  for (auto _ : state) benchmark::DoNotOptimize(SHA256(package().data(), package().size(), digest));
}
BENCHMARK(openssl)->Name("sha256/openssl");

}  // namespace
