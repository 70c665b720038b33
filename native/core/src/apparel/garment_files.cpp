#include <cstring>

#include "pv/apparel/garment_map.h"
#include "pv/rideimport/deflate.h"
#include "pv/rideimport/inflate.h"
#include "pv/rideimport/records.h"

namespace pv::apparel {
namespace {

constexpr std::size_t magicSize = 4, imageHeader = magicSize + 5 * 4;
constexpr char imageMagic[] = "PVT1", uvMagic[] = "PVUV";
constexpr std::uint64_t mostImageBytes = 256u << 20;

bool hasMagic(const Bytes& file, const char* magic, std::size_t header) {
  return file.size() > header && std::memcmp(file.data(), magic, magicSize) == 0;
}

template <typename T>
T readAt(const Bytes& file, std::size_t at) {
  T value;
  std::memcpy(&value, file.data() + at, sizeof value);
  return value;
}

template <typename T>
void append(Bytes& file, const T& value) {
  const auto* const bytes = reinterpret_cast<const unsigned char*>(&value);
  file.insert(file.end(), bytes, bytes + sizeof value);
}

// 0: nothing that an image may have.
std::uint64_t sizeOf(const GarmentImage& image) {
  std::uint64_t size = 1;
  for (const std::int32_t factor :
       {image.width, image.height, image.channels, image.bytesPerChannel, image.layers}) {
    if (factor <= 0) return 0;
    size *= static_cast<std::uint64_t>(factor);
    if (size > mostImageBytes) return 0;
  }
  return size;
}

}  // namespace

bool readGarmentImage(const Bytes& file, GarmentImage& image) {
  if (!hasMagic(file, imageMagic, imageHeader)) return false;
  std::size_t at = magicSize;
  for (std::int32_t* const field :
       {&image.width, &image.height, &image.channels, &image.bytesPerChannel, &image.layers}) {
    *field = readAt<std::int32_t>(file, at);
    at += 4;
  }
  const std::uint64_t size = sizeOf(image);
  if (size == 0) return false;
  try {
    image.bytes = rideimport::inflateToMemory(std::span(file).subspan(imageHeader), size);
  } catch (const rideimport::Failure&) {
    return false;
  }
  return image.bytes.size() == size;
}

Bytes writeGarmentImage(const GarmentImage& image) {
  Bytes file(imageMagic, imageMagic + magicSize);
  for (const std::int32_t field :
       {image.width, image.height, image.channels, image.bytesPerChannel, image.layers})
    append(file, field);
  const Bytes packed = rideimport::deflateFixed(image.bytes);
  file.insert(file.end(), packed.begin(), packed.end());
  return file;
}

std::vector<std::vector<UvPoint>> readClothUv(const Bytes& file) {
  static_assert(sizeof(UvPoint) == 12);
  std::vector<std::vector<UvPoint>> levels;
  if (!hasMagic(file, uvMagic, magicSize + 4)) return levels;
  const auto count = readAt<std::uint32_t>(file, magicSize);
  std::size_t at = magicSize + 4;
  while (levels.size() < count && file.size() - at >= 4) {
    const std::size_t points = readAt<std::uint32_t>(file, at);
    at += 4;
    if ((file.size() - at) / sizeof(UvPoint) < points) break;
    std::vector<UvPoint>& level = levels.emplace_back(points);
    if (points > 0) std::memcpy(level.data(), file.data() + at, points * sizeof(UvPoint));
    at += points * sizeof(UvPoint);
  }
  return levels;
}

Bytes writeClothUv(const std::vector<std::vector<UvPoint>>& levels) {
  Bytes file(uvMagic, uvMagic + magicSize);
  append(file, static_cast<std::uint32_t>(levels.size()));
  for (const std::vector<UvPoint>& level : levels) {
    append(file, static_cast<std::uint32_t>(level.size()));
    for (const UvPoint& point : level) append(file, point);
  }
  return file;
}

}  // namespace pv::apparel
