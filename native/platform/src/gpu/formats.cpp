#include "gpu/formats.h"

namespace platform::gpu {
namespace {

constexpr FormatInfo formats[] = {
    {},
    {Format::rgba8, VK_FORMAT_R8G8B8A8_UNORM, 4, Format::rgba8Srgb},
    {Format::rgba8Srgb, VK_FORMAT_R8G8B8A8_SRGB, 4, Format::rgba8},
    {Format::bc4, VK_FORMAT_BC4_UNORM_BLOCK, 8},
    {Format::bc5, VK_FORMAT_BC5_UNORM_BLOCK, 16},
    {Format::bc7, VK_FORMAT_BC7_UNORM_BLOCK, 16, Format::bc7Srgb},
    {Format::bc7Srgb, VK_FORMAT_BC7_SRGB_BLOCK, 16, Format::bc7},
    {Format::bgra8, VK_FORMAT_B8G8R8A8_UNORM, 4, Format::bgra8Srgb},
    {Format::bgra8Srgb, VK_FORMAT_B8G8R8A8_SRGB, 4, Format::bgra8},
    {Format::depth32, VK_FORMAT_D32_SFLOAT, 4},
    {Format::rgba16Float, VK_FORMAT_R16G16B16A16_SFLOAT, 8},
    {Format::r8, VK_FORMAT_R8_UNORM, 1},
    {Format::r8Uint, VK_FORMAT_R8_UINT, 1, Format::none, true},
    {Format::r16, VK_FORMAT_R16_UNORM, 2},
    {Format::r32Float, VK_FORMAT_R32_SFLOAT, 4},
    {Format::rg32Float, VK_FORMAT_R32G32_SFLOAT, 8},
    {Format::rgb32Float, VK_FORMAT_R32G32B32_SFLOAT, 12},
    {Format::rgba32Float, VK_FORMAT_R32G32B32A32_SFLOAT, 16},
    {Format::rg16, VK_FORMAT_R16G16_UNORM, 4},
    {Format::rgba8Uint, VK_FORMAT_R8G8B8A8_UINT, 4, Format::none, true},
    {Format::rgba16Uint, VK_FORMAT_R16G16B16A16_UINT, 8, Format::none, true},
};

}  // namespace

const FormatInfo& formatInfo(Format format) {
  for (const FormatInfo& info : formats) {
    if (info.format == format) return info;
  }
  return formats[0];
}

bool isBlockCompressed(Format format) {
  return format == Format::bc4 || format == Format::bc5 || format == Format::bc7 || format == Format::bc7Srgb;
}

std::size_t rowBytes(Format format, std::uint32_t width) {
  const std::size_t columns = isBlockCompressed(format) ? (std::size_t{width} + 3) / 4 : width;
  return columns * formatInfo(format).blockBytes;
}

std::uint32_t rowCount(Format format, std::uint32_t height) {
  return isBlockCompressed(format) ? height / 4 + (height % 4 != 0) : height;
}

}  // namespace platform::gpu
