/*
 * Times unpacking of two generated rides, one GPX and one FIT, and packing of a stream of samples.
 * The inputs are built on the first call of gpx, fit or channels and kept, so the rivals work on
 * identical bytes. Each unpacker passes the length it produced to finish, which throws when it
 * differs from the original and otherwise sets the throughput. The packers report their output
 * size as a counter, because speed alone says little when one result is larger.
 */
#include <benchmark/benchmark.h>
#include <libdeflate.h>
#include <zlib.h>

#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "pv/rideimport/deflate.h"
#include "pv/rideimport/inflate.h"
#include "pv/rideimport/sample_stream.h"
#include "shared/ride_files.h"

// Unpacking the files of an export, and packing the samples of a long ride, against zlib. libdeflate is
// printed beside them: it needs the whole file and its size in advance.
namespace {

using pv::Bytes;

// In seconds, 10,800 of them; channels makes one sample for each.
constexpr int threeHours = 3 * 3600;

struct Packed {
  Bytes data, packed;
};

// The window bits of -15 ask for raw deflate data with a 32 KB window and no zlib header or
// checksum, which is what the unpackers here are given.
Bytes packedByZlib(const Bytes& data, int strategy) {
  z_stream stream = {};
  deflateInit2(&stream, 6, Z_DEFLATED, -15, 8, strategy);
  // The bound is asked for after the initialisation because it depends on the stream's settings.
  // With that much room a single call with Z_FINISH completes the stream, and the buffer is then
  // cut to what was written.
  Bytes packed(deflateBound(&stream, data.size()));
  stream.next_in = const_cast<unsigned char*>(data.data());
  stream.avail_in = static_cast<uInt>(data.size());
  stream.next_out = packed.data();
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

Packed packed(Bytes data) {
  // Packed in a statement of its own, so that the data is read before it is moved away.
  Bytes bytes = packedByZlib(data, Z_DEFAULT_STRATEGY);
  return {std::move(data), std::move(bytes)};
}

const Packed& gpx() {
  static const Packed file = packed(tools::bytesOf(tools::gpxRide({1.7e9, threeHours}, "cycling")));
  return file;
}
const Packed& fit() {
  static const Packed file = packed(tools::fitRide({1.7e9, threeHours}));
  return file;
}

// Takes the bytes of one iteration and multiplies them by the iterations, so the speed is counted
// in unpacked bytes.
void finish(benchmark::State& state, std::size_t unpacked, const Packed& file) {
  if (unpacked != file.data.size()) throw std::runtime_error("bytes are missing");
  state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * unpacked));
}

// The file comes as a function, so its data is only built if a benchmark that needs it is run.
void inflateOurs(benchmark::State& state, const Packed& (*file)()) {
  std::size_t size = 0;
  for (auto _ : state) {
    // Starts again in each iteration, so that finish sees the length of a single run and not the
    // sum.
    size = 0;
    pv::rideimport::Inflater(
        pv::rideimport::makeMemorySource(file().packed),
        [&](const unsigned char*, std::size_t count) { size += count; }, pv::rideimport::noInflateLimit)
        .run();
  }
  finish(state, size, file());
}

void inflateZlib(benchmark::State& state, const Packed& (*file)()) {
  std::size_t size = 0;
  Bytes piece(65536);
  for (auto _ : state) {
    size = 0;
    z_stream stream = {};
    inflateInit2(&stream, -15);
    stream.next_in = const_cast<unsigned char*>(file().packed.data());
    stream.avail_in = static_cast<uInt>(file().packed.size());
    // Z_OK means that there is more to come. The end of the stream and an error both leave the
    // loop, and finish tells them apart by the length.
    for (int result = Z_OK; result == Z_OK;) {
      stream.next_out = piece.data();
      stream.avail_out = static_cast<uInt>(piece.size());
      result = inflate(&stream, Z_NO_FLUSH);
      // What zlib left free of the piece is subtracted: with 536 bytes free, 65,000 were written.
      // The next round overwrites the piece.
      size += piece.size() - stream.avail_out;
    }
    inflateEnd(&stream);
  }
  finish(state, size, file());
}

void inflateLibdeflate(benchmark::State& state, const Packed& (*file)()) {
  std::size_t size = 0;
  Bytes data(file().data.size());
  libdeflate_decompressor* const decompressor = libdeflate_alloc_decompressor();
  for (auto _ : state)
    libdeflate_deflate_decompress(decompressor, file().packed.data(), file().packed.size(), data.data(),
                                  data.size(), &size);
  libdeflate_free_decompressor(decompressor);
  finish(state, size, file());
}

BENCHMARK_CAPTURE(inflateOurs, gpx, gpx)->Name("inflate_gpx/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(inflateZlib, gpx, gpx)->Name("inflate_gpx/zlib")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(inflateLibdeflate, gpx, gpx)->Name("inflate_gpx/libdeflate")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(inflateOurs, fit, fit)->Name("inflate_fit/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(inflateZlib, fit, fit)->Name("inflate_fit/zlib")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(inflateLibdeflate, fit, fit)->Name("inflate_fit/libdeflate")->Unit(benchmark::kMicrosecond);

// The seven channels of a ride whose figures jump about as real ones do.
const Bytes& channels() {
  static const Bytes data = [] {
    std::vector<pv::RideSample> samples;
    unsigned noise = 1;
    // The multiplication wraps around at 32 bits, and the upper 24 bits divided by 2^24 give a
    // fraction from 0 to just under 1. The start value is fixed, so each run packs the same
    // samples.
    const auto jitter = [&noise](double size) {
      noise = noise * 1664525 + 1013904223;
      return size * (noise >> 8) / 16777216.0;
    };
    double distance = 0;
    for (int i = 0; i < threeHours; ++i) {
      const double speed = 8 + std::sin(i / 60.0) + jitter(0.2);
      // Samples are one second apart, so the speed in metres per second is also the distance
      // covered since the last one.
      distance += speed;
      samples.push_back({static_cast<double>(i), 180 + jitter(60), 140 + 10 * std::sin(i / 90.0),
                         85 + jitter(6), speed, 400 + 30 * std::sin(i / 200.0), distance});
    }
    // The stream is encoded and then unpacked again to get at the plain bytes. Its first 8 bytes
    // are not deflate data and are left out.
    const Bytes stream = pv::rideimport::encodeSampleStream(samples);
    return pv::rideimport::inflateToMemory(std::span(stream).subspan(8), pv::rideimport::noInflateLimit);
  }();
  return data;
}

void deflateOurs(benchmark::State& state) {
  std::size_t size = 0;
  for (auto _ : state) size = pv::rideimport::deflateFixed(channels()).size();
  state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK(deflateOurs)->Name("deflate_samples/ours")->Unit(benchmark::kMicrosecond);

void deflateZlib(benchmark::State& state) {
  std::size_t size = 0;
  // Z_FIXED keeps zlib from building Huffman codes for the data, which saves time and costs size.
  for (auto _ : state) size = packedByZlib(channels(), Z_FIXED).size();
  state.counters["bytes"] = static_cast<double>(size);
}
BENCHMARK(deflateZlib)->Name("deflate_samples/zlib")->Unit(benchmark::kMicrosecond);

}  // namespace
